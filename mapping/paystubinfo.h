#pragma once
// The whole pay stub of one paycheck as a tree of tagged elements, the form in which the payroll service takes it. A
// value has no end tag, an aggregate has one; what is empty is left out.
#include "host/corekit/tstring.h"
#include "host/wagecalc/paystub.h"

#include <cstdint>
#include <string>
#include <string_view>

class PaystubInfoBuilder {
public:
    // The caller keeps the paystub alive; null gives the empty text.
    explicit PaystubInfoBuilder(const EmployeeManagement::IExportablePaystub* paystub) : m_paystub(paystub) {}

    // With `lineEnds` each tag and value ends its line, from then on in every text of the process.
    Util::TString Build(bool lineEnds);

private:
    enum class LineForm { Earnings, Plain, Tax };

    void AddPaycheck();
    void AddEmployee();
    void AddEmployer();
    void AddPayPeriod();
    void AddTotals();
    void AddLineItems();
    void AddLineItem(const PaystubLineItem& item, LineForm form);
    void AddDirectDeposit(const PaystubDirectDepositLineItem& item);
    void AddPaidTimeOff(const PaystubPaidTimeOffLineItem& item);
    // Writes a list whose items are each written by `add`; an empty list writes nothing.
    template <class Item, class Add>
    void AddList(void (EmployeeManagement::IExportablePaystub::*get)(std::vector<Item>&) const, const char* list,
                 Add add);

    // These all append to the text.
    void FormatIntElement(const char* tag, std::int32_t value);
    void FormatValueElement(const char* tag, std::string_view value);
    void FormatBoolElement(const char* tag, bool value);
    void FormatAmountElement(const char* tag, const BalType& amount, std::uint32_t format);
    void FormatDateElement(const char* tag, DateType32 date);
    void FormatAddress(const PaystubAddress& address);
    template <class Content>
    void FormatAggregate(const char* tag, Content content);

    const EmployeeManagement::IExportablePaystub* m_paystub;
    std::string m_text;
};
