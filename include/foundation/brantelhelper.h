#pragma once
// Whether the open company has the tax service under the host's Brantel edition.
#include "api.h"

class PAYROLL_API BrantelHelper {
public:
    static bool GetIsBrantelPref();
    static bool SetIsBrantelPref(bool on); // returns whether it was stored
};
