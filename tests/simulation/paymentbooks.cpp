/*
 * Turns vendor payments, tax payments and forms into text lines, once from the company file and
 * once from the service's records, so that the two can be compared as strings. VendorRows and the
 * two TaxRows functions collect the data, and shared formatters write it for both sides; a change
 * of wording on one side alone would make every such line differ. FalseVendorClaims and
 * TaxViolations look only for contradictions, so they tolerate work that is still under way.
 */
#include "tests/simulation/paymentbooks.h"

#include "host/filingbridge/eferecords.h"
#include "host/journalengine/records.h"
#include "tests/simulation/reader.h"

#include <algorithm>
#include <map>

namespace {

using std::to_string;
using State = host::VendorHoldings::State;
using namespace LiabilityPayment;

// FalseVendorClaims does a binary search in a list sorted here, so the order matters for more than
// comparing.
Entries Sorted(Entries entries) {
    std::ranges::sort(entries);
    return entries;
}

// --- vendors

struct VendorRow {
    std::string guid;
    std::int64_t status, cents;
    State state;
};

std::vector<VendorRow> VendorRows(const std::string& companyFile) {
    std::vector<VendorRow> rows;
    // The amount comes from the check's first line, where it is negative, and is negated to match
    // the service's positive cents.
    Reader(companyFile)
        .Each("SELECT t.directDepositGuid, t.directDepositStatus, -l.amount, t.isVoid, l.memo LIKE '%not recovered' "
              "FROM trans t JOIN line l ON l.trans = t.rec AND l.position = 0 WHERE t.vendorDirectDeposit",
              [&](const Reader::Row& row) {
                  // Only the end of the memo tells the two kinds of void apart. The memo is
                  // ignored for a payment that is not void.
                  const State ofVoid = row.Int(4) ? State::NotRecovered : State::Cancelled;
                  rows.push_back({row.Text(0), row.Int(1), row.Int(2), row.Int(3) ? ofVoid : State::Paid});
              });
    return rows;
}

// A void has lost its amount in the company file.
std::string VendorPayment(const std::string& guid, State state, std::int64_t cents) {
    if (state == State::Paid) return "payment " + guid + " of " + to_string(cents);
    return "void " + guid + (state == State::NotRecovered ? ", not recovered" : "");
}

std::string Fee(const std::string& reference, std::int64_t cents) {
    return "fee " + reference + " of " + to_string(cents);
}

// --- taxes

struct TaxRow {
    std::string name;    // its kind and filing ID
    std::string subject; // its rules and period; only of the company file
    std::string status;
    std::int64_t cents = 0;
    bool isVoid = false;
    std::int64_t trailRows = 0;
    std::int64_t trackingNotes = 0;

    // The company file stores the status as text, so it is compared with the text of the enum
    // value.
    bool Has(EFPStatus other) const { return status == EFPStatusText(other).str(); }
    std::string Text() const {
        return name + ", " + status + (isVoid ? ", void, " : ", ") + to_string(cents) + " cents, " +
               to_string(trailRows) + " trail rows, " + to_string(trackingNotes) + " tracking notes";
    }
};

std::vector<TaxRow> TaxRows(const std::string& companyFile) {
    // The subquery refers to t.rec, so each query that uses it must name its main table t.
    const auto trailRows = [](EFPHistoryType type) {
        return "(SELECT count(*) FROM pay_history h WHERE h.record = t.rec AND h.type = " + to_string(type) + ")";
    };
    // The last column counts the '#' characters in the memo by removing them: "a #1 b #2" has 9
    // characters, 7 without them, which gives 2 tracking notes. Checks without a filing ID are
    // left out.
    const std::string checks =
        "SELECT 'check ' || t.efpServerId, 'rules ' || t.ePayRules || ', ' || t.thruDate, "
        "t.ePayStatus, -l.amount, t.isVoid, " +
        trailRows(EFPHistoryPayment) +
        ", length(l.memo) - length(replace(l.memo, '#', '')) "
        "FROM trans t JOIN line l ON l.trans = t.rec AND l.position = 0 WHERE t.efpServerId";
    // UNION ALL matches columns by position, so the zeros stand in for the amount, the void flag
    // and the tracking notes that a form does not have.
    const std::string forms =
        "SELECT 'form ' || server_id, 'template ' || template || ', ' || period_end, status, 0, 0, " +
        trailRows(EFPHistoryFiling) + ", 0 FROM tax_form t";
    std::vector<TaxRow> rows;
    Reader(companyFile).Each(checks + " UNION ALL " + forms, [&](const Reader::Row& row) {
        rows.push_back({row.Text(0), row.Text(1), row.Text(2), row.Int(3), row.Int(4) != 0, row.Int(5), row.Int(6)});
    });
    return rows;
}

// The rows that the company file should have. The engine responds when it takes a submission and when the agency has
// decided.
std::vector<TaxRow> TaxRows(const std::vector<host::EFileSubmission>& submissions) {
    std::vector<TaxRow> rows;
    for (const host::EFileSubmission& one : submissions) {
        TaxRow row{.name = "form " + to_string(one.clientId), .subject = "", .status = one.status};
        // A submission that still waits for the agency has one response in its trail, a decided
        // one has two.
        row.trailRows = row.Has(EFPSubmitted) ? 1 : 2;
        // The form is stored before the row is changed into a check, so it keeps zero cents, no
        // void and no notes. A rejected payment with filing, client ID 7, gives "form 7" and a
        // void "check 7" with 0 cents and one note, both with two trail rows.
        if (one.type == EfeFiling || one.type == EfePaymentAndFiling) rows.push_back(row);
        row.name = "check " + to_string(one.clientId);
        row.isVoid = row.Has(EFPRejected);
        row.cents = row.isVoid ? 0 : one.cents;
        row.trackingNotes = 1;
        if (one.type == EfePayment || one.type == EfePaymentAndFiling) rows.push_back(row);
    }
    return rows;
}

Entries TextsOf(const std::vector<TaxRow>& rows) {
    Entries entries;
    for (const TaxRow& row : rows) entries.push_back(row.Text());
    return Sorted(entries);
}

} // namespace

Entries VendorEntriesOfFile(const std::string& companyFile) {
    Entries entries;
    for (const VendorRow& row : VendorRows(companyFile)) {
        const char* const waits = row.status == VendorDepositSent ? "" : ", still waits";
        // For a fee check the GUID column holds the fee's reference. The suffix for waiting
        // applies to payments only and keeps an unsent one from matching any line of the service.
        entries.push_back(row.status == VendorDepositFeeCheck ? Fee(row.guid, row.cents)
                                                              : VendorPayment(row.guid, row.state, row.cents) + waits);
    }
    return Sorted(entries);
}

Entries VendorEntriesOfService(const host::VendorHoldings& holdings) {
    Entries entries;
    for (const auto& one : holdings.payments) entries.push_back(VendorPayment(one.guid, one.state, one.cents));
    for (const auto& one : holdings.fees) entries.push_back(Fee(one.reference, one.cents));
    return Sorted(entries);
}

std::set<std::string> VendorPaymentsToSend(const std::string& companyFile) {
    std::set<std::string> guids;
    for (const VendorRow& row : VendorRows(companyFile)) {
        // The state is not checked, so a voided payment with this status is included too.
        if (row.status == VendorDepositToSend) guids.insert(row.guid);
    }
    return guids;
}

Entries FalseVendorClaims(const std::string& companyFile, const host::VendorHoldings& holdings,
                          const std::set<std::string>& confirmed) {
    const Entries held = VendorEntriesOfService(holdings);
    Entries found;
    for (const VendorRow& row : VendorRows(companyFile)) {
        // A sent status claims that the service agrees, whether the row is a payment or a void. A
        // confirmed payment counts even if its status was never updated, but no longer once it is
        // void.
        const bool claimed =
            row.status == VendorDepositSent || (row.state == State::Paid && confirmed.contains(row.guid));
        const std::string entry = VendorPayment(row.guid, row.state, row.cents);
        if (claimed && !std::ranges::binary_search(held, entry)) found.push_back(entry);
    }
    return found;
}

Entries TaxEntriesOfFile(const std::string& companyFile) { return TextsOf(TaxRows(companyFile)); }

Entries TaxEntriesOfService(const std::vector<host::EFileSubmission>& submissions) {
    return TextsOf(TaxRows(submissions));
}

Entries TaxViolations(const std::string& companyFile, const std::vector<host::EFileSubmission>& submissions) {
    std::map<std::string, TaxRow> held;
    for (const TaxRow& row : TaxRows(submissions)) held.emplace(row.name, row);
    std::set<std::string> subjects;
    Entries found;
    for (const TaxRow& row : TaxRows(companyFile)) {
        // Extracting the match leaves in held only what the company file lacks, which the last
        // loop reports.
        const auto twin = held.extract(row.name);
        // A row that is merely sent may be unknown to the engine, as the request may not have
        // arrived. Any other status claims a response.
        if (!twin && !row.Has(EFPSent)) found.push_back("the engine lacks " + row.Text());
        // A rejected submission does not use up its period, so a second attempt for it is allowed.
        if (!twin || twin.mapped().Has(EFPRejected)) continue;
        if (row.isVoid) found.push_back("paid, but void: " + row.Text());
        // Two accepted or undecided checks with the same rules and period share a subject, and the
        // second is reported. Forms begin with "template" instead of "rules", so paying and filing
        // for one period do not collide.
        if (!subjects.insert(row.subject).second) found.push_back("twice for " + row.subject + ": " + row.Text());
    }
    for (const auto& [name, row] : held) found.push_back("the company file lacks " + row.Text());
    return found;
}
