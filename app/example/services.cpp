// The subscriptions of the example companies. They are separate from company creation because they need the payroll
// library.
#include "app/example/services.h"

#include "app/example/example.h"
#include "app/example/names.h"
#include "app/example/store.h"
#include "app/host/taxrules.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/select.h"
#include "host/journalengine/change.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "host/storehost/error.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/filemgr.h"
#include "host/wagecalc/employee.h"
#include "service/derozurirav.h"
#include "service/featurestatuschange.h"
#include "service/fsfeatures.h"

#include <cstring>
#include <memory>

namespace example {
namespace {

void Subscribe(const Subscription& to) {
    const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
    LockReturnInfoType lock;
    char key[20] = {};
    char userId[32] = {};
    std::strcpy(key, to.key);
    std::strcpy(userId, to.userId);
    const bool locked = record->AcquireLock(&lock) == 0;
    record->SetEsServiceKey(key);
    record->SetEsWendraUserID(userId);
    record->SetEsAgreementSubType(to.subtype);
    if (!locked || record->Write() != 0) {
        throw StoreError(StoreError::Kind::Failed, "The example company could not be subscribed.");
    }
}

// The latest date of a paycheck, before another one if that is given.
DateType32 LatestPayDate(DateType32 before = {}) {
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::Date, DQE::Largest);
    if (!before.IsZero()) query.SetStatement(Col::Date, SelectOp::Less, before);
    if (!query.DoQuery().Succeeded()) throw StoreError(StoreError::Kind::Failed, "The pay dates could not be read.");
    return query.First() ? query.GetDateType(0) : DateType32();
}

// Assigns service IDs to all records of a list and marks them to be sent.
template <class Element>
void Number(EdListView view) {
    const ReadWatch reads;
    for (Element& record : Records<Element>(view, ShowInactive)) {
        record.SetPayrollServiceID();
        record.SetToSend(1);
        Store(record, WriteChanged);
    }
    if (reads.Failed()) throw StoreError(StoreError::Kind::Failed, "The company's records could not be numbered.");
}

bool MarkPaycheck(std::uint32_t line, TViewType view) {
    CTargChange change;
    TargType* paycheck = change.StartExclusiveMode(line, view);
    if (!paycheck) return false;
    paycheck->SetPayrollServiceID(GetPPayrollDynPrefs()->IncLocalNextPayCheckID());
    paycheck->SetOnlineState(ONLINE_TO_SEND);
    paycheck->SetOnService(true);
    return change.EndWithoutRippleOnAccnts();
}

// Marks the paychecks as saving them with the service active would have.
void MarkPaychecksFrom(DateType32 first) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Line, Col::View});
    query.SetStatement(Col::Date, SelectOp::AtLeast, first);
    bool marked = query.DoQuery().Succeeded();
    for (bool row = query.First(); marked && row; row = query.Next()) {
        marked = MarkPaycheck(query.GetUnsignedLong(0), query.GetInt(1));
    }
    if (!marked) throw StoreError(StoreError::Kind::Failed, "The newest payroll of the company could not be marked.");
}

void StartUsageReporting() {
    constexpr std::int32_t daysAgo = 30;
    PSOnStatusChange(FeatureUSAGERPT, ESG_FS_ACTIVE, 0);
    const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
    LockReturnInfoType lock;
    if (record->AcquireLock(&lock) != 0 ||
        record->SetCpUsageDataSubscriptionActivationDate(DateSub(GetSystemDate(), daysAgo)) != 0 ||
        record->Write() != 0) {
        throw StoreError(StoreError::Kind::Failed, "The start of the company's usage reporting could not be stored.");
    }
}

} // namespace

void GiveEFiling() {
    if (!IsOpenCompany(bookshopName)) return;
    PSOnStatusChange(FeatureFP, ESG_FS_ACTIVE, 0);
    host::StoreFilingRules();
}

void GiveServices() {
    if (IsOpenCompany(floristName)) return;
    if (IsOpenCompany(cafeName)) return Subscribe(cafeSubscription);
    if (IsOpenCompany(bookshopName)) {
        Subscribe(bookshopSubscription);
        DBMgr::SetRealmId(bookshopSubscription.realm);
        return StartUsageReporting();
    }
    if (IsOpenCompany(garageName)) {
        Subscribe(garageSubscription);
        return PSOnStatusChange(FeatureCLOUD2, ESG_FS_ACTIVE, 0);
    }
    Subscribe(bakerySubscription);
    PSOnStatusChange(FeatureDD, ESG_FS_ACTIVE, 0);
    PSOnStatusChange(FeatureTFP, ESG_FS_ACTIVE, 0);
    const DateType32 lastOld = LatestPayDate(LatestPayDate());
    const DateType32 first = lastOld.IsZero() ? GetSystemDate() : IncDate(lastOld);
    if (!GetPPayrollDynPrefs()->SetWendraDtActive(DateToDateAndTime(first, 12, 0, 0))) {
        throw StoreError(StoreError::Kind::Failed, "The start of the company's tax service could not be stored.");
    }
    Number<CPayrollEmployee>(EmployeeView);
    Number<CCPayItem>(AllRecordsView);
    MarkPaychecksFrom(first);
}

void GiveDirectDeposit(bool withCloud) {
    Subscribe(garageSubscription);
    if (withCloud) PSOnStatusChange(FeatureCLOUD2, ESG_FS_ACTIVE, 0);
    PSOnStatusChange(FeatureDD, ESG_FS_ACTIVE, 0);
}

} // namespace example
