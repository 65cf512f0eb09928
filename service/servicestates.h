#pragma once
// The states of the company's two services, as the edit rules ask for them. Pending = applied for or verified, in use =
// pending or active.
#include "service/fsfeatures.h"

inline bool TaxServiceIsActive() { return PSTestServiceStatus(1, 4); }
inline bool TaxServiceIsPending() { return PSTestServiceStatus(1, 18); }
inline bool TaxServiceIsInUse() { return PSTestServiceStatus(1, 22); }
inline bool TaxServiceIsOff() { return PSTestServiceStatus(1, 9); }
inline bool DirectDepositIsActive() { return PSTestServiceStatus(2, 4); } // verified will do
inline bool DirectDepositIsPending() { return PSTestServiceStatus(2, 18); }
inline bool DirectDepositIsInUse() { return PSTestServiceStatus(2, 22); }
inline bool BothServicesAreActive() { return PSTestServiceStatus(7, 4); }
inline bool AnyServiceIsActive() { return PSTestServiceStatus(3, 4); }
inline bool AnyServiceIsInUse() { return PSTestServiceStatus(3, 22); }
inline bool NoServiceIsInUse() { return PSTestServiceStatus(7, 9); }
inline bool HasDirectDepositOnly() { return DirectDepositIsInUse() && TaxServiceIsOff(); }
