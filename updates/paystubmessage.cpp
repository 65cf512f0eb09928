#include "updates/paystubmessage.h"

#include "host/corekit/factories.h"
#include "host/hostbase/clocktime.h"
#include "host/small/outputkit.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/payprinthelper.h"
#include "updates/workflowxml.h"

#include <algorithm>

namespace {

using namespace workflow;

const char* StatusWord(PAYCHECK_EVENT_TYPE event) {
    switch (event) {
    case PaycheckCreated: return "created";
    case PaycheckChanged: return "updated";
    case PaycheckVoided: return "voided";
    default: return "";
    }
}

void WriteEvent(XmlWriter& xml, const CPayPrintHelper& paystub, PAYCHECK_EVENT_TYPE event) {
    xml.Element("TransactionID", paystub.GetXMLTransNum());
    xml.Element("PaycheckID", paystub.GetXMLRecNum());
    xml.Element("ListID", paystub.GetXMLListID());
    xml.Element("Status", StatusWord(event));
    xml.Element("CreateTimeStamp", paystub.GetXMLTimeStamp());
    xml.Element("ModTimeStamp", paystub.GetXMLModTimeStamp());
    xml.Number("EventTimeStamp", GetVXSystemTime());
}

void WriteEmployee(XmlWriter& xml, const CPayPrintHelper& paystub) {
    xml.Open("EmployeeInfo");
    xml.Element("EmployeeID", RecordId(paystub.GetXMLEmployeeExportableID()));
    xml.Element("ListID", paystub.GetXMLEmployeeListID());
    xml.Element("FirstName", paystub.GetXMLEmployeeFirstName());
    xml.Element("LastName", paystub.GetXMLEmployeeLastName());
    xml.Address(employeeAddressLines, [&](std::int16_t line) { return paystub.GetXMLEmployeeAddress(line); });
    if (paystub.PrintEmployeeSSN()) xml.Element("SSN", paystub.GetEmployeeSSN(true)); // masked: the message is stored
    xml.Element("FederalTaxFilingStatus", paystub.GetXMLEmpFedTaxFilingStatus());
    xml.Number("FederalTaxFilingStatusCode", paystub.GetXMLEmpFedTaxFilingStatusCode());
    xml.Element("StateTaxFilingStatus", paystub.GetXMLEmpStateTaxFilingStatus());
    xml.Number("StateTaxFilingStatusCode", paystub.GetXMLEmpStateTaxFilingStatusCode());
    xml.Element("FederalAllowances", paystub.GetXMLEmpFedFilingAllowance());
    xml.Element("StateAllowances", paystub.GetXMLEmpStateFilingAllowance());
    xml.Element("FederalExtras", paystub.GetXMLEmpFedExtras());
    xml.Element("StateExtras", paystub.GetXMLEmpStateExtras());
    xml.Element("TaxFilingState", paystub.GetXMLEmpFilingState());
    xml.Close();
}

void WriteEmployer(XmlWriter& xml, const CPayPrintHelper& paystub) {
    xml.Open("EmployerInfo");
    xml.Element("Name", paystub.GetXMLEmpErName());
    xml.Address(companyAddressLines,
                [&](std::int16_t line) { return paystub.GetXMLEmpErAddress(static_cast<std::int16_t>(line - 1)); });
    xml.Element("NameAddrFedId", paystub.GetCompanyNameAddrFedIdNum());
    xml.Close();
}

void WriteCheck(XmlWriter& xml, const CPayPrintHelper& paystub) {
    xml.Element("CheckNumber", paystub.GetXMLCheckNbr());
    xml.Open("PayPeriod");
    xml.Element("StartDate", paystub.GetXMLPayPeriodBegin());
    xml.Element("EndDate", paystub.GetXMLPayPeriodEnd());
    xml.Element("PayDate", paystub.GetXMLCheckDate());
    xml.Close();
    xml.Element("GrossPay", paystub.GetXMLGrossPay());
    xml.Element("YTDGrossPay", paystub.GetXMLYTDGrossPay());
    xml.Element("NetPay", paystub.GetXMLNetPay());
    xml.Element("YTDNetPay", paystub.GetXMLYTDNetPay());
    xml.Element("AdjNet", paystub.GetXMLAdjNet());
    xml.Element("YTDAdjNet", paystub.GetXMLYTDAdjNet());
    xml.Element("Taxes", paystub.GetXMLTaxes());
    xml.Element("YTDTaxes", paystub.GetXMLYTDTaxes());
    xml.Element("PreTaxDeductions", paystub.GetXMLPreTaxDeductions());
    xml.Element("YTDPreTaxDeductions", paystub.GetXMLYTDPreTaxDeductions());
}

void WriteSections(XmlWriter& xml, const CPayPrintHelper& paystub) {
    xml.Fragment(paystub.GetXMLEarnings());
    xml.Fragment(paystub.GetXMLPreTaxDedItems());
    xml.Fragment(paystub.GetXMLAdjNetPayItems());
    xml.Fragment(paystub.GetXMLTaxItems());
    xml.Fragment(paystub.GetXMLDDItem());
    xml.Fragment(paystub.GetXMLNonTaxCoCoItems());
    xml.Fragment(paystub.GetXMLTaxCoCoItems());
    xml.Fragment(paystub.GetXMLUserMessage());
    xml.Fragment(paystub.GetXMLCompanyMessage());
    xml.Fragment(paystub.GetXMLTimeOffItems());
}

// The fields of a printed table row.
enum PrintField : std::int16_t {
    FirstTextField = 12,
    SecondTextField = 13,
    QuantityField = 14,
    RateField = 15,
    NameField = 16,
    AmountField = 17,
    YearToDateField = 18,
};

PrintRecord RecordOf(const PayStubTargetType& line) {
    using Kind = PayStubTargetType::Kind;
    PrintRecord record;
    record[NameField] = line.name;
    if (line.kind == Kind::Texts) {
        record[FirstTextField] = line.firstText;
        record[SecondTextField] = line.secondText;
    } else if (line.kind != Kind::NameOnly) {
        record[QuantityField] = line.kind == Kind::Hours ? line.GetDisplayableHours() : line.quantity;
        record[RateField] = KolvaBalToPrintBal(line.rate);
        record[AmountField] = KolvaBalToPrintBal(line.amount);
        record[YearToDateField] = KolvaBalToPrintBal(line.yearToDate);
    }
    return record;
}

} // namespace

void PrintXMLPayStub::Prepare(TEditTag* transaction) {
    m_printHelper.reset();
    auto helper = std::make_unique<CPayPrintHelper>(transaction, CPayPrintHelper::paystubFormat, false);
    helper->SetPaystubMessage(GetPaystubMessageString());
    if (!helper->PrepareTransForPrint()) return;
    m_printHelper = std::move(helper);
    auto table = m_tables.begin();
    for (const PayStubTable type : {EarningsTable, TaxesTable, OtherItemsTable, OverflowTable}) (table++)->Init(type);
    m_rowLimit = {};
}

Util::TString PrintXMLPayStub::GetPaystubXML(PAYCHECK_EVENT_TYPE eventType, TEditTag* transaction) {
    if (transaction) Prepare(transaction);
    if (!m_printHelper) return {};
    XmlWriter xml("Paystub", LineFeeds::Everywhere);
    WriteEvent(xml, *m_printHelper, eventType);
    WriteEmployee(xml, *m_printHelper);
    WriteEmployer(xml, *m_printHelper);
    WriteCheck(xml, *m_printHelper);
    WriteSections(xml, *m_printHelper);
    return xml.Finish();
}

CTablePrintInfo* PrintXMLPayStub::TableWithRoom(std::int16_t tableType) {
    const auto own = std::ranges::find(m_tables, tableType, &CTablePrintInfo::GetTableType);
    if (own != m_tables.end() && !own->IsFull()) return &*own;
    return m_tables.back().IsFull() ? nullptr : &m_tables.back();
}

bool PrintXMLPayStub::BuildTableDataToPrint(std::int16_t form, PrintState& state) {
    if (!m_printHelper) return true;
    Util::DeferredProxy<Outkit_FunctionsInterface> outkit(
        "Outkit_FunctionsInterface", Util::outkitFactory, Util::outkitLibrary, new Util::ArgumentPacket0P<void>);
    bool result = true;
    std::int32_t limitedRows = 0;
    for (const PayStubTargetType& line : m_printHelper->GetPayStubTargets()) {
        if (line.table == m_rowLimit.table && ++limitedRows > m_rowLimit.rows) continue;
        CTablePrintInfo* const table = TableWithRoom(line.table);
        if (!table) continue;
        table->CountRow();
        AddDataToPrint(state, RecordOf(line));
        state.table = table->GetTableType();
        result = outkit->PrintTableRow(GetVXWinInstance(), form, state);
    }
    return result;
}
