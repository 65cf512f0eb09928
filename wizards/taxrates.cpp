// The two panes of tax rates. A change is written to its payroll item at once. It never changes the rates of earlier
// years, whose forms may still have to be filed.
#include "foundation/taxratechange.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/money.h"
#include "host/hostbase/working.h"
#include "host/wageassets/resources.h"
#include "resources/texts/mainworking.h"
#include "resources/texts/warnings.h"
#include "wizards/empamounts.h"
#include "wizards/paneedits.h"
#include "wizards/panetables.h"
#include "wizards/verifstate.h"
#include "wizards/vfywzbas.h"

#include <algorithm>

namespace {

using Row = CVfyRateItem;

BalType AsStored(const CCPayItem& item, BalType rate) { return item.GetIsEmployeeRec() ? -rate : rate; }

// Writes the buffer's rates through `set` if they differ from the row's. If that fails, the old rates are shown again.
template <class Set>
void StoreRates(Row* row, Row& buffer, Set set) {
    if (!row) return;
    buffer.rate = BalAbs(buffer.rate);
    for (BalType& rate : buffer.quarterlyRates) rate = BalAbs(rate);
    if (buffer.rate == row->rate && std::ranges::equal(buffer.quarterlyRates, row->quarterlyRates)) return;
    const PaneEdit result = ChangePayItem(buffer.item, [&] {
        set(buffer.item);
        buffer.item.FixDiskRecord(0);
        return true;
    });
    if (result == PaneEdit::Saved) *row = buffer;
    else buffer = *row;
}

// A rate that is entered here replaces the current one, which may have started during this year.
void SetRate(CCPayItem& item, BalType rate) {
    ChangeTaxRate(item, rate, std::max(BeginningOfYear(CVfyWizBase::GetToday()), StartOfCurrentRate(item)));
}

Column QuarterColumn(std::size_t quarter) {
    Column column(&Row::rate, Column::Rate);
    column.field = [quarter](void* row) {
        return std::make_shared<BoundValue<BalType>>(&static_cast<Row*>(row)->quarterlyRates[quarter], 0);
    };
    return column;
}

} // namespace

void CVfyWizBase::InitTaxRates() {
    m_rates.clear();
    m_quarterlyRates.clear();
    const CTaxTable* table = VerifState::TaxTable();
    const std::vector<CCPayItem> items = AllPayItems();
    const WorkingDialog working(text::WorkingOneByOne, static_cast<std::int32_t>(items.size()));
    for (const CCPayItem& item : items) {
        Percent(1);
        if (item.GetPayItemType() != StateUnemploymentItem && !(table && table->ShowsRate(item.GetTaxLaw()))) continue;
        Row row;
        row.item = item;
        if (item.IsQuarterlySelfAdjustingTax()) {
            item.GetQuarterlyTaxRates(GetToday(), row.quarterlyRates);
            for (BalType& rate : row.quarterlyRates) rate = BalAbs(rate);
            m_quarterlyRates.push_back(row);
        } else if (ShowInRatesSlide(item, row.readOnly)) {
            row.rate = BalAbs(item.GetDefaultAmount(GetSystemDate()));
            m_rates.push_back(row);
        }
    }
}

bool CVfyWizBase::ValidTaxRate(std::int32_t row, BalType rate) const {
    if (row < 0 || row >= std::ssize(m_rates)) return true;
    const CCPayItem& item = m_rates[static_cast<std::size_t>(row)].item;
    const CTaxTable* table = VerifState::TaxTable();
    BalType limit;
    if (!table || !table->GetLimit(item.GetTaxLaw(), limit) || !limit.HasValue()) return true;
    if (Bal2Double(BalAbs(rate)) <= Bal2Double(limit)) return true;
    const TextId warning = item.GetIsEmployeeRec() ? text::EmployeeRateAboveLimit : text::CompanyRateAboveLimit;
    const Util::TString percent = Money2Str(Double2Bal(Bal2Double(limit) * 100, BalQuantity));
    WarnMsgO({HERE}, textlist::Warnings, Util::FormatText(ResourceText(warning).c_str(), item.GetName(), percent));
    return false;
}

std::int64_t CVfyWizBase::TaxRateTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    if (IsBufferMessage(message)) return HandleBuffer<Row>(message, row);
    auto& wizard = WizardOf<CVfyWizBase>(table);
    Row& buffer = *static_cast<Row*>(row);
    switch (message) {
    case TableMessage::Columns:
        return SetColumns(table, {Column(&Row::item, Column::ReadOnly), Column(&Row::rate, Column::Rate)});
    case TableMessage::IsReadOnly: return RowAt(wizard.m_rates, value) && RowAt(wizard.m_rates, value)->readOnly;
    case TableMessage::CheckEdit: {
        const auto& edit = *reinterpret_cast<const CellEdit*>(value);
        return !wizard.ValidTaxRate(TableCurrentRow(table), *static_cast<const BalType*>(edit.value));
    }
    case TableMessage::StoreRow:
        StoreRates(
            RowAt(wizard.m_rates, value), buffer, [&](CCPayItem& item) { SetRate(item, AsStored(item, buffer.rate)); });
        return 0;
    default: return HandleRows(wizard.m_rates, message, value, buffer);
    }
}

std::int64_t CVfyWizBase::QuarterlyRateTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    if (IsBufferMessage(message)) return HandleBuffer<Row>(message, row);
    std::vector<Row>& rows = WizardOf<CVfyWizBase>(table).m_quarterlyRates;
    Row& buffer = *static_cast<Row*>(row);
    if (message == TableMessage::Columns) {
        return SetColumns(table, {Column(&Row::item, Column::ReadOnly), QuarterColumn(0), QuarterColumn(1),
                                  QuarterColumn(2), QuarterColumn(3)});
    }
    if (message != TableMessage::StoreRow) return HandleRows(rows, message, value, buffer);
    StoreRates(RowAt(rows, value), buffer, [&](CCPayItem& item) {
        BalType rates[quartersAYear];
        std::ranges::transform(buffer.quarterlyRates, rates, [&](BalType rate) { return AsStored(item, rate); });
        SetQuarterlyTaxRates(item, rates, GetToday());
    });
    return 0;
}
