#include "service/accountreturn.h"

#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/rawrecord.h"
#include "host/hostbase/select.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/wagecalc/employee.h"
#include "service/derozurirav.h"
#include "service/firstuploadmarks.h"
#include "service/psidqueries.h"
#include "service/psids.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <type_traits>
#include <vector>

namespace {

// --- storage format: a header, then the records

constexpr std::int32_t formerIdsTable = 327;
DBRecord Kept() { return {companyDataFile, formerIdsTable, 1}; }

struct Account {
    char userId[32] = {};
    // The next paycheck ID is left to the first update: until then the voids that wait count as unacknowledged, and
    // that update logs their taxes.
    std::uint32_t nextEmployee = 0, nextPayItem = 0, nextPayrollTx = 0;
    std::uint32_t isPutBack = 0; // by an application that may still be turned down
};

enum class Kind : std::uint8_t { Employee, PayItem, Transaction };

struct FormerID {
    std::uint32_t record = 0;    // of a transaction, its main line
    std::uint32_t createdAt = 0; // the number of a deleted record can be given again
    std::uint32_t changedAt = 0; // by the clearing
    std::uint32_t id = 0;
    Kind kind{};
    std::uint8_t mark = 0; // whether it is to be sent; an OnlineStateType for a transaction
    std::uint8_t everSent = 0;
    std::uint8_t onService = 0;
};
static_assert(sizeof(FormerID) == 20 && std::has_unique_object_representations_v<FormerID>);

struct FormerIDs {
    Account account;
    std::vector<FormerID> records;
};

bool Store(const FormerIDs& ids) {
    std::string bytes(sizeof(Account) + ids.records.size() * sizeof(FormerID), '\0');
    std::memcpy(bytes.data(), &ids.account, sizeof(Account));
    std::memcpy(bytes.data() + sizeof(Account), ids.records.data(), bytes.size() - sizeof(Account));
    return Kept().Write(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
}

// Returns no value if there is none, or if the read failed.
std::optional<FormerIDs> Load() {
    std::string bytes(Kept().GetSize(), '\0');
    FormerIDs ids;
    if (bytes.size() < sizeof(Account) ||
        Kept().Read(bytes.data(), static_cast<std::uint32_t>(bytes.size())) != dbFound)
        return std::nullopt;
    std::memcpy(&ids.account, bytes.data(), sizeof(Account));
    ids.records.resize((bytes.size() - sizeof(Account)) / sizeof(FormerID));
    std::memcpy(ids.records.data(), bytes.data() + sizeof(Account), ids.records.size() * sizeof(FormerID));
    return ids;
}

// --- the records

template <class Record>
void AddList(Kind kind, Records<Record> all, std::vector<FormerID>& ids) {
    for (const Record& record : all) {
        if (record.GetPayrollServiceID() == 0) continue;
        ids.push_back({.record = static_cast<std::uint32_t>(record.GetRecNum()),
                       .createdAt = static_cast<std::uint32_t>(record.GetTimeStamp()),
                       .id = static_cast<std::uint32_t>(record.GetPayrollServiceID()),
                       .kind = kind,
                       .mark = record.GetToSend() != 0});
    }
}

// What was never sent has been paid in another way when the company returns, like what is written meanwhile.
bool AddTransactions(FormerIDs& ids) {
    DQEWrapper query = DQE::Select(
        {RowKind::Adjustments, RowKind::LiabilityPayments, RowKind::Paychecks},
        {Col::Line, Col::CreatedAt, Col::ServiceId, Col::OnlineState, Col::EverSent, Col::OnService, Col::View});
    query.SetStatement(Col::ServiceId, SelectOp::NotEqual, 0);
    query.SetStatement(Col::EverSent, SelectOp::NotEqual, NeverSent);
    const bool ran = query.DoQuery().Succeeded();
    for (bool row = ran && query.First(); row; row = query.Next()) {
        const FormerID former{
            .record = query.GetUnsignedLong(0),
            .createdAt = query.GetUnsignedLong(1),
            .id = query.GetUnsignedLong(2),
            .kind = Kind::Transaction,
            .mark = static_cast<std::uint8_t>(query.GetInt(3)),
            .everSent = static_cast<std::uint8_t>(query.GetInt(4)),
            .onService = query.GetInt(5) != 0};
        ids.records.push_back(former);
        // An update that ends the service has added transactions, but has not stored its next ID yet.
        if (former.mark == ONLINE_SENT && PSGetTxKind(query.GetInt(6)) != PSTXN_PAYCHECK)
            ids.account.nextPayrollTx = std::max(ids.account.nextPayrollTx, former.id + 1);
    }
    return ran;
}

// Calls `use` with the record as it is now, unless it has been deleted.
template <class Use>
bool WithRecord(const FormerID& former, Use use) {
    const auto isSame = [&](auto createdAt) { return static_cast<std::uint32_t>(createdAt) == former.createdAt; };
    const auto record = static_cast<std::int32_t>(former.record);
    if (former.kind == Kind::Transaction) {
        TargType line;
        return !line.Read(former.record) || !isSame(line.Head().timeStamp) || use(line);
    }
    if (former.kind == Kind::Employee) {
        CPayrollEmployee employee(record);
        return !employee.IsValid() || !isSame(employee.GetTimeStamp()) || use(employee);
    }
    CCPayItem item(record);
    return !item.IsValid() || !isSame(item.GetTimeStamp()) || use(item);
}

std::uint32_t ChangeTime(const TargType& line) { return line.Head().modTime; }
std::uint32_t ChangeTime(const CAbstractEdListElement& record) {
    return static_cast<std::uint32_t>(record.GetModTimeStamp());
}

// An unanswered paycheck does not wait any longer: if it has not arrived, it has been paid in another way too.
OnlineStateType MarkOf(const FormerID& former, const TargType& line) {
    if (former.everSent == SentUnanswered && !SourceTargIsVoid(line)) return ONLINE_NOT_TO_SEND;
    const bool isEdited = former.mark == ONLINE_SENT && ChangeTime(line) != former.changedAt;
    return isEdited ? ONLINE_TO_SEND : static_cast<OnlineStateType>(former.mark);
}

bool PutBack(const FormerID& former, TargType& line) {
    return ChangeLine(line.GetRecNum(), line.GetView(), [&](TargType& stored) {
        stored.SetPayrollServiceID(former.id);
        stored.SetOnlineState(MarkOf(former, line));
        stored.SetPayrollEverSent(former.everSent);
        stored.SetOnService(former.onService != 0);
        return true;
    });
}

template <class Record>
bool PutBack(const FormerID& former, Record& record) {
    const bool waits = former.mark != 0 || ChangeTime(record) != former.changedAt;
    return ChangeRecord(record, [&] {
               record.SetPayrollServiceID(static_cast<std::int16_t>(former.id));
               record.SetToSend(waits);
               return true;
           }) == RecordChange::Done;
}

bool PutBack(const FormerIDs& ids) {
    const auto putBack = [](const FormerID& former) {
        return WithRecord(former, [&](auto& record) { return PutBack(former, record); });
    };
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    // An emergency cancellation has set that preference. From now on the next IDs show again what was sent.
    return std::ranges::all_of(ids.records, putBack) &&
           counters.SetServerNextEmployeeID(static_cast<std::int16_t>(ids.account.nextEmployee)) &&
           counters.SetServerNextPayrollItemID(static_cast<std::int16_t>(ids.account.nextPayItem)) &&
           counters.SetServerNextPayrollTxID(ids.account.nextPayrollTx) &&
           DBPreferences::SetCompanyDBPreference("OnlinePayrollServiceInfoReset", "false").Succeeded();
}

} // namespace

bool LeaveAccount(const std::string& userId, PayrollClearLevel level) {
    const ReadWatch reads;
    // Otherwise a return would send the whole year again.
    if (!PutBackFormerMarks() || !ForgetFormerMarks()) return false;
    const CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    FormerIDs ids{.account = {.nextEmployee = static_cast<std::uint32_t>(counters.GetServerNextEmployeeID()),
                              .nextPayItem = static_cast<std::uint32_t>(counters.GetServerNextPayrollItemID()),
                              .nextPayrollTx = counters.GetServerNextPayrollTxID()}};
    userId.copy(ids.account.userId, sizeof ids.account.userId - 1);
    AddList<CPayrollEmployee>(Kind::Employee, {EmployeeView, ShowInactive}, ids.records);
    AddList<CCPayItem>(Kind::PayItem, {AllRecordsView, ShowInactive}, ids.records);
    if (!AddTransactions(ids) || reads.Failed() || !ResetTokenAndServerNextIDs() ||
        !MarkPayrollServiceItems(GetSystemDate(), /*clearAllItems=*/true, false, level)) {
        return false;
    }
    // A company that leaves twice, without a return in between, has nothing to add.
    if (userId.empty() || ids.records.empty()) return !reads.Failed();
    for (FormerID& former : ids.records) {
        WithRecord(former, [&](const auto& record) {
            former.changedAt = ChangeTime(record);
            return true;
        });
    }
    return !reads.Failed() && Store(ids);
}

bool ReturnToAccount(const ClassicPayrollService& service, bool isAccepted) {
    const ReadWatch reads;
    const std::string userId = service.GetEsWendraUserID();
    std::optional<FormerIDs> ids = userId.empty() ? std::nullopt : Load();
    if (!ids) return !reads.Failed();
    const bool isSameAccount = userId == ids->account.userId;
    if (isSameAccount && !ids->account.isPutBack && !PutBack(*ids)) return false;
    ids->account.isPutBack = 1;
    return !reads.Failed() && (isSameAccount && !isAccepted ? Store(*ids) : Kept().Delete());
}

bool ReturnIsTurnedDown(const std::string& userId) {
    const ReadWatch reads;
    const std::optional<FormerIDs> ids = Load();
    return ids && ids->account.isPutBack ? LeaveAccount(userId) : !reads.Failed();
}

bool AccountHas(const TargType& line) {
    const std::optional<FormerIDs> ids = Load();
    return ids && std::ranges::any_of(ids->records, [&](const FormerID& former) {
               return former.kind == Kind::Transaction && former.record == line.GetRecNum() &&
                      former.createdAt == line.Head().timeStamp;
           });
}

bool AppliesAgain() {
    Account account;
    return Kept().Read(&account, sizeof account) == dbFound && account.isPutBack;
}
