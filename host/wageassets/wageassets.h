#pragma once
// Everything of this folder.
#include "host/wageassets/forms.h"
#include "host/wageassets/numbered.h"
#include "host/wageassets/picklist.h"
#include "host/wageassets/resources.h"
