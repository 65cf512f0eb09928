#pragma once
// Everything of this folder.
#include "host/dialogkit/delayed.h"
#include "host/dialogkit/fields.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/multiuser.h"
#include "host/dialogkit/picklists.h"
#include "host/dialogkit/table.h"
#include "host/dialogkit/txlist.h"
#include "host/dialogkit/waiting.h"
#include "host/dialogkit/wizard.h"
