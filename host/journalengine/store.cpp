// Writing transactions. All changes of header and line rows pass through here.
#include "host/hostbase/clocktime.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/name.h"
#include "host/storehost/statement.h"

#include <algorithm>
#include <set>

namespace {
LastCheckCall& TheLastCheckCall() {
    static LastCheckCall call;
    return call;
}

PayYearCall& ThePayYearCall() {
    static PayYearCall call;
    return call;
}

// What later folders must hear of a change: at once, or collected while a BulkStore lives.
struct News {
    std::set<std::uint32_t> payees;   // whose last paycheck may be another one now
    std::set<PayYear> payYears;

    void AddPayee(const TransRecord& head) {
        if (head.view == TVIEW_PAYCHECK && !head.isDraft) payees.insert(head.payee);
    }
    bool Tell() const {
        if (!std::ranges::all_of(payees, UpdateLastCheck)) return false;
        if (!ThePayYearCall() || payYears.empty()) return true;
        return ThePayYearCall()(std::vector<PayYear>(payYears.begin(), payYears.end()));
    }
};

News theBulkNews;
std::int32_t theBulkDepth = 0;

bool IsEmployee(std::uint32_t name) {
    std::int16_t type = CustomerName;
    return name != 0 && NameRecord::Table().LoadMember(name, &NameRecord::type, type) && type == EmployeeName;
}

// Whether a line counts in the employee's year: not the second half of a pair, which repeats it.
bool CountsInYear(const TransRecord& head, const LineRecord& line) {
    return ViewIsAccrual(head.view) && line.payItem != 0 && !line.minor;
}

PayYear YearOf(const TransRecord& head, const LineRecord& line) {
    return {line.employee, line.payItem, head.payrollDate.GetYear()};
}

void AddYears(News& news, const TransTag& trans) {
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) {
        const LineRecord& line = trans.GetTarget(i)->Fields();
        if (CountsInYear(trans.GetMaster()->Fields(), line)) {
            news.payYears.insert(YearOf(trans.GetMaster()->Fields(), line));
        }
    }
}

bool SameInYear(const LineRecord& a, const LineRecord& b) {
    const auto same = [](const BalType& x, const BalType& y) { return x.value == y.value && x.flags == y.flags; };
    return a.employee == b.employee && a.payItem == b.payItem && a.minor == b.minor && same(a.amount, b.amount) &&
           same(a.wageBase, b.wageBase) && same(a.incomeSubjectToTax, b.incomeSubjectToTax) &&
           same(a.tipsWageBase, b.tipsWageBase);
}

// One call of StoreTrans. The numbers that it gives reach the buffer only after all was written.
class Writer {
public:
    Writer(TransTag& trans, bool stored) : trans_(trans), stored_(stored), head_(trans.GetMaster()->Fields()) {}

    bool Write() {
        if (trans_.GetNumTargets() < 0) return false;
        if (stored_ && !TransTag::ReadTrans(trans_.GetMaster()->GetRecNum(), &old_)) return false;
        Complete();
        return WriteHead() && WriteLines() && TellNews();
    }

    std::uint32_t Number() const { return number_; }
    const TransRecord& Head() const { return head_; }
    const std::vector<std::uint32_t>& LineNumbers() const { return lineNumbers_; }

private:
    // What follows from the other fields.
    void Complete() {
        const std::uint32_t now = GetVXSystemTime();
        if (stored_) {
            const TransRecord& old = old_.GetMaster()->Fields();
            head_.timeStamp = old.timeStamp;
            head_.modTime = std::max(now, old.modTime + 1);
        } else {
            if (head_.timeStamp == 0) head_.timeStamp = now;
            head_.modTime = std::max(head_.timeStamp, head_.modTime);
        }
        head_.payrollDate = PayrollDateOf(head_);
        head_.payee = trans_.GetTarget(0)->Fields().name;
        employee_ = IsEmployee(head_.payee) ? head_.payee : 0;
        for (std::int32_t i = 0; i <= trans_.GetNumTargets(); ++i) {
            LineRecord& line = trans_.GetTarget(i)->Fields();
            line.position = i;
            const bool own = line.name != head_.payee && IsEmployee(line.name);
            line.employee = own ? line.name : employee_;
        }
    }

    bool WriteHead() {
        const MasterType& master = *trans_.GetMaster();
        if (stored_) {
            number_ = master.GetRecNum();
            return TransTable().Update(number_, old_.GetMaster()->Fields(), head_);
        }
        number_ = TransTable().Insert(head_, master.GetRecNum());
        return number_ != 0;
    }

    bool WriteLines() {
        for (std::int32_t i = 0; i <= trans_.GetNumTargets(); ++i) {
            TargType& line = *trans_.GetTarget(i);
            line.Fields().trans = number_;
            // The transaction's own line keeps its number for life.
            const std::uint32_t wanted = i == 0 && stored_ ? old_.GetTarget(0)->GetRecNum() : line.GetRecNum();
            const std::uint32_t number = WriteLine(line.Fields(), wanted);
            if (number == 0) return false;
            lineNumbers_.push_back(number);
        }
        for (std::int32_t i = 0; i <= old_.GetNumTargets(); ++i) {
            const std::uint32_t number = old_.GetTarget(i)->GetRecNum();
            if (std::find(lineNumbers_.begin(), lineNumbers_.end(), number) != lineNumbers_.end()) continue;
            if (!LineTable().Delete(number)) return false;
            payChanged_ = true;
        }
        return true;
    }

    std::uint32_t WriteLine(const LineRecord& line, std::uint32_t number) {
        const TargType* old = FindOld(number);
        if (!old) {
            payChanged_ = true;
            return LineTable().Insert(line, number);
        }
        if (!SameInYear(old->Fields(), line)) payChanged_ = true;
        if (LineTable().Equal(old->Fields(), line)) return number;
        return LineTable().Update(number, old->Fields(), line) ? number : 0;
    }

    const TargType* FindOld(std::uint32_t number) const {
        for (std::int32_t i = 0; number != 0 && i <= old_.GetNumTargets(); ++i) {
            if (old_.GetTarget(i)->GetRecNum() == number) return old_.GetTarget(i);
        }
        return nullptr;
    }

    bool TellNews() {
        News own;
        News& news = theBulkDepth > 0 ? theBulkNews : own;
        const TransRecord& old = old_.GetMaster()->Fields();
        if (!stored_ || old.payee != head_.payee || old.date != head_.date || old.view != head_.view ||
            old.isDraft != head_.isDraft) {
            news.AddPayee(old);
            news.AddPayee(head_);
        }
        if (ThePayYearCall() && (payChanged_ || old.payrollDate != head_.payrollDate || old.view != head_.view)) {
            AddYears(news, old_);
            trans_.GetMaster()->Fields().payrollDate = head_.payrollDate;
            AddYears(news, trans_);
        }
        return theBulkDepth > 0 || own.Tell();
    }

    TransTag& trans_;
    TransTag old_;   // as stored; empty for a new one
    bool stored_;
    TransRecord head_;
    std::uint32_t employee_ = 0;
    std::uint32_t number_ = 0;
    std::vector<std::uint32_t> lineNumbers_;
    bool payChanged_ = false;
};
} // namespace

std::uint32_t StoreTrans(TransTag& trans) try {
    if (!CompanyFile::Active()) return 0;
    StoreTransaction host;
    if (!host) return 0;
    Writer writer(trans, trans.IsStored());
    if (!writer.Write() || !host.End()) return 0;
    trans.TakeStored(writer.Number(), writer.Head(), writer.LineNumbers());
    return writer.Number();
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return 0;
}

bool RemoveTrans(std::int32_t, std::uint32_t trans, std::int32_t, std::int32_t) try {
    const LockHold lock = TakeTransLock(trans, nullptr);
    if (!lock) return false;
    StoreTransaction host;
    TransTag old;
    if (!host || !TransTag::ReadTrans(trans, &old)) return false;
    News news;
    news.AddPayee(old.GetMaster()->Fields());
    if (ThePayYearCall()) AddYears(news, old);
    RunSql("DELETE FROM line WHERE trans = ?", trans);
    return TransTable().Delete(trans) && news.Tell() && host.End();
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return false;
}

void SetLastCheckCall(LastCheckCall call) {
    TheLastCheckCall() = std::move(call);
}

bool UpdateLastCheck(std::uint32_t employee) {
    if (!TheLastCheckCall() || !IsEmployee(employee)) return true;
    // The "+" keeps SQLite on the index by payee and date: the one by view and date holds everybody's paychecks.
    Statement query("SELECT rec FROM trans WHERE payee = ? AND +view = ? AND isDraft = 0 "
                    "ORDER BY date DESC, rec DESC LIMIT 1");
    const bool found = query.Bind(1, employee).Bind(2, std::int64_t{TVIEW_PAYCHECK}).Step();
    const auto last = static_cast<std::uint32_t>(found ? query.Int(0) : 0);
    query.Reset();
    DateType32 date;
    if (found && !TransTable().LoadMember(last, &TransRecord::date, date)) return false;
    return TheLastCheckCall()(employee, date, last);
}

void SetPayYearCall(PayYearCall call) {
    ThePayYearCall() = std::move(call);
}

BulkStore::BulkStore() {
    ++theBulkDepth;
}

BulkStore::~BulkStore() {
    if (--theBulkDepth == 0) theBulkNews = News();
}

bool BulkStore::Finish() try {
    if (theBulkDepth > 1) return true;   // the outer one tells it
    const News news = std::exchange(theBulkNews, News());
    StoreTransaction host;
    return host && news.Tell() && host.End();
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return false;
}

namespace {
bool IsNewMinor(const TargType* line) {
    return line && line->GetRecNum() == 0 && line->GetMinorPayItem();
}
} // namespace

void MergeTrans(const TransTag& before, TransTag& mine, const TransTag& fresh) {
    const auto find = [](const TransTag& trans, std::uint32_t number) {
        std::int32_t i = trans.GetNumTargets();
        while (i >= 0 && trans.GetTarget(i)->GetRecNum() != number) --i;
        return i;
    };
    TransRecord& head = mine.GetMaster()->Fields();
    head = TransTable().Merge(before.GetMaster()->Fields(), head, fresh.GetMaster()->Fields(),
                              mine.GetMaster()->Assigned());
    for (std::int32_t i = mine.GetNumTargets(); i >= 0; --i) {
        TargType& line = *mine.GetTarget(i);
        const TargType* was = before.GetTarget(find(before, line.GetRecNum()));
        if (line.GetRecNum() == 0 || !was) continue;
        const TargType* now = fresh.GetTarget(find(fresh, line.GetRecNum()));
        if (now) line.Fields() = LineTable().Merge(was->Fields(), line.Fields(), now->Fields(), line.Assigned());
        else mine.DeleteOne(i);   // what others took out is gone: kept, it would count beside what replaced it
    }
    // New lines of others stand behind the same line as there: the second half of a pair follows the first.
    for (std::int32_t i = 1; i <= fresh.GetNumTargets(); ++i) {
        const TargType& line = *fresh.GetTarget(i);
        if (find(before, line.GetRecNum()) >= 0 || find(mine, line.GetRecNum()) >= 0) continue;
        const std::int32_t behind = find(mine, fresh.GetTarget(i - 1)->GetRecNum());
        std::int32_t place = behind >= 0 ? behind + 1 : mine.GetNumTargets() + 1;
        while (IsNewMinor(mine.GetTarget(place))) ++place;
        mine.InsertTarget(place) = line;
    }
    for (std::int32_t i = 0; i <= mine.GetNumTargets(); ++i) mine.GetTarget(i)->Fields().position = i;
}
