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

constexpr std::int16_t paymentsTable = 30833;
constexpr std::int16_t filingsTable = 30834;

class LimboListCtrl : public CTabList {
public:
    void AddRow(std::vector<std::string> cells) { m_cells.push_back(std::move(cells)); }
    bool IsEmpty() const { return m_cells.empty(); }

    // Attaches the table to the form and returns the number of rows.
    std::int32_t Initialize(FormWinTag* form, std::int16_t object, std::int16_t table) {
        SetFormObj(FormWinGetObjHandle(form, object), GetVXPInstance(), table);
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

private:
    std::string Cell(std::int32_t row, std::int32_t column) const {
        if (row < 0 || row >= std::ssize(m_cells)) return "";
        const std::vector<std::string>& cells = m_cells[static_cast<std::size_t>(row)];
        return column >= 0 && column < std::ssize(cells) ? cells[static_cast<std::size_t>(column)] : "default case";
    }

    std::vector<std::vector<std::string>> m_cells;
};

} // namespace

std::int32_t LimboTransactionUI::DisplayUI() {
    LimboListCtrl payments, filings;
    for (const auto& entry : m_entries) {
        if (entry->IsMatched()) continue;
        if (const auto* filing = dynamic_cast<const EFPPendingFiling*>(entry.get())) {
            filings.AddRow({filing->GetPeriodText().str(), filing->GetName().str()});
        } else if (auto* payment = dynamic_cast<EFPPendingPayment*>(entry.get());
                   payment && payment->CreateLiabilityCheck()) {
            payments.AddRow({DateToString(payment->GetDate(), FourDigitYear).str(), payment->GetName().str(),
                             Money2Str(BalAbs(payment->GetAmount())).str()});
        }
    }
    if (payments.IsEmpty() && filings.IsEmpty()) return 0;

    std::int32_t shown = 0; // stays 0 if the form cannot be created, so that nothing is deleted unseen
    const auto procedure = [&](FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t object,
                               std::int64_t a, std::int64_t b) -> std::int64_t {
        if (event == FormEvent::Build) {
            shown = payments.Initialize(window, form::Unanswered::Payments, paymentsTable) +
                    filings.Initialize(window, form::Unanswered::Filings, filingsTable);
            return 0;
        }
        if (object == form::Unanswered::Payments) return payments.FormMsgHandler(event, a, b);
        return object == form::Unanswered::Filings ? filings.FormMsgHandler(event, a, b) : 0;
    };
    ShowModalForm(form::Unanswered::Id, procedure, {});
    return shown;
}

} // namespace EFP
