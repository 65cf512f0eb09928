#pragma once
// What the library exports carries PAYROLL_API; everything else stays inside.
#define PAYROLL_API __attribute__((visibility("default")))
