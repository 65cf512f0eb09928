// Writes transactions. All changes to header and line rows pass through this file, except those of the payroll
// service's marks and of merged list records.
#include "host/journalengine/store.h"

#include "host/hostbase/clocktime.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/name.h"
#include "host/small/statereset.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"

#include <algorithm>
#include <set>

namespace {
LastCheckCall& LastCheckCallback() {
    static LastCheckCall call;
    return call;
}

PayYearCall& PayYearCallback() {
    static PayYearCall call;
    return call;
}

// The changes to report to higher-level modules: immediately, or at the end while a BulkStore exists.
struct Notifications {
    std::set<std::uint32_t> payees; // payees whose last paycheck may have changed
    std::set<PayYear> payYears;

    void AddPayee(const TransRecord& head) {
        if (head.view == TVIEW_PAYCHECK && !head.isDraft) payees.insert(head.payee);
    }
    bool Send() const {
        return std::ranges::all_of(payees, UpdateLastCheck) &&
               UpdatePayYears(std::vector<PayYear>(payYears.begin(), payYears.end()));
    }
};

Notifications bulkNotifications;
std::int32_t bulkDepth = 0;

bool IsEmployee(std::uint32_t name) {
    std::int16_t type = CustomerName;
    return name != 0 && NameRecord::Table().LoadMember(name, &NameRecord::type, type) && type == EmployeeName;
}

// Whether a line counts in the employee's yearly totals. The minor line of a pair does not, as it repeats the major
// one.
bool CountsInYear(const TransRecord& head, const LineRecord& line) {
    return ViewIsAccrual(head.view) && !head.isDraft && line.payItem != 0 && !line.minor;
}

PayYear YearOf(const TransRecord& head, const LineRecord& line) {
    return {line.employee, line.payItem, head.payrollDate.GetYear()};
}

void AddYears(Notifications& notifications, const TransTag& trans) {
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) {
        const LineRecord& line = trans.GetTarget(i)->Fields();
        if (CountsInYear(trans.GetMaster()->Fields(), line)) {
            notifications.payYears.insert(YearOf(trans.GetMaster()->Fields(), line));
        }
    }
}

bool SameInYear(const LineRecord& a, const LineRecord& b) {
    const auto same = [](const BalType& x, const BalType& y) { return x.value == y.value && x.flags == y.flags; };
    return a.employee == b.employee && a.payItem == b.payItem && a.minor == b.minor && same(a.amount, b.amount) &&
           same(a.wageBase, b.wageBase) && same(a.incomeSubjectToTax, b.incomeSubjectToTax) &&
           same(a.tipsWageBase, b.tipsWageBase);
}

// Does the work of one StoreTrans call. The numbers that it assigns are copied to the buffer only after all writes
// succeed.
class Writer {
public:
    Writer(TransTag& trans, bool stored) : m_trans(trans), m_stored(stored), m_head(trans.GetMaster()->Fields()) {}

    bool Write() {
        if (m_trans.GetNumTargets() < 0) return false;
        if (m_stored && !TransTag::ReadTrans(m_trans.GetMaster()->GetRecNum(), &m_old)) return false;
        Complete();
        return WriteHead() && WriteLines() && Notify();
    }

    std::uint32_t Number() const { return m_number; }
    const TransRecord& Head() const { return m_head; }
    const std::vector<std::uint32_t>& LineNumbers() const { return m_lineNumbers; }

private:
    // Computes the derived fields.
    void Complete() {
        const std::uint32_t now = GetVXSystemTime();
        if (m_stored) {
            const TransRecord& old = m_old.GetMaster()->Fields();
            m_head.timeStamp = old.timeStamp;
            m_head.modTime = std::max(now, old.modTime + 1);
        } else {
            if (m_head.timeStamp == 0) m_head.timeStamp = now;
            m_head.modTime = std::max(m_head.timeStamp, m_head.modTime);
        }
        m_head.payrollDate = PayrollDateOf(m_head);
        m_head.payee = m_trans.GetTarget(0)->Fields().name;
        m_employee = IsEmployee(m_head.payee) ? m_head.payee : 0;
        for (std::int32_t i = 0; i <= m_trans.GetNumTargets(); ++i) {
            LineRecord& line = m_trans.GetTarget(i)->Fields();
            line.position = i;
            const bool own = line.name != m_head.payee && IsEmployee(line.name);
            line.employee = own ? line.name : m_employee;
        }
    }

    bool WriteHead() {
        const MasterType& master = *m_trans.GetMaster();
        if (m_stored) {
            m_number = master.GetRecNum();
            return TransTable().Update(m_number, m_old.GetMaster()->Fields(), m_head);
        }
        m_number = TransTable().Insert(m_head, master.GetRecNum());
        return m_number != 0;
    }

    bool WriteLines() {
        for (std::int32_t i = 0; i <= m_trans.GetNumTargets(); ++i) {
            TargType& line = *m_trans.GetTarget(i);
            line.Fields().trans = m_number;
            // The transaction's own line never changes its number.
            const std::uint32_t wanted = i == 0 && m_stored ? m_old.GetTarget(0)->GetRecNum() : line.GetRecNum();
            const std::uint32_t number = WriteLine(line.Fields(), wanted);
            if (number == 0) return false;
            m_lineNumbers.push_back(number);
        }
        for (std::int32_t i = 0; i <= m_old.GetNumTargets(); ++i) {
            const std::uint32_t number = m_old.GetTarget(i)->GetRecNum();
            if (std::find(m_lineNumbers.begin(), m_lineNumbers.end(), number) != m_lineNumbers.end()) continue;
            if (!LineTable().Delete(number)) return false;
            m_payChanged = true;
        }
        return true;
    }

    std::uint32_t WriteLine(const LineRecord& line, std::uint32_t number) {
        const TargType* old = FindOld(number);
        if (!old) {
            m_payChanged = true;
            return LineTable().Insert(line, number);
        }
        if (!SameInYear(old->Fields(), line)) m_payChanged = true;
        if (LineTable().Equal(old->Fields(), line)) return number;
        return LineTable().Update(number, old->Fields(), line) ? number : 0;
    }

    const TargType* FindOld(std::uint32_t number) const {
        for (std::int32_t i = 0; number != 0 && i <= m_old.GetNumTargets(); ++i) {
            if (m_old.GetTarget(i)->GetRecNum() == number) return m_old.GetTarget(i);
        }
        return nullptr;
    }

    bool Notify() {
        Notifications own;
        Notifications& notifications = bulkDepth > 0 ? bulkNotifications : own;
        const TransRecord& old = m_old.GetMaster()->Fields();
        if (!m_stored || old.payee != m_head.payee || old.date != m_head.date || old.view != m_head.view ||
            old.isDraft != m_head.isDraft) {
            notifications.AddPayee(old);
            notifications.AddPayee(m_head);
        }
        if (PayYearCallback() && (m_payChanged || old.payrollDate != m_head.payrollDate || old.view != m_head.view ||
                                  old.isDraft != m_head.isDraft)) {
            AddYears(notifications, m_old);
            m_trans.GetMaster()->Fields().payrollDate = m_head.payrollDate;
            AddYears(notifications, m_trans);
        }
        return bulkDepth > 0 || own.Send();
    }

    TransTag& m_trans;
    TransTag m_old; // as stored; empty for a new one
    bool m_stored;
    TransRecord m_head;
    std::uint32_t m_employee = 0;
    std::uint32_t m_number = 0;
    std::vector<std::uint32_t> m_lineNumbers;
    bool m_payChanged = false;
};
} // namespace

std::uint32_t StoreTrans(TransTag& trans) try {
    if (!CompanyFile::Active()) return 0;
    RollbackOnExit host;
    if (!host) return 0;
    Writer writer(trans, trans.IsStored());
    if (!writer.Write() || !host.Commit()) return 0;
    trans.MarkStored(writer.Number(), writer.Head(), writer.LineNumbers());
    return writer.Number();
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return 0;
}

bool RemoveTrans(std::int32_t, std::uint32_t trans, std::int32_t, std::int32_t) try {
    const LockHold lock = TakeTransLock(trans, nullptr);
    if (!lock) return false;
    RollbackOnExit host;
    TransTag old;
    if (!host || !TransTag::ReadTrans(trans, &old)) return false;
    Notifications notifications;
    notifications.AddPayee(old.GetMaster()->Fields());
    if (PayYearCallback()) AddYears(notifications, old);
    RunSql("DELETE FROM line WHERE trans = ?", trans);
    return TransTable().Delete(trans) && notifications.Send() && host.Commit();
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return false;
}

void SetLastCheckCall(LastCheckCall call) { LastCheckCallback() = std::move(call); }

bool UpdateLastCheck(std::uint32_t employee) {
    if (!LastCheckCallback() || !IsEmployee(employee)) return true;
    // The "+" makes SQLite use the index by payee and date; the one by view and date would scan all employees'
    // paychecks.
    Statement query("SELECT rec FROM trans WHERE payee = ? AND +view = ? AND isDraft = 0 "
                    "ORDER BY date DESC, rec DESC LIMIT 1");
    const bool found = query.Bind(1, employee).Bind(2, std::int64_t{TVIEW_PAYCHECK}).Step();
    const auto last = static_cast<std::uint32_t>(found ? query.Int(0) : 0);
    query.Reset();
    DateType32 date;
    if (found && !TransTable().LoadMember(last, &TransRecord::date, date)) return false;
    return LastCheckCallback()(employee, date, last);
}

void SetPayYearCall(PayYearCall call) { PayYearCallback() = std::move(call); }

bool UpdatePayYears(std::span<const PayYear> changed) {
    return !PayYearCallback() || changed.empty() || PayYearCallback()(changed);
}

BulkStore::BulkStore() { ++bulkDepth; }

BulkStore::~BulkStore() {
    if (--bulkDepth == 0) bulkNotifications = Notifications();
}

bool BulkStore::Finish() try {
    if (bulkDepth > 1) return true; // the outermost BulkStore sends the notifications
    const Notifications notifications = std::exchange(bulkNotifications, Notifications());
    RollbackOnExit host;
    return host && notifications.Send() && host.Commit();
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return false;
}

namespace {
bool IsNewMinor(const TargType* line) { return line && line->GetRecNum() == 0 && line->GetMinorPayItem(); }
} // namespace

void MergeTrans(const TransTag& before, TransTag& mine, const TransTag& fresh) {
    const auto find = [](const TransTag& trans, std::uint32_t number) {
        std::int32_t i = trans.GetNumTargets();
        while (i >= 0 && trans.GetTarget(i)->GetRecNum() != number) --i;
        return i;
    };
    TransRecord& head = mine.GetMaster()->Fields();
    head = TransTable().Merge(
        before.GetMaster()->Fields(), head, fresh.GetMaster()->Fields(), mine.GetMaster()->Assigned());
    for (std::int32_t i = mine.GetNumTargets(); i >= 0; --i) {
        TargType& line = *mine.GetTarget(i);
        const TargType* was = before.GetTarget(find(before, line.GetRecNum()));
        if (line.GetRecNum() == 0 || !was) continue;
        const TargType* now = fresh.GetTarget(find(fresh, line.GetRecNum()));
        if (now) line.Fields() = LineTable().Merge(was->Fields(), line.Fields(), now->Fields(), line.Assigned());
        else mine.DeleteOne(i); // another user removed it; keeping it would count it as well as its replacement
    }
    // A line that another user added goes after the same line as in the file, so that a minor line follows its major
    // one.
    for (std::int32_t i = 1; i <= fresh.GetNumTargets(); ++i) {
        const TargType& line = *fresh.GetTarget(i);
        if (find(before, line.GetRecNum()) >= 0 || find(mine, line.GetRecNum()) >= 0) continue;
        const std::int32_t previous = find(mine, fresh.GetTarget(i - 1)->GetRecNum());
        std::int32_t place = previous >= 0 ? previous + 1 : mine.GetNumTargets() + 1;
        while (IsNewMinor(mine.GetTarget(place))) ++place;
        mine.InsertTarget(place) = line;
    }
    for (std::int32_t i = 0; i <= mine.GetNumTargets(); ++i) mine.GetTarget(i)->Fields().position = i;
}

const StateReset lastCheckCallReset = StateReset::ToLoadTimeValue(LastCheckCallback());
const StateReset payYearCallReset = StateReset::ToLoadTimeValue(PayYearCallback());
