#pragma once
// Everything of this folder.
#include "host/commandhub/arguments.h"
#include "host/commandhub/command.h"
#include "host/commandhub/constrictors.h"
#include "host/commandhub/desktop.h"
#include "host/commandhub/onetime.h"
#include "host/commandhub/print.h"
#include "host/commandhub/runner.h"
#include "host/commandhub/xmlrecord.h"
