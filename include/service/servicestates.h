#pragma once
// The states of the company's two services. "Pending" means applied for or verified; "in use" means pending or active.
#include "service/fsfeatures.h"

inline bool TaxServiceIsActive() { return PSTestServiceStatus(PSTaxService, PSServiceActive); }
inline bool TaxServiceIsPending() { return PSTestServiceStatus(PSTaxService, PSServicePending); }
inline bool TaxServiceIsInUse() { return PSTestServiceStatus(PSTaxService, PSServiceInUse); }
inline bool TaxServiceIsOff() { return PSTestServiceStatus(PSTaxService, PSServiceOff); }
inline bool DirectDepositIsActive() { return PSTestServiceStatus(PSDirectDeposit, PSServiceActive); }
inline bool DirectDepositIsPending() { return PSTestServiceStatus(PSDirectDeposit, PSServicePending); }
inline bool DirectDepositIsInUse() { return PSTestServiceStatus(PSDirectDeposit, PSServiceInUse); }
inline bool BothServicesAreActive() { return PSTestServiceStatus(PSBothServices, PSServiceActive); }
inline bool AnyServiceIsActive() { return PSTestServiceStatus(PSEitherService, PSServiceActive); }
inline bool AnyServiceIsInUse() { return PSTestServiceStatus(PSEitherService, PSServiceInUse); }
inline bool NoServiceIsInUse() { return PSTestServiceStatus(PSBothServices, PSServiceOff); }
inline bool HasDirectDepositOnly() { return DirectDepositIsInUse() && TaxServiceIsOff(); }
