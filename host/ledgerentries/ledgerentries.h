#pragma once
// All list records except employees, and the payroll item lines of transactions.
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ledgerentries/customfields.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/ratehistory.h"
#include "host/ledgerentries/resources.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/ledgerentries/taxability.h"
