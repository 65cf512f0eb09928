#include "service/firstuploadmarks.h"

#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/rawrecord.h"
#include "host/hostbase/select.h"
#include "host/journalengine/targtype.h"
#include "host/storedsettings/dbpreferences.h"
#include "service/psdates.h"
#include "service/psidqueries.h"

#include <algorithm>
#include <optional>
#include <set>
#include <string>
#include <type_traits>
#include <vector>

namespace {

constexpr char unconfirmedUpload[] = "FIRST_UPLOAD_UNCONFIRMED";

// --- storage format: the transactions one after the other

constexpr std::int32_t formerMarksTable = 328;
DBRecord Kept() { return {companyDataFile, formerMarksTable, 1}; }

struct FormerMarks {
    std::uint32_t line = 0;      // the main one
    std::uint32_t createdAt = 0; // the number of a deleted line can be given again
    std::uint32_t id = 0;
    std::uint8_t onlineState = 0;
    std::uint8_t everSent = 0;
    std::uint8_t onService = 0;
    std::uint8_t isVoid = 0;
};
static_assert(sizeof(FormerMarks) == 16 && std::has_unique_object_representations_v<FormerMarks>);
using AllMarks = std::vector<FormerMarks>;

bool Store(const AllMarks& marks) {
    return Kept().Write(marks.data(), static_cast<std::uint32_t>(marks.size() * sizeof(FormerMarks)));
}

// Returns no value if there are none, or if the read failed.
std::optional<AllMarks> Load() {
    if (!Kept().Exists()) return std::nullopt;
    AllMarks marks(Kept().GetSize() / sizeof(FormerMarks));
    const auto size = static_cast<std::uint32_t>(marks.size() * sizeof(FormerMarks));
    return marks.empty() || Kept().Read(marks.data(), size) == dbFound ? std::optional(marks) : std::nullopt;
}

// --- the transactions

// Adds the marks of this year's payroll. Those that an earlier first upload has left undecided are older, and stay.
bool AddMarks(AllMarks& marks) {
    std::set<std::uint32_t> undecided;
    for (const FormerMarks& former : marks) undecided.insert(former.line);
    DQEWrapper query = DQE::Select(
        {RowKind::Adjustments, RowKind::LiabilityPayments, RowKind::Paychecks},
        {Col::Line, Col::CreatedAt, Col::ServiceId, Col::OnlineState, Col::EverSent, Col::OnService, Col::IsVoid});
    query.SetStatement(Col::Date, SelectOp::AtLeast, FirstDateOfCalYear(GetSystemDate()));
    const bool ran = query.DoQuery().Succeeded();
    for (bool row = ran && query.First(); row; row = query.Next()) {
        if (undecided.contains(query.GetUnsignedLong(0))) continue;
        marks.push_back({.line = query.GetUnsignedLong(0),
                         .createdAt = query.GetUnsignedLong(1),
                         .id = query.GetUnsignedLong(2),
                         .onlineState = static_cast<std::uint8_t>(query.GetInt(3)),
                         .everSent = static_cast<std::uint8_t>(query.GetInt(4)),
                         .onService = query.GetInt(5) != 0,
                         .isVoid = query.GetInt(6) != 0});
    }
    return ran;
}

// Returns false if the transaction of these marks has been deleted.
bool Read(const FormerMarks& former, TargType& line) {
    return line.Read(former.line) && line.Head().timeStamp == former.createdAt;
}

bool HasNewID(const TargType& line, const FormerMarks& former) { return line.GetPayrollServiceID() != former.id; }

// An upload is posted whole, so one such transaction shows that the service has none of it.
bool HasNeverArrived(const FormerMarks& former) {
    TargType line;
    return Read(former, line) && line.GetOnlineState() == ONLINE_TO_SEND && HasNewID(line, former) &&
           line.GetPayrollEverSent() == NeverSent;
}

enum class Change : std::uint8_t { None, ToFormerMarks, ToSent, Undecided };

// What becomes of a transaction that a first upload has marked. As after any other upload, an update settles the mark
// of a paycheck without a reply, and its next ID shows whether the service has the rest.
Change ChangeOf(TargType& line, const FormerMarks& former, bool mayHaveArrived) {
    const OnlineStateType state = line.GetOnlineState();
    const std::uint8_t everSent = line.GetPayrollEverSent();
    if (former.onlineState == ONLINE_TO_SEND) { // it goes on waiting, but a failed upload can have unmarked it
        const bool isUnmarked = state == ONLINE_NOT_TO_SEND && line.GetPayrollServiceID() == 0;
        return isUnmarked ? Change::ToFormerMarks : Change::None;
    }
    if (state != ONLINE_TO_SEND) return Change::None;
    const bool wasPosted = everSent != NeverSent && (everSent != former.everSent || HasNewID(line, former));
    const bool hasArrived = wasPosted && WendraTargEverAcked(&line);
    if (wasPosted && !hasArrived && (mayHaveArrived || everSent == SentUnanswered)) return Change::Undecided;
    // A void after a failed upload takes an uploaded check off the service, and the next attempt keeps it like that.
    const bool wasUntold = former.onlineState == ONLINE_NOT_TO_SEND && former.everSent != NeverSent;
    const bool mustTellVoid = line.Head().isVoid && (!former.isVoid || wasUntold) && everSent != NeverSent;
    const bool isPaidNow = line.GetOnService() && !former.onService; // a check that is to be a direct deposit since
    if (mustTellVoid || isPaidNow) return Change::None;
    return hasArrived ? Change::ToSent : Change::ToFormerMarks;
}

bool Apply(Change change, const TargType& line, const FormerMarks& former) {
    return ChangeLine(line.GetRecNum(), line.GetView(), [&](TargType& stored) {
        stored.SetOnlineState(
            change == Change::ToSent ? ONLINE_SENT : static_cast<OnlineStateType>(former.onlineState));
        if (change == Change::ToSent || !HasNewID(line, former)) return true;
        stored.SetPayrollServiceID(former.id);
        stored.SetPayrollEverSent(former.everSent);
        stored.SetOnService(former.onService != 0);
        return true;
    });
}

} // namespace

bool KeepFormerMarks() {
    const ReadWatch reads;
    if (!PutBackFormerMarks()) return false; // those of an earlier attempt
    AllMarks marks = Load().value_or(AllMarks());
    return AddMarks(marks) && !reads.Failed() && Store(marks) &&
           DBPreferences::SetCompanyDBPreference(unconfirmedUpload, "true").Succeeded();
}

bool PutBackFormerMarks() {
    const ReadWatch reads;
    const std::optional<AllMarks> marks = Load();
    if (!marks) return !reads.Failed();
    RollbackOnExit transaction;
    if (!transaction) return false;
    const bool updateFollowed = GetPPayrollDynPrefs()->GetErrorRecoveryState() == 0; // the last post
    const bool mayHaveArrived = !updateFollowed && std::ranges::none_of(*marks, HasNeverArrived);
    AllMarks undecided;
    for (const FormerMarks& former : *marks) {
        TargType line;
        if (!Read(former, line)) continue;
        const Change change = ChangeOf(line, former, mayHaveArrived);
        if (change == Change::Undecided) undecided.push_back(former);
        else if (change != Change::None && !Apply(change, line, former)) return false;
    }
    const bool isSettled = undecided.empty() && !mayHaveArrived;
    return (isSettled ? ForgetFormerMarks() : Store(undecided)) && !reads.Failed() && transaction.Commit();
}

bool FormerMarksAreKept() { return Kept().Exists(); }

bool ForgetFormerMarks() { return !Kept().Exists() || Kept().Delete(); }

bool FirstUploadIsUnconfirmed() {
    std::string isUnconfirmed;
    DBPreferences::GetCompanyDBPreference(unconfirmedUpload, isUnconfirmed);
    return isUnconfirmed == "true";
}

bool ConfirmFirstUpload() {
    const ReadWatch reads;
    if (!FirstUploadIsUnconfirmed()) return !reads.Failed();
    return ForgetFormerMarks() && !reads.Failed() &&
           DBPreferences::SetCompanyDBPreference(unconfirmedUpload, "false").Succeeded();
}
