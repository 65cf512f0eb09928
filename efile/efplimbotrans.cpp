#include "efile/efplimbotrans.h"

#include "efile/efppending.h"
#include "foundation/modalform.h"
#include "host/corekit/check.h"
#include "host/dialogkit/table.h"
#include "host/hostbase/money.h"
#include "resources/forms.h"

#include <cstring>
#include <string>
#include <vector>

namespace EFP {
namespace {

// A read-only table of texts.
class LimboListCtrl : public CTabList {
public:
    bool IsEmpty() const { return m_cells.empty(); }

    // Attaches the table to the form and returns the number of rows.
    std::int32_t Initialize(FormWinTag* form) {
        SetFormObj(FormWinGetObjHandle(form, m_object), GetVXPInstance(), m_layout);
        SetRowCount(static_cast<std::int32_t>(m_cells.size()));
        return RowCount();
    }

    char* GetCellText(std::int32_t row, std::int32_t column) override {
        const std::string text = Cell(row, column);
        return std::strcpy(new char[text.size() + 1], text.c_str());
    }

    void DrawColField(ListObjDrawTag* draw, std::int32_t column, Rect where) override {
        if (Log::Check(draw != nullptr, "pDrawInfo != NULL"))
            DrawStr(Cell(draw->row, column), where, GetColJust(column));
    }

protected:
    LimboListCtrl(std::int16_t object, std::int16_t layout) : m_object(object), m_layout(layout) {}
    void AddRow(std::vector<std::string> cells) { m_cells.push_back(std::move(cells)); }

private:
    std::string Cell(std::int32_t row, std::int32_t column) const {
        if (row < 0 || row >= std::ssize(m_cells)) return "";
        const std::vector<std::string>& cells = m_cells[static_cast<std::size_t>(row)];
        return column >= 0 && column < std::ssize(cells) ? cells[static_cast<std::size_t>(column)] : "default case";
    }

    std::int16_t m_object;
    std::int16_t m_layout; // the resource with the table's columns
    std::vector<std::vector<std::string>> m_cells;
};

class LimboPaymentsListCtrl : public LimboListCtrl {
public:
    LimboPaymentsListCtrl() : LimboListCtrl(form::Unanswered::Payments, layout) {}

    void Add(const EFPPendingPayment& payment) {
        AddRow({DateToString(payment.GetDate(), FourDigitYear).str(), payment.GetName().str(),
                Money2Str(BalAbs(payment.GetAmount())).str()});
    }

private:
    static constexpr std::int16_t layout = 30833;
};

class LimboFilingsListCtrl : public LimboListCtrl {
public:
    LimboFilingsListCtrl() : LimboListCtrl(form::Unanswered::Filings, layout) {}

    void Add(const EFPPendingFiling& filing) { AddRow({filing.GetPeriodText().str(), filing.GetName().str()}); }

private:
    static constexpr std::int16_t layout = 30834;
};

} // namespace

std::int32_t LimboTransactionUI::DisplayUI() {
    LimboPaymentsListCtrl payments;
    LimboFilingsListCtrl filings;
    for (const auto& entry : m_entries) {
        if (entry->IsMatched()) continue;
        if (const auto* filing = dynamic_cast<const EFPPendingFiling*>(entry.get())) filings.Add(*filing);
        auto* const payment = dynamic_cast<EFPPendingPayment*>(entry.get());
        if (payment && payment->CreateLiabilityCheck()) payments.Add(*payment);
    }
    if (payments.IsEmpty() && filings.IsEmpty()) return 0;

    std::int32_t shown = 0; // stays 0 if the form cannot be created, so that nothing is deleted unseen
    const auto procedure = [&](FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t object,
                               std::int64_t a, std::int64_t b) -> std::int64_t {
        if (event == FormEvent::Build) {
            shown = payments.Initialize(window) + filings.Initialize(window);
            return 0;
        }
        if (object == form::Unanswered::Payments) return payments.FormMsgHandler(event, a, b);
        return object == form::Unanswered::Filings ? filings.FormMsgHandler(event, a, b) : 0;
    };
    ShowModalForm(form::Unanswered::Id, procedure, {});
    return shown;
}

} // namespace EFP
