#pragma once
// The steps for single paychecks. A paycheck is named by the number that the list shows.
#include "app/commands.h"

int ListPaychecks(const Arguments& arguments);
int VoidPaycheck(const Arguments& arguments);
int DeletePaycheck(const Arguments& arguments);
