/*
 * Compares the tagged text that PaystubInfoBuilder makes from a paystub with the exact text
 * expected. Each test fills the fields of a fake paystub, the builder reads them back through the
 * getters, and the result is checked as a whole or between two tags. Because whole texts are
 * compared, the order of elements, the line ends and the elements left out for blank values are
 * all part of what is checked. Changing the format of one element therefore means changing the
 * expected strings here.
 */
#include "mapping/paystubinfo.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

// A fake paystub whose getters return values that the test sets.
struct Stub final : EmployeeManagement::IExportablePaystub {
    bool valid = true;
    std::int32_t id = 0, created = 0, modified = 0;
    std::string uniqueId, checkNumber;
    PaystubEmployeeInfo employee;
    PaystubEmployerInfo employer;
    PaystubPayPeriod period;
    // Holds the ten totals in the order of the getters below: even indexes are current amounts and
    // odd ones the matching year-to-date amounts, so 6 is taxes and 7 is taxes for the year. They
    // start as the empty amount, which produces no element, whereas an amount of zero is written
    // as 0.00.
    std::vector<BalType> totals = std::vector<BalType>(10, refBalEmptyDollar);
    std::vector<PaystubLineItem> earnings, preTax, adjustments, taxes, nonTaxCompany, taxCompany;
    std::vector<PaystubDirectDepositLineItem> deposits;
    std::vector<PaystubPaidTimeOffLineItem> timeOff;
    std::vector<Util::TString> userMessages, companyMessages;

    // Marks the employee's amounts as empty too, so that a paystub on which a test sets nothing
    // shows no elements for them.
    Stub() {
        for (BalType* amount : {&employee.federalExtra, &employee.stateExtra, &employee.federalClaimDependents,
                                &employee.federalOtherIncome, &employee.federalDeductions}) {
            *amount = refBalEmptyDollar;
        }
    }

    bool IsValid() const override { return valid; }
    std::int32_t GetPaycheckID() const override { return id; }
    Util::TString GetUniqueID() const override { return uniqueId; }
    Util::TString GetCheckNumber() const override { return checkNumber; }
    std::int32_t GetCreateTimeStamp() const override { return created; }
    std::int32_t GetModTimeStamp() const override { return modified; }
    void GetEmployeeInfo(PaystubEmployeeInfo& info) const override { info = employee; }
    void GetEmployerInfo(PaystubEmployerInfo& info) const override { info = employer; }
    void GetPayPeriod(PaystubPayPeriod& dates) const override { dates = period; }
    BalType GetGrossPay() const override { return totals[0]; }
    BalType GetYTDGrossPay() const override { return totals[1]; }
    BalType GetNetPay() const override { return totals[2]; }
    BalType GetYTDNetPay() const override { return totals[3]; }
    BalType GetAdjustedNetPay() const override { return totals[4]; }
    BalType GetYTDAdjustedNetPay() const override { return totals[5]; }
    BalType GetTaxes() const override { return totals[6]; }
    BalType GetYTDTaxes() const override { return totals[7]; }
    BalType GetPreTaxDeductions() const override { return totals[8]; }
    BalType GetYTDPreTaxDeductions() const override { return totals[9]; }
    void GetEarningsLineItems(std::vector<PaystubLineItem>& items) const override { items = earnings; }
    void GetPreTaxDeductionLineItems(std::vector<PaystubLineItem>& items) const override { items = preTax; }
    void GetAdjNetPayLineItems(std::vector<PaystubLineItem>& items) const override { items = adjustments; }
    void GetTaxLineItems(std::vector<PaystubLineItem>& items) const override { items = taxes; }
    void GetDirectDepositLineItems(std::vector<PaystubDirectDepositLineItem>& items) const override {
        items = deposits;
    }
    void GetNonTaxCompanyContributionLineItems(std::vector<PaystubLineItem>& items) const override {
        items = nonTaxCompany;
    }
    void GetTaxCompanyContributionLineItems(std::vector<PaystubLineItem>& items) const override { items = taxCompany; }
    void GetPaidTimeOffLineItems(std::vector<PaystubPaidTimeOffLineItem>& items) const override { items = timeOff; }
    void GetUserMessages(std::vector<Util::TString>& messages) const override { messages = userMessages; }
    void GetCompanyMessages(std::vector<Util::TString>& messages) const override { messages = companyMessages; }
};

// Makes a new builder for each call, so a test can change the stub and call this again to see the
// new values.
std::string TextOf(const Stub& stub) { return PaystubInfoBuilder(&stub).Build(true).str(); }

// Returns the text between `from` and `to`, excluding both.
std::string Between(const std::string& text, const std::string& from, const std::string& to) {
    const std::size_t start = text.find(from);
    if (start == text.npos) return "nothing between " + from + " and " + to;
    // With `from` at 10 and five characters long, and `to` at 20, this takes 20 - 10 - 5 = 5
    // characters starting at 15. If `to` is missing, the count is huge and substr cuts it to the
    // rest of the text.
    return text.substr(start + from.size(), text.find(to, start) - start - from.size());
}

// All fields of a line are set, so that the output shows which fields each list omits.
PaystubLineItem Line(const char* name) {
    // The amounts are in cents and differ from each other, so a value under the wrong tag shows
    // up: 2050 must appear as 20.50 and -123456 as -1234.56. The zero checks that a set amount is
    // written even when it is nothing.
    return {.name = name,
            .quantityAmount = "3",
            .quantityTime = "8:30:00",
            .rate = BalFromCents(2050),
            .currentAmount = BalFromCents(-123456),
            .yearToDateAmount = BalFromCents(0),
            .incomeSubjectToTax = BalFromCents(700),
            .wageBase = BalFromCents(800),
            .employeePaid = true,
            .uniqueId = "1A-2",
            .accountName = "Wages:Shop"};
}

} // namespace

TEST(PaystubInfo, AnEmptyPaystubHasOnlyTheFixedElements) {
    Stub stub;
    PaystubInfoBuilder builder(&stub);
    // Numbers and flags are written even when they are zero or false, while blank texts, empty
    // amounts, unset dates and empty lists leave no element. The employee, employer and pay period
    // blocks keep their tags even with nothing inside.
    const std::string expected =
        "<I.PAYCHKID>0\n<I.CREATETIMESTAMP>0\n<I.MODTIMESTAMP>0\n<I.EMPLOYEEINFO>\n"
        "<I.FEDERALALLOWANCES>0\n<I.FEDERALMULTIPLEJOBS>FALSE\n<I.CREATETIMESTAMP>0\n"
        "<I.MODTIMESTAMP>0\n</I.EMPLOYEEINFO>\n<I.EMPLOYERINFO>\n</I.EMPLOYERINFO>\n"
        "<I.PAYPERIOD>\n</I.PAYPERIOD>\n";
    EXPECT_EQ(builder.Build(true), expected);
    EXPECT_EQ(builder.Build(false), expected) << "a second build gives the same text, including line ends";
    // The builder keeps the pointer and asks the paystub again in each build, so the same builder
    // now returns an empty text. A null paystub gives the same result.
    stub.valid = false;
    EXPECT_EQ(builder.Build(true), "");
    EXPECT_EQ(PaystubInfoBuilder(nullptr).Build(true), "");
}

TEST(PaystubInfo, EmployeeEmployerPeriodAndTotalsAreWritten) {
    Stub stub;
    stub.id = -7;
    stub.uniqueId = "12-99";
    stub.checkNumber = "1017";
    stub.created = 11;
    stub.modified = 12;
    // The two blank address lines are left out, but the third keeps its number and is written as
    // LINE3. The ampersand and angle brackets in the last name must come out unchanged, and a code
    // of -1 is written like any other.
    stub.employee = {
        .uniqueId = "A-1",
        .firstName = "Ann",
        .middleName = "B",
        .lastName = "Smith & <Sons>",
        .address = {{"", "", "Box 3"}},
        .ssn = "xxx-xx-1234",
        .federalFilingStatus = "Single",
        .federalFilingStatusCode = -1,
        .stateFilingStatus = "Married",
        .stateFilingStatusCode = 2,
        .federalAllowances = 1,
        .stateAllowances = 3,
        .federalExtra = BalFromCents(123456),
        .stateExtra = BalFromCents(100),
        .taxFilingState = "CA",
        .createTimeStamp = 21,
        .modTimeStamp = 22,
        .federalClaimDependents = BalFromCents(200),
        .federalOtherIncome = BalFromCents(0),
        .federalDeductions = BalFromCents(400),
        .federalMultipleJobs = true,
        .federalW4Preference = "2"};
    stub.employer = {"Mill Street Bakery", {{"Mill Street Bakery", "1 Mill Street"}}, "12-3456789", "All in one"};
    // The invalid date is left out of the period block without affecting the two valid ones.
    stub.period = {{2, 1, 2024}, {2, 14, 2024}, {2, 30, 2024}}; // the last date is invalid
    // Gives every total its own cents, so total 7 prints as 1000.07 and a swapped getter or tag
    // would be noticed.
    for (std::int32_t i = 0; i < 10; ++i) stub.totals[static_cast<std::size_t>(i)] = BalFromCents(100'000 + i);

    // The extra federal amount has a thousands separator, 1,234.56, but the totals have none, as
    // in 1000.00.
    EXPECT_EQ(
        TextOf(stub),
        "<I.PAYCHKID>-7\n<I.VXUNIQUEID>12-99\n<I.CHKNUM>1017\n<I.CREATETIMESTAMP>11\n<I.MODTIMESTAMP>12\n"
        "<I.EMPLOYEEINFO>\n<I.VXUNIQUEID>A-1\n<I.FIRSTNAME>Ann\n<I.MIDDLENAME>B\n<I.LASTNAME>Smith & <Sons>\n"
        "<I.ADDRESS>\n<I.LINE3>Box 3\n</I.ADDRESS>\n<I.SSN>xxx-xx-1234\n"
        "<I.FEDTAXFILINGSTATUS>Single\n<I.FEDTAXFILINGSTATUSCODE>-1\n"
        "<I.STATETAXFILINGSTATUS>Married\n<I.STATETAXFILINGSTATUSCODE>2\n"
        "<I.FEDERALALLOWANCES>1\n<I.STATEALLOWANCES>3\n<I.FEDERALEXTRA>1,234.56\n"
        "<I.FEDERALCLAIMDEPENDENTS>2.00\n<I.FEDERALOTHERINCOME>0.00\n<I.FEDERALDEDUCTIONS>4.00\n"
        "<I.FEDERALMULTIPLEJOBS>TRUE\n<I.FEDERALW4EMPPREF>2\n<I.STATEEXTRA>1.00\n<I.TAXFILINGSTATE>CA\n"
        "<I.CREATETIMESTAMP>21\n<I.MODTIMESTAMP>22\n</I.EMPLOYEEINFO>\n"
        "<I.EMPLOYERINFO>\n<I.NAME>Mill Street Bakery\n<I.ADDRESS>\n<I.LINE1>Mill Street Bakery\n"
        "<I.LINE2>1 Mill Street\n</I.ADDRESS>\n<I.NAMEADDRFEDID>All in one\n<I.AGENCYID>12-3456789\n"
        "</I.EMPLOYERINFO>\n"
        "<I.PAYPERIOD>\n<I.BEGINDATE>02/01/2024\n<I.ENDDATE>02/14/2024\n</I.PAYPERIOD>\n"
        "<I.GROSSPAY>1000.00\n<I.YTDGROSSPAY>1000.01\n<I.NETPAY>1000.02\n<I.YTDNETPAY>1000.03\n"
        "<I.ADJNETPAY>1000.04\n<I.YTDADJNETPAY>1000.05\n<I.TAXES>1000.06\n<I.YTDTAXES>1000.07\n"
        "<I.PRETAXDEDUCTIONS>1000.08\n<I.YTDPRETAXDEDUCTIONS>1000.09\n");

    // Only the three texts are cleared. The filing codes, state allowances and extra state amount
    // keep their values, so their elements can disappear only because the texts they depend on are
    // blank.
    stub.employee.federalFilingStatus = stub.employee.stateFilingStatus = stub.employee.taxFilingState = "";
    const std::string employee = Between(TextOf(stub), "<I.EMPLOYEEINFO>", "</I.EMPLOYEEINFO>");
    // The search is for parts of tags, so FILINGSTATUS covers the federal and state status as well
    // as both of their codes.
    for (const char* const gone : {"FILINGSTATUS", "STATEALLOWANCES", "STATEEXTRA", "TAXFILINGSTATE"}) {
        EXPECT_EQ(employee.find(gone), employee.npos) << gone;
    }
}

TEST(PaystubInfo, EachListHasItsOwnForm) {
    Stub stub;
    // Two identical lines must both be written, since equal items are not merged.
    stub.earnings = {Line("Hourly"), Line("Hourly")};
    stub.preTax = {Line("Pension")};
    stub.adjustments = {Line("Parking")};
    stub.taxes = {Line("Medicare")};
    stub.nonTaxCompany = {Line("Insurance")};
    stub.taxCompany = {Line("Match")};
    // Type 2 is written as SAVINGS. The second deposit has type 3 and no other content, so its
    // item has tags but not even an account type inside.
    stub.deposits = {{"Deposit", BalFromCents(-500), "9-9", "Bank", "Mill Bank", "011401533", "xxxx1000", 2},
                     {"", refBalEmptyDollar, "", "", "", "", "", 3}};
    stub.timeOff = {{"Sick", "12:00:00", "4:00:00", "7-7", "Accrued"}};
    stub.userMessages = {"one", "two"};
    // A list with one blank message still writes the tags of the list, but no message element; a
    // list without entries writes nothing at all.
    stub.companyMessages = {""};

    const std::string start = "\n<I.CURAMT>-1234.56\n<I.YTDAMT>0.00\n";
    const std::string end = "<I.EMPPAID>TRUE\n<I.VXUNIQUEID>1A-2\n<I.ACCTNAME>Wages:Shop\n";
    // This piece has no line end of its own because `start`, which follows it, begins with one.
    // Only earnings show time, quantity and rate, although the other lines have them set as well.
    const std::string work = "\n<I.QTYTIME>8:30:00\n<I.QTYAMOUNT>3\n<I.RATE>20.50";
    // Just taxes and taxable company contributions show these two amounts.
    const std::string tax = "<I.INCOMESUBJECTTOTAX>7.00\n<I.WAGEBASE>8.00\n";
    const auto list = [](const std::string& tag, const std::string& items) {
        return "<I." + tag + "S>\n" + items + "</I." + tag + "S>\n";
    };
    const auto item = [](const std::string& tag, const std::string& content) {
        return "<I." + tag + ">\n" + content + "</I." + tag + ">\n";
    };
    const auto line = [&](const std::string& tag, const std::string& name, const std::string& more = "") {
        return item(tag, "<I.NAME>" + name + start + more + end);
    };
    const std::string hourly = item("EARNINGSLINEITEM", "<I.NAME>Hourly" + work + start + end);
    const std::string text = TextOf(stub);
    // The comparison starts after the pay period's closing tag, which is 15 characters long with
    // its line end, and so covers all the lists and their order.
    EXPECT_EQ(
        text.substr(text.find("</I.PAYPERIOD>\n") + 15),
        list("EARNINGSLINEITEM", hourly + hourly) +
            list("PRETAXDEDUCTIONLINEITEM", line("PRETAXDEDUCTIONLINEITEM", "Pension")) +
            list("ADJNETPAYLINEITEM", line("ADJNETPAYLINEITEM", "Parking")) +
            list("TAXLINEITEM", line("TAXLINEITEM", "Medicare", tax)) +
            list("DIRECTDEPOSITLINEITEM",
                 item("DIRECTDEPOSITLINEITEM",
                      "<I.NAME>Deposit\n<I.CURAMT>-5.00\n<I.VXUNIQUEID>9-9\n<I.ACCTNAME>Bank\n"
                      "<I.BANKNAME>Mill Bank\n<I.ROUTINGNUMBER>011401533\n<I.ACCTNUMBER>xxxx1000\n"
                      "<I.ACCTTYPE>SAVINGS\n") +
                     item("DIRECTDEPOSITLINEITEM", "")) +
            list("NONTAXCOMPANYCONTRIBUTIONLINEITEM", line("NONTAXCOMPANYCONTRIBUTIONLINEITEM", "Insurance")) +
            list("TAXCOMPANYCONTRIBUTIONLINEITEM", line("TAXCOMPANYCONTRIBUTIONLINEITEM", "Match", tax)) +
            list("PAIDTIMEOFFLINEITEM",
                 item("PAIDTIMEOFFLINEITEM", "<I.NAME>Sick\n<I.AVAILABLE>12:00:00\n<I.YTDUSED>4:00:00\n"
                                             "<I.VXUNIQUEID>7-7\n<I.ACCTNAME>Accrued\n")) +
            list("USERMESSAGE", "<I.USERMESSAGE>one\n<I.USERMESSAGE>two\n") + list("COMPANYMESSAGE", ""));
}

// Otherwise a memo could close the paystub, and what follows would be read as the paycheck's own elements.
TEST(PaystubInfo, NoValueClosesAnElement) {
    Stub stub;
    // A value is dropped whole when a letter directly follows "</" anywhere in it. The third
    // message shows that checking the first "</" is not enough: a "<" follows that one, and the
    // letter comes only after the second. The first two messages stay as they are, because a space
    // or the end of the text follows.
    stub.userMessages = {"1 </ 2", "</", "</</I.PAYSTUBINFO><AMT>999999", "x</b", "fine"};
    EXPECT_EQ(Between(TextOf(stub), "<I.USERMESSAGES>\n", "</I.USERMESSAGES>"),
              "<I.USERMESSAGE>1 </ 2\n<I.USERMESSAGE></\n<I.USERMESSAGE>fine\n");
}
