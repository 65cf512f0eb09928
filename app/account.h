#pragma once
#include "app/commands.h"

// Gives the account service the company's realm ID, and switches on paystubs online.
int SetUpAccount(const Arguments& arguments);
