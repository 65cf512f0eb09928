#include "service/waitingpaychecks.h"

#include "host/cannedqueries/cannedqueries.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/format.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/product.h"
#include "host/hostbase/select.h"
#include "host/hostshell/application.h"
#include "host/ledgerentries/payitem.h"
#include "host/wageassets/resources.h"
#include "resources/messages.h"
#include "resources/texts/paychecks.h"
#include "service/behaviours.h"
#include "service/psdates.h"
#include "service/serviceutils.h"

#include <memory>
#include <string>

namespace {

// A canned query about the paychecks since the last valid service date. Run returns null if it fails.
class PaycheckQuery {
public:
    explicit PaycheckQuery(const char* name) : m_query(DQE::DQEFactory::GetDQECannedObject(nullptr, name)) {
        Set("lastValidSvcDate", DMDateType(PSGetLastValidServiceDate()).GetString());
    }
    void Set(const char* parameter, const Util::TString& value) {
        m_valid = m_valid && m_query && m_query->SetParameter(parameter, value).Succeeded();
    }
    std::unique_ptr<DQE::IDBResultSet> Run() {
        if (!m_valid || !m_query->Execute().Succeeded()) return nullptr;
        return std::unique_ptr<DQE::IDBResultSet>(m_query->GetResultSet());
    }

private:
    std::unique_ptr<DQE::IDBDynamicCannedQuery> m_query;
    bool m_valid = true;
};

} // namespace

bool ExistPaychecksToSend() {
    const EmployeeManagement::SubscriptionDrivenBehaviors service;
    if (!service.ShouldPromptForPendingPaychecks()) return false;
    const bool ostrel = service.CheckPaychecksExistForOstrel();
    PaycheckQuery query(ostrel ? "ExistsPaychecksToSendForOstrelService" : "ExistsPaychecksToSendForNonOstrelService");
    if (!ostrel) query.Set("paramDDSpecialCode", std::to_string(DirectDeposit));
    query.Set("nextServerPaycheckId", Util::FormatText("%lu", GetPPayrollDynPrefs()->GetServerNextPayCheckID()));
    const auto rows = query.Run();
    return rows && rows->First();
}

void SelectDepositsToPay(DQEWrapper& lines) {
    lines.SetStatement(Col::PayItem, SelectOp::Equal, CCPayItem().FindSpecialPayItem(DirectDeposit).GetRecNum());
    lines.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    lines.SetStatement(Col::EverSent, SelectOp::NotEqual, EverSent);
    lines.SetStatement(Col::OnService, SelectOp::Equal, true);
    lines.SetStatement(Col::IsVoid, SelectOp::Equal, false);
}

void EmployeesThatHavePaychecksToSend(std::set<std::int32_t>& employees) {
    const auto rows = PaycheckQuery("EmployeesThatHavePaychecksToSend").Run();
    for (DQE::IDBRow* row = rows ? rows->First() : nullptr; row; row = rows->Next()) {
        if (const DQE::IDBColumn* employee = row->GetColumn(0); employee && employee->HasValue()) {
            employees.insert(employee->GetInt());
        }
    }
}

bool ExistPendingPaychecks() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks, RowKind::WithDrafts}, {Col::Transaction});
    query.SetStatement(Col::IsDraft, SelectOp::Equal, true);
    query.SetExistsOnly();
    return query.DoQuery().Succeeded() && query.ResultExists();
}

bool PromptPendingPaychecks() {
    if (!SystemIsOpen() || !ExistPendingPaychecks()) return false;
    Util::TString product, text;
    UtilGetProdName(product, false, true, false);
    FormatNumberedArgs(text, ResourceText(text::UpdateBeforeSending), product.c_str());
    if (VXActionMessageO({HERE}, message::PendingPaychecks, text.str()) != answer::PendingPaychecks::UpdateNow)
        return false;
    ExecuteCommandDelayed(CCommandAndArgs("vxw:update_service"));
    return true;
}
