#include "sync/downloadindex.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/query.h"
#include "host/journalengine/targtype.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscptx.h"
#include "mapping/pscutil.h"
#include "service/psidqueries.h"
#include "service/putils.h"

#include <limits>

namespace {

// The highest number is not valid either: it would leave no next ID.
template <class Id>
std::uint32_t ValidID(const OEString& text) {
    const std::uint32_t id = OfxTransactionID(text);
    return id < static_cast<std::uint32_t>(std::numeric_limits<Id>::max()) ? id : 0;
}

template <class Mod>
const Mod* ModAt(const OEPayrollUpdateData& data, std::uint32_t i) {
    using Data = OEPayrollUpdateData;
    const auto at = [&](auto count, auto get) -> const Mod* { return i < (data.*count)() ? (data.*get)(i) : nullptr; };
    if constexpr (std::is_same_v<Mod, OEEmployeeMod>) return at(&Data::GetNumEmployeeMod, &Data::GetEmployeeMod);
    if constexpr (std::is_same_v<Mod, OEPayCheckMod>) return at(&Data::GetNumPayCheckMod, &Data::GetPayCheckMod);
    if constexpr (std::is_same_v<Mod, OEPayrollTxMod>) return at(&Data::GetNumPayrollTxMod, &Data::GetPayrollTxMod);
    if constexpr (std::is_same_v<Mod, OEPayrollItemMod>)
        return at(&Data::GetNumPayrollItemMod, &Data::GetPayrollItemMod);
}

// One property that tells two transactions apart.
struct Trait {
    OETagID element;
    bool equal;
};

// `traits` compares a modification that has no list ID, such as one that the service made itself.
template <class Mod, class Traits>
DownloadMatch<Mod> Match(const DownloadIndex<Mod>& download, const TargType& own, Traits traits) {
    const Util::TString listId = AssembleUniqueID(own.GetMasterRecNum(), own.Head().timeStamp);
    if (const Mod* const same = download.WithListID(listId.str())) return {.same = same};
    const Mod* const other = download.WithServiceID(own.GetPayrollServiceID());
    if (!other) return {};
    if (own.GetPayrollEverSent() == NeverSent || !ReadOfxText(other->GetVXUniqueID()).IsEmpty())
        return {.idIsTaken = true};
    bool complete = true;
    for (const Trait& trait : traits(*other)) {
        if (!other->ValidateTag(trait.element)) complete = false;
        else if (!trait.equal) return {.idIsTaken = true};
    }
    return {.same = complete ? other : nullptr};
}

// Returns the main lines of the transactions that have a service ID and meet the query's conditions.
std::vector<std::uint32_t> NumberedLines(DQEWrapper& query, bool paychecks) {
    query.SetTrans(RowKind::Adjustments);
    query.SetTrans(paychecks ? RowKind::Paychecks : RowKind::LiabilityPayments);
    query.SetSelect(Col::Line);
    query.SetSelect(Col::View);
    query.SetStatement(Col::ServiceId, SelectOp::NotEqual, 0);
    query.SetSorting(Col::ServiceId, DQE::Ascending);
    std::vector<std::uint32_t> lines;
    for (bool row = query.DoQuery().Succeeded() && query.First(); row; row = query.Next()) {
        if ((PSGetTxKind(query.GetInt(1)) == PSTXN_PAYCHECK) == paychecks) lines.push_back(query.GetUnsignedLong(0));
    }
    return lines;
}

} // namespace

std::uint32_t ServiceIDOf(const OEEmployeeMod& employee) { return ValidID<std::int16_t>(employee.GetEmployeeID()); }
std::uint32_t ServiceIDOf(const OEPayrollItemMod& item) { return ValidID<std::int16_t>(item.GetPayrollItemID()); }
std::uint32_t ServiceIDOf(const OEPayCheckMod& paycheck) { return ValidID<std::uint32_t>(paycheck.GetPayCheckID()); }
std::uint32_t ServiceIDOf(const OEPayrollTxMod& transaction) {
    return ValidID<std::uint32_t>(transaction.GetPayrollTxID());
}

template <class Mod>
DownloadIndex<Mod>::DownloadIndex(const OEPayrollUpdateData& data) {
    for (std::uint32_t i = 0; const Mod* const mod = ModAt<Mod>(data, i); ++i) {
        const std::uint32_t id = ServiceIDOf(*mod);
        if (id == 0) continue;
        m_byServiceID.try_emplace(id, mod);
        const OEString listId = ReadOfxText(mod->GetVXUniqueID());
        if (!listId.IsEmpty()) m_byListID.try_emplace(listId.GetText(), mod);
    }
}

template class DownloadIndex<OEEmployeeMod>;
template class DownloadIndex<OEPayrollItemMod>;
template class DownloadIndex<OEPayCheckMod>;
template class DownloadIndex<OEPayrollTxMod>;

DownloadMatch<OEPayCheckMod> FindInDownload(const DownloadIndex<OEPayCheckMod>& download, const TargType& own) {
    return Match(download, own, [&](const OEPayCheckMod& other) {
        const std::int16_t employee = CPayrollEmployee(own.GetName()).GetPayrollServiceID();
        return std::vector<Trait>{{OE_ID_HALVPS_EMPID, OfxStringToLong(other.GetEmployeeID()) == employee},
                                  {OE_ID_HALVPS_DTTX, OfxPayrollDateTimeToVXDate(other.GetDateTx()) == own.GetDate()}};
    });
}

// A withdrawal by the service has the type of a company's payment and may have its date, but it is on the service.
DownloadMatch<OEPayrollTxMod> FindInDownload(const DownloadIndex<OEPayrollTxMod>& download, const TargType& own) {
    return Match(download, own, [&](const OEPayrollTxMod& other) {
        const bool sameType = other.ValidateTag(OE_ID_HALVPS_PAYROLLTXTYPE) &&
                              OfxPayrollTxTypeToVXTView(other.GetPayrollTxType()) == own.GetView();
        return std::vector<Trait>{{OE_ID_HALVPS_PAYROLLTXTYPE, sameType},
                                  {OE_ID_HALVPS_DTTX, OfxPayrollDateTimeToVXDate(other.GetDateTx()) == own.GetDate()},
                                  {OE_ID_HALVPS_ONSERVICE, (other.GetOnService() != 0) == own.GetOnService()}};
    });
}

std::vector<std::uint32_t> WaitingLines(bool paychecks) {
    DQEWrapper query;
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    return NumberedLines(query, paychecks);
}

std::vector<std::uint32_t> WithheldPaycheckLines() {
    DQEWrapper query;
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_NOT_TO_SEND);
    query.SetStatement(Col::EverSent, SelectOp::NotEqual, EverSent);
    query.SetStatement(Col::ServiceId, SelectOp::AtLeast, GetPPayrollDynPrefs()->GetServerNextPayCheckID());
    return NumberedLines(query, /*paychecks=*/true);
}
