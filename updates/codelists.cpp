#include "updates/codelists.h"

#include "host/dialogkit/picklists.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "host/wagecalc/paystub.h"
#include "host/wagecalc/w2tracktypes.h"
#include "updates/workflowxml.h"

namespace {

using namespace workflow;

constexpr IdNameRow endOfRows{0, nullptr};
constexpr IdNameRow dummyRow{32767, "DUMMY"};

constexpr IdNameRow filingStatuses[] = {
    {0, "SINGLE"}, {1, "MARRIED"}, {2, "JOINTLY"},  {3, "HEADOFHOUSE"}, {4, "WIDOWED"}, {5, "A"}, {6, "B"},  {7, "C"},
    {8, "D"},      {9, "E"},       {10, "DEFAULT"}, {11, "X"},          {12, "COUNT"},  dummyRow, endOfRows,
};

constexpr IdNameRow itemTypes[] = {
    {0, "SALARY"},      {1, "HOURLY"},    {2, "COMMISSION"}, {3, "ADDITION"},      {4, "DEDUCTION"},
    {5, "COMPANY"},     {6, "FEDTAX"},    {7, "STATETAX"},   {8, "SDI"},           {9, "SUI"},
    {10, "LOCALTAX"},   {11, "DIRDEP"},   {12, "BONUS"},     {13, "CUSTOM"},       {14, "WAGES"},
    {15, "LIABILITY"},  {16, "NONWAGES"}, {17, "EMPCUSTOM"}, {18, "CUSTOM_OTHER"}, {19, "SALARY_HOURLY"},
    {20, "COMM_BONUS"}, {21, "OVERTIME"}, endOfRows,
};

constexpr IdNameRow specialItemTypes[] = {
    {0, "NONE"},  {1, "COMCARE"}, {2, "COSSEC"},        {3, "EEMCARE"},    {4, "EESSEC"},       {5, "FEDTAX"},
    {6, "FUTA"},  {7, "SALARY"},  {8, "SICK_SALARY"},   {9, "VAC_SALARY"}, {10, "SICK_HOURLY"}, {11, "VAC_HOURLY"},
    {12, "AEIC"}, {13, "DIRDEP"}, {14, "WORKERS_COMP"}, dummyRow,          endOfRows,
};

constexpr IdNameRow detailTypes[] = {
    {1, "Pre-Tax Employee-Paid Health"},
    {2, "Mileage Reimbursement"},
    {3, "Double-Time Hourly"},
    {4, "Paycheck Tips"},
    {5, "Bonus"},
    {6, "401(k)"},
    {7, "Pre-Tax Employee-Paid Dental"},
    {8, "Pre-Tax Employee-Paid Vision"},
    {9, "Pre-Tax Employee-Paid Ins."},
    {10, "After-Tax Employee-Paid Health"},
    {11, "After-Tax Employee-Paid Dental"},
    {12, "Hourly"},
    {13, "Salary"},
    {14, "401(k) Company Match"},
    {15, "Piecework"},
    {16, "Employee-Paid Local Tax"},
    {17, "Company-Paid Local Tax"},
    {18, "Vacation Accrual"},
    {19, "Vacation Taken"},
    {20, "Sick Accrual"},
    {21, "Sick Taken"},
    {22, "Unpaid Leave"},
    {23, "Sick Pay Out"},
    {24, "Vacation Pay Out"},
    {25, "Commission"},
    {26, "Overtime Hourly"},
    {27, "After-Tax Employee-Paid Vision"},
    {28, "After-Tax Employee-Paid Ins."},
    {29, "Taxable Group-Term Life"},
    {30, "S Corp. Medical Benefit"},
    {31, "Dependent Care FSA"},
    {32, "Medical Care FSA"},
    {33, "Generic After-Tax Deduction"},
    {34, "Company-Paid Insurance"},
    {35, "403(b)"},
    {36, "408(k)(6) SEP"},
    {37, "Simple IRA"},
    {38, "403(b) Company Match"},
    {39, "408(k)(6)SEP Company Match"},
    {40, "Simple IRA Company Match"},
    {41, "Cash Tips"},
    {42, "Cash Tips Out"},
    {43, "Cash Advance Repayment"},
    {44, "Cash Advance"},
    {45, "Generic Reimbursement"},
    {46, "Taxable Fringe Benefit"},
    {47, "Taxable Fringe Benefit Out"},
    {48, "Allocated Tips"},
    {50, "Wage Garnishment"},
    {51, "Union Dues"},
    {52, "Charity Donation"},
    {56, "Non-Taxable Group-Term Life"},
    {57, "HSA Co. (Nontaxable)"},
    {58, "HSA Emp. (Taxable)"},
    {59, "Company-Paid Dental"},
    {60, "Company-Paid Health"},
    {61, "Company-Paid Vision"},
    {63, "Company-paid Dependent Care FSA"},
    {64, "Company-paid Medical Care FSA"},
    {65, "Adoption Benefit"},
    {66, "501(c)(18)(D)"},
    {67, "457 Plan"},
    {68, "457 Plan Distribution"},
    {69, "Non-Qualified Plan Distribution"},
    {70, "Non-Taxable Sick Pay"},
    {71, "Qualified Moving Expense"},
    {72, "Company-Paid Other (W2 Box 14)"},
    {73, "Other (W2 Box 14) Deduction"},
    {74, "Other (W2 Box 14) Payment"},
    {75, "Other Moving Expense Reimbursement"},
    {76, "Other Moving Expense"},
    {77, "Other Moving Expense Out"},
    {78, "Employee-Paid Custom Tax"},
    {79, "Company-Paid Custom Tax"},
    {84, "Roth 401(k)"},
    {85, "Roth 403(b)"},
    {86, "Other Pre-Tax Deduction (W2 Box 14)"},
    {87, "HSA Co. (Taxable)"},
    {88, "HSA Emp. (Pretax)"},
    endOfRows,
};

void WriteCode(XmlWriter& xml, std::string_view itemTag, std::int32_t id, Util::TextView name) {
    xml.Open(itemTag);
    xml.Number("ID", id);
    xml.Element("Name", name);
    xml.Close();
}

void WritePayrollItem(XmlWriter& xml, const CCPayItem& item) {
    xml.Open("PayrollItem");
    xml.Element("ListID", ListId(ExportableId(item), item.GetTimeStamp()));
    xml.Element("Name", item.GetName());
    xml.Number("TaxTrackingTypeID", item.GetW2Tracking());
    xml.Number("PayrollServiceID", item.GetPayrollServiceID());
    xml.Number("PayrollItemTypeID", item.GetPayItemType());
    xml.Number("SpecialPayrollItemTypeID", item.GetSpecial());
    xml.Number("DetailTypeID", item.GetDetailType());
    xml.Element("Rate", Money2Str(item.GetDefaultAmount(GetSystemDate()), MoneyAsData));
    xml.Element("VendorName", item.GetTaxAuthority().GetName());
    xml.Element("AgencyID", item.GetStateID());
    xml.Element("LiabilityAccountName", item.GetLiabilityAccount().GetName());
    xml.Element("ExpenseAccountName", item.GetExpenseAccount().GetName());
    xml.Element("PayrollItemCategory", SvcMsgGetPayrollItemCategory(item));
    xml.Close();
}

} // namespace

Util::TString SvcMsgBuildIdNameListXML(const IdNameRow* rows, Util::TString listTag, Util::TString itemTag) {
    XmlWriter xml(listTag, LineFeeds::None);
    for (; rows->name; ++rows) WriteCode(xml, itemTag, rows->id, rows->name);
    return xml.Finish();
}

Util::TString SvcMsgGetFilingStatusCodeList() {
    return SvcMsgBuildIdNameListXML(filingStatuses, "FilingStatusCodeList", "FilingStatusCode");
}

Util::TString SvcMsgGetPITypeList() {
    return SvcMsgBuildIdNameListXML(itemTypes, "PayrollItemTypeList", "PayrollItemType");
}

Util::TString SvcMsgGetSpecialPITypeList() {
    return SvcMsgBuildIdNameListXML(specialItemTypes, "SpecialPayrollItemTypeList", "SpecialPayrollItemType");
}

Util::TString SvcMsgGetPIDetailTypeList() {
    return SvcMsgBuildIdNameListXML(detailTypes, "DetailTypeList", "DetailType");
}

Util::TString SvcMsgGetTTTList() {
    XmlWriter xml("TaxTrackingTypeList", LineFeeds::None);
    const auto types = CW2TrackTypeList().BuildW2TrackingPickList(CW2TrackTypeList::anyItemType, true);
    for (std::int32_t position = 0; position < PickListGetItemCount(types.get()); ++position) {
        const std::int32_t id = PickListGetItemID(types.get(), position);
        WriteCode(xml, "TaxTrackingType", id, PickListText(types.get(), id));
    }
    return xml.Finish();
}

Util::TString SvcMsgGetPayrollItemCategory(const CCPayItem& item) {
    return PaystubCategoryName(PaystubSectionOf(item));
}

Util::TString SvcMsgGetPayrollItemList() {
    XmlWriter xml("PayrollItemList", LineFeeds::None);
    for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive)) WritePayrollItem(xml, item);
    return xml.Finish();
}
