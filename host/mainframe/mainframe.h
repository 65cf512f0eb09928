#pragma once
// Everything of this folder.
#include "host/mainframe/printpaystub.h"
