#pragma once
// PAYROLL_API marks what the library exports; all other symbols are hidden.
#define PAYROLL_API __attribute__((visibility("default")))
