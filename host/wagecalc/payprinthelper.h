#pragma once
// The print object of one stored paycheck: its paystub as formatted texts, as XML sections and as table lines.
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"
#include "host/wagecalc/paystub.h"

#include <cstdint>
#include <memory>
#include <vector>

struct TEditTag;

#pragma GCC visibility push(default)

enum PayStubTable : std::int16_t { EarningsTable = 5, TaxesTable = 6, OtherItemsTable = 7, OverflowTable = 8 };

// One line of a printed paystub.
struct PayStubTargetType {
    enum class Kind : std::uint8_t {
        Hours,    // hours and three amounts
        Quantity, // a quantity, which may be empty, and three amounts
        Texts,    // two texts
        NameOnly,
    };

    Util::TString GetDisplayableHours() const { return hours; }

    PayStubTable table = OtherItemsTable;
    Kind kind = Kind::NameOnly;
    Util::TString name;
    Util::TString hours, quantity;
    BalType rate, amount, yearToDate;
    Util::TString firstText, secondText;
};

class CPayPrintHelper {
public:
    static constexpr std::int16_t paystubFormat = 1;

    CPayPrintHelper(TEditTag* edit, std::int16_t format, bool);
    ~CPayPrintHelper();

    void SetPaystubMessage(Util::TextView message) { m_message = message; } // the company's
    // Reads the paycheck as it is stored. Returns false if that fails or the transaction is not a paycheck; the
    // getters must then not be called.
    bool PrepareTransForPrint();

    // --- the paycheck
    Util::TString GetXMLTransNum() const { return GetXMLCheckNbr(); }
    Util::TString GetXMLRecNum() const; // eight hexadecimal digits
    Util::TString GetXMLListID() const; // the record number in hexadecimal and the creation time: "1A-1000"
    Util::TString GetXMLTimeStamp() const;
    Util::TString GetXMLModTimeStamp() const;
    Util::TString GetXMLCheckNbr() const;
    Util::TString GetXMLPayPeriodBegin() const;
    Util::TString GetXMLPayPeriodEnd() const;
    Util::TString GetXMLCheckDate() const;

    // --- the employee
    std::uint32_t GetXMLEmployeeExportableID() const;
    Util::TString GetXMLEmployeeListID() const { return m_employee.uniqueId; }
    Util::TString GetXMLEmployeeFirstName() const { return m_employee.firstName; }
    Util::TString GetXMLEmployeeLastName() const { return m_employee.lastName; }
    Util::TString GetXMLEmployeeAddress(std::int16_t line) const; // 1 to 4
    bool PrintEmployeeSSN() const { return !m_employee.ssn.IsEmpty(); }
    Util::TString GetEmployeeSSN(bool masked) const;
    Util::TString GetXMLEmpFedTaxFilingStatus() const { return m_employee.federalFilingStatus; }
    std::int32_t GetXMLEmpFedTaxFilingStatusCode() const { return m_employee.federalFilingStatusCode; }
    Util::TString GetXMLEmpStateTaxFilingStatus() const { return m_employee.stateFilingStatus; }
    std::int32_t GetXMLEmpStateTaxFilingStatusCode() const { return m_employee.stateFilingStatusCode; }
    Util::TString GetXMLEmpFedFilingAllowance() const;
    Util::TString GetXMLEmpStateFilingAllowance() const;
    Util::TString GetXMLEmpFedExtras() const;
    Util::TString GetXMLEmpStateExtras() const;
    Util::TString GetXMLEmpFilingState() const { return m_employee.taxFilingState; }

    // --- the employer
    Util::TString GetXMLEmpErName() const { return m_employer.name; }
    Util::TString GetXMLEmpErAddress(std::int16_t line) const; // 0 to 4
    Util::TString GetCompanyNameAddrFedIdNum() const { return m_employer.nameAddressFederalId; }

    // --- totals
    Util::TString GetXMLGrossPay() const;
    Util::TString GetXMLYTDGrossPay() const;
    Util::TString GetXMLNetPay() const;
    Util::TString GetXMLYTDNetPay() const;
    Util::TString GetXMLAdjNet() const;
    Util::TString GetXMLYTDAdjNet() const;
    Util::TString GetXMLTaxes() const;
    Util::TString GetXMLYTDTaxes() const;
    Util::TString GetXMLPreTaxDeductions() const;
    Util::TString GetXMLYTDPreTaxDeductions() const;

    // --- sections: encoded XML with one element for each line; "" if there are no lines
    Util::TString GetXMLEarnings() const { return Section(PaystubSection::Earnings); }
    Util::TString GetXMLPreTaxDedItems() const { return Section(PaystubSection::PreTax); }
    Util::TString GetXMLAdjNetPayItems() const { return Section(PaystubSection::AdjustNet); }
    Util::TString GetXMLTaxItems() const { return Section(PaystubSection::Tax); }
    Util::TString GetXMLDDItem() const;
    Util::TString GetXMLNonTaxCoCoItems() const { return Section(PaystubSection::NonTaxCompany); }
    Util::TString GetXMLTaxCoCoItems() const { return Section(PaystubSection::TaxCompany); }
    Util::TString GetXMLUserMessage() const;
    Util::TString GetXMLCompanyMessage() const;
    Util::TString GetXMLTimeOffItems() const;

    std::vector<PayStubTargetType> GetPayStubTargets() const;

private:
    Util::TString Section(PaystubSection section) const;

    std::uint32_t m_record;
    Util::TString m_message;
    std::unique_ptr<CPaycheck> m_paycheck;
    std::unique_ptr<EmployeeManagement::ExportablePaystubImpl> m_paystub; // refers to m_paycheck
    PaystubEmployeeInfo m_employee;
    PaystubEmployerInfo m_employer;
    PaystubPayPeriod m_period;
};

#pragma GCC visibility pop
