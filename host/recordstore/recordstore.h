#pragma once
// Everything about lists and their records.
#include "host/recordstore/component.h"
#include "host/recordstore/element.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
