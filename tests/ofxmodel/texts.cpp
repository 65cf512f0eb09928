// Objects to text and back.
#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/testhooks.h"
#include "tests/ofxmodel/sample.h"
#include "tests/ofxmodel/sgml.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>
#include <random>
#include <tuple>

namespace {

class OfxTexts : public testing::Test {
protected:
    void TearDown() override {
        OETestHooks::Reset();
        EXPECT_EQ(OETestHooks::LiveObjects(), 0);
    }
};

std::string Built(OEFile& file, OEBuildStringCrLfOpt lineEnd = OELineEndLf) {
    OEBuffer text;
    EXPECT_EQ(OEBuilder(lineEnd, 0).Build(&file, &text), OEBuildGood);
    return std::string(text.View());
}

struct Parsed {
    OEFileRs file;
    OESimpleParser parser;
    OEParseStatus status;

    explicit Parsed(const std::string& text) {
        OEBuffer buffer;
        buffer.Append(text.data(), static_cast<std::uint32_t>(text.size()));
        status = parser.Parse(&buffer, &file);
    }
    OEPayrollUpdateRs* Update() const { return file.GetResponse(0)->GetMessageSet(0)->GetSync(0); }
};

// A reply around the content of one update response.
std::string Reply(const std::string& content) {
    return "<OFX><PAYROLLMSGSRSV1><PAYROLLUPDATERS>" + content + "</PAYROLLUPDATERS></PAYROLLMSGSRSV1></OFX>";
}

std::string Value(ofx::Kind kind) {
    switch (kind) {
    case ofx::Kind::Amount: return "-12.34";
    case ofx::Kind::Quantity: return "7.5";
    case ofx::Kind::Date: return "20240229000000[0:PST]";
    case ofx::Kind::Flag: return "Y";
    case ofx::Kind::Enum: return "9"; // no element has a word for it
    case ofx::Kind::Count: return "-4";
    default: return "Fish &amp; &lt;Chips&gt; caf\xe9";
    }
}

const char* const payStub =
    "\n<I.PAYCHKID>12\n<I.CREATETIMESTAMP>1\n<I.MODTIMESTAMP>2\n<I.EMPLOYEEINFO>\n"
    "<I.SSN>900-00-1234\n<I.FEDERALALLOWANCES>0\n<I.FEDERALMULTIPLEJOBS>FALSE\n"
    "</I.EMPLOYEEINFO>\n<I.EMPLOYERINFO>\n"
    "</I.EMPLOYERINFO>\n<I.PAYPERIOD>\n</I.PAYPERIOD>\n<I.NETPAY>1.00\n<I.TAXLINEITEMS>\n"
    "<I.TAXLINEITEM>\n<I.EMPPAID>TRUE\n</I.TAXLINEITEM>\n</I.TAXLINEITEMS>\n<I.USERMESSAGES>\n"
    "<I.USERMESSAGE>Hello\n<I.USERMESSAGE>again\n</I.USERMESSAGES>\n</I.PAYSTUBINFO>";

// Writes every element that the table allows in an aggregate, in the builder's order; lists and repeated texts twice.
void WriteAll(const ofx::Aggregate& aggregate, bool request, std::string& out) {
    std::vector<const ofx::Element*> elements;
    for (OETagID tag = 1; tag < 3000; ++tag) {
        const ofx::Element* const element = ofx::FindElement(tag);
        if (element && aggregate.Holds(*element)) elements.push_back(element);
    }
    std::ranges::stable_sort(elements, {}, [&](const ofx::Element* element) {
        return std::tuple(std::ranges::find(aggregate.leading, element->tag), element->kind == ofx::Kind::Aggregate,
                          aggregate.Lists(*element));
    });
    for (const ofx::Element* const element : elements) {
        const std::string start = "<" + std::string(element->name) + ">";
        if (element->kind != ofx::Kind::Aggregate) {
            out += start + (element->kind == ofx::Kind::Raw ? payStub : Value(element->kind)) + "\n";
            if (element->kind == ofx::Kind::Texts) out += start + "second\n";
            continue;
        }
        const bool messageSet = aggregate.tag == ofx::OfxBlock;
        if (messageSet && element->Name().ends_with(request ? "RSV1" : "RQV1")) continue;
        for (std::int32_t left = aggregate.Lists(*element) && !messageSet ? 2 : 1; left > 0; --left) {
            out += start + "\n";
            WriteAll(*ofx::FindAggregate(element->tag), request, out);
            out += element->endTag + std::string("\n");
        }
    }
}

std::string Everything(bool request) {
    std::string text = "<OFX>\n";
    WriteAll(*ofx::FindAggregate(ofx::OfxBlock), request, text);
    return text + "</OFX>\n";
}

TEST_F(OfxTexts, EveryElementOfTheTableRoundTripsAndIsValidSgml) {
    for (const bool request : {true, false}) {
        const std::string text = Everything(request);
        OEBuffer buffer;
        buffer.Append(text.data(), static_cast<std::uint32_t>(text.size()));
        OEFileRq requestFile;
        OEFileRs responseFile;
        OESimpleParser parser;
        ASSERT_EQ(request ? parser.Parse(&buffer, &requestFile) : parser.Parse(&buffer, &responseFile), OEParseGood)
            << (parser.GetNumException() ? parser.GetException(0)->tag.GetText() : "");
        OEFile& file = request ? static_cast<OEFile&>(requestFile) : responseFile;
        EXPECT_TRUE(OEUtility::AllRequiredPresent(&file));
        EXPECT_EQ(Built(file), "\r\n" + text);
        EXPECT_EQ(sgml::Errors(text), "");
    }
}

TEST_F(OfxTexts, ARequestBuiltFromObjectsIsValidSgmlAndReadsBack) {
    const auto file = sample::Exchange(3);
    EXPECT_TRUE(OEUtility::AllRequiredPresent(file.get()));
    const std::string text = Built(*file);
    EXPECT_TRUE(text.starts_with(
        "OFXHEADER:100\r\nDATA:OFXSGML\r\nVERSION:102\r\n\r\n<OFX>\n<SIGNONMSGSRQV1>\n<SONRQ>\n"
        "<DTCLIENT>20240131112000[0:GMT]\n<USERID>12345678\n<USERPASS>pin&lt;&amp;&gt;4711\n"));
    EXPECT_EQ(sgml::Errors(text), "");
    EXPECT_NE(sgml::Errors(Built(*sample::File(new OEPayrollRq)) + "<"), "");

    OEBuffer buffer;
    buffer.Append(text.data(), static_cast<std::uint32_t>(text.size()));
    OEFileRq back;
    ASSERT_EQ(OESimpleParser().Parse(&buffer, &back), OEParseGood);
    EXPECT_EQ(Built(back), text.substr(text.find("\r\n\r\n") + 2));
    const OEMessageSetRq& payrollSet = *back.GetRequest(0)->FindMessageSet(OE_ID_HALVPS_PAYROLLMSGSRQV1);
    auto* const sync = static_cast<OESyncRq*>(payrollSet.GetSync(0));
    auto* const data = static_cast<OEPayrollRq*>(sync->GetTrans(0)->GetActualTransaction());
    ASSERT_EQ(data->GetNumEmployee(), 3u);
    EXPECT_EQ(data->GetEmployee(1)->GetEmployeeName(), "Person & Partner 2");
    EXPECT_EQ(data->GetPayrollRun(0)->GetPayCheck(2)->GetAmount(), sample::Dollars(150003));
}

TEST_F(OfxTexts, AStandardSignOnResponseIsRead) {
    const std::string text = "<OFX><SIGNONMSGSRSV1><SONRS><STATUS><CODE>15500<SEVERITY>ERROR<MESSAGE>No</STATUS>"
                             "<DTSERVER>20240131112000.000[-5:EST]<LANGUAGE>ENG</SONRS></SIGNONMSGSRSV1></OFX>";
    ASSERT_EQ(sgml::ErrorsAgainstStandard(text), "");
    const Parsed parsed(text);
    ASSERT_EQ(parsed.status, OEParseGood);
    const OESignOnRs& signOn = *parsed.file.GetResponse(0)->GetMessageSet(0)->GetSignOnRs();
    EXPECT_EQ(signOn.GetStatus()->GetSeverity(), OESeverityError);
    EXPECT_EQ(signOn.GetLanguage(), "ENG");
}

TEST_F(OfxTexts, TheStandardsAggregatesAreWrittenInItsOrderAndWords) {
    const auto status = [](const std::string& content) {
        return "<PAYROLLTRNRS><TRNUID>1<STATUS>" + content + "</STATUS><PAYROLLRS></PAYROLLRS></PAYROLLTRNRS>";
    };
    const auto bank = [](const std::string& content) {
        return "<PAYROLLUPDATEDATA><COINFOMOD><BANKACCTFROM>" + content +
               "</BANKACCTFROM></COINFOMOD></PAYROLLUPDATEDATA>";
    };
    const std::pair<std::string, std::string> readAndWritten[] = {
        {status("<MESSAGE>WARN<SEVERITY>0<CODE>2"), status("<CODE>2<SEVERITY>INFO<MESSAGE>WARN")},
        {status("<SEVERITY>1"), status("<SEVERITY>WARN")},
        {status("<SEVERITY>3"), status("<SEVERITY>3")},
        {bank("<ACCTKEY>k<ACCTTYPE>1<ACCTID>a<BRANCHID>r<BANKID>b"),
         bank("<BANKID>b<BRANCHID>r<ACCTID>a<ACCTTYPE>CHECKING<ACCTKEY>k")},
        {bank("<ACCTTYPE>2"), bank("<ACCTTYPE>SAVINGS")},
        {bank("<ACCTTYPE>3"), bank("<ACCTTYPE>MONEYMRKT")},
        {bank("<ACCTTYPE>4"), bank("<ACCTTYPE>CREDITLINE")},
        {bank("<ACCTTYPE>0"), bank("<ACCTTYPE>0")},
    };
    for (const auto& [read, written] : readAndWritten) {
        for (const std::string& text : {read, written}) {
            Parsed parsed(Reply(text));
            ASSERT_EQ(parsed.status, OEParseGood) << text;
            EXPECT_EQ(Built(parsed.file, OENoLineEnds), "\r\n" + Reply(written));
        }
    }
    EXPECT_EQ(Parsed(Reply(status("<SEVERITY>SAVINGS"))).status, OEParseBadValue);
}

TEST_F(OfxTexts, WritesTheRequestedLineEnds) {
    OEFileRq file;
    file.AppendRequest(new OERequest);
    EXPECT_EQ(Built(file, OENoLineEnds), "\r\n<OFX></OFX>");
    EXPECT_EQ(Built(file, OELineEndCrLf), "\r\n<OFX>\r\n</OFX>\r\n");
    EXPECT_EQ(Built(file, OELineEndLf), "\r\n<OFX>\n</OFX>\n");
}

TEST_F(OfxTexts, AnObjectWithoutATagIsNotBuilt) {
    OEFileRq file;
    auto* const request = new OERequest;
    request->AppendMessageSet(new OEMessageSetRq);
    file.AppendRequest(request);
    OEBuffer text;
    EXPECT_EQ(OEPayrollBuilder().Build(&file, &text), OEBuildUnknownTag);
}

TEST_F(OfxTexts, ValuesAreTrimmedAndUnescapedOnce) {
    const Parsed parsed(
        "junk before <OFX>" + Reply("").substr(5, 17) +
        "<PAYROLLUPDATERS> <TOKEN>  12\r\n</TOKEN>\r\n<EMPNEXTID>[~ a  &amp;lt; &nbsp; b&\n<PITEMNEXTID>\n"
        "<TAXSERVICESTATUS><REASON>x</TAXSERVICESTATUS></PAYROLLUPDATERS></PAYROLLMSGSRSV1></OFX> after");
    ASSERT_EQ(parsed.status, OEParseGood);
    const OEPayrollUpdateRs& update = *parsed.Update();
    EXPECT_EQ(update.GetToken(), "12");
    EXPECT_EQ(update.GetEmployeeNextID(), "[~ a  &lt; &nbsp; b&");
    EXPECT_TRUE(update.ValidateTag(OE_ID_HALVPS_PITEMNEXTID));
    EXPECT_EQ(update.GetPayrollItemNextID(), "__OFX_EMPTY_STRING__");
    EXPECT_EQ(update.GetTaxServiceStatus()->GetReason(), "x");
}

TEST_F(OfxTexts, EachFaultHasItsStatus) {
    const struct {
        std::string text;
        OEParseStatus status;
        OETagID failing;
    } cases[] = {
        {"", OEParseNoOfx, 0},
        {"<HTML><BODY>Sorry</BODY></HTML>", OEParseNoOfx, 0},
        {"OFXHEADER:100\r\n\r\n<OFX></OFX>", OEParseGood, 0},
        {"<OFX><PAYROLLMSGSRSV1><PAYROLLUPDATERS><TOKEN>1", OEParseCutOff, OE_ID_HALVPS_PAYROLLUPDATERS},
        {"<OFX><PAYROLLMSGSRSV1></PAYROLLMSG", OEParseCutOff, OE_ID_PAYROLLMSGSRSV1},
        {Reply("</TAXSERVICESTATUS>"), OEParseStrayEnd, OE_ID_HALVPS_PAYROLLUPDATERS},
        {Reply("<TAXSERVICESTATUS>"), OEParseStrayEnd, OE_ID_HALVPS_TAXSERVICESTATUS},
        {Reply("<TAXSERVICESTATUS><DTACTIVE>20240230</TAXSERVICESTATUS>"), OEParseBadValue,
         OE_ID_HALVPS_TAXSERVICESTATUS},
        {Reply("<DIRDEPSTATUS><LIMIT>1.2.3</DIRDEPSTATUS>"), OEParseBadValue, OE_ID_HALVPS_DIRDEPSTATUS},
        {Reply("<DIRDEPSTATUS><DIRDEPMODE>70000</DIRDEPSTATUS>"), OEParseBadValue, OE_ID_HALVPS_DIRDEPSTATUS},
        {Reply("<DIRDEPSTATUS><DIRDEPMODE></DIRDEPSTATUS>"), OEParseBadValue, OE_ID_HALVPS_DIRDEPSTATUS},
        // A reply cannot contain requests.
        {"<OFX><SIGNONMSGSRQV1><SONRQ></SONRQ></SIGNONMSGSRQV1></OFX>", OEParseUnknownSkipped, 0},
    };
    for (const auto& one : cases) {
        const Parsed parsed(one.text);
        EXPECT_EQ(parsed.status, one.status) << one.text;
        const OEDataObj* const failing = parsed.parser.GetFailingObject();
        EXPECT_EQ(failing ? failing->GetType() : 0, one.failing) << one.text;
    }
}

TEST_F(OfxTexts, UnknownElementsAreSkippedWithTheirContent) {
    const Parsed parsed(Reply("<NEW>1<TOKEN>5</TOKEN><OLD><TOKEN>6</TOKEN><OLD><X>1</OLD><AMT>no</OLD><BARE>"
                              "<EMPNEXTID>7<BARE><SSN>900-00-1234<PITEMNEXTID>8"));
    ASSERT_EQ(parsed.status, OEParseUnknownSkipped);
    EXPECT_EQ(parsed.Update()->GetToken(), "5");
    EXPECT_EQ(parsed.Update()->GetEmployeeNextID(), "7");
    EXPECT_EQ(parsed.Update()->GetPayrollItemNextID(), "8");
    ASSERT_EQ(parsed.parser.GetNumException(), 5u);
    const OEParseException& secret = *parsed.parser.GetException(4);
    EXPECT_EQ(secret.invalidTag, "SSN");
    EXPECT_EQ(secret.value, "xxxxxxxxxxx");
    EXPECT_EQ(secret.aggregate, OE_ID_HALVPS_PAYROLLUPDATERS);

    OEParseLogger::SetOn(false);
    EXPECT_EQ(Parsed(Reply("<NEW>1")).parser.GetNumException(), 0u);
}

TEST_F(OfxTexts, ThePayStubTextStaysAsItIs) {
    const Parsed parsed(Reply("<PAYROLLUPDATEDATA><PAYCHKMOD><I.PAYSTUBINFO>\n<I.NAME>A & B < C\n</I.PAYSTUBINFO>"
                              "<EMPID>5</PAYCHKMOD><PAYCHKMOD><I.PAYSTUBINFO>^@~*\n<EMPID>6</PAYCHKMOD>"
                              "</PAYROLLUPDATEDATA>"));
    ASSERT_EQ(parsed.status, OEParseGood);
    const OEPayrollUpdateData& data = *parsed.Update()->GetPayrollUpdateData();
    EXPECT_EQ(data.GetPayCheckMod(0)->GetPayStubInfo(), "\n<I.NAME>A & B < C\n</I.PAYSTUBINFO>");
    EXPECT_EQ(data.GetPayCheckMod(0)->GetEmployeeID(), "5");
    EXPECT_EQ(data.GetPayCheckMod(1)->GetPayStubInfo(), "^@~*");
    EXPECT_EQ(data.GetPayCheckMod(1)->GetEmployeeID(), "6");
}

TEST_F(OfxTexts, SecretsAreMaskedInTheTextForLogs) {
    const auto file = sample::Exchange(1);
    const std::string text = OEUtility::ObjectToString(file.get()).GetText();
    EXPECT_NE(text.find("<USERPASS>xxxxxxxxxx\n"), text.npos);
    EXPECT_NE(text.find("<SSN>xxxxxxxxxxx\n"), text.npos);
    EXPECT_EQ(text.find("4711"), text.npos);
    EXPECT_EQ(text.find("900-00"), text.npos);
    EXPECT_NE(text.find("<EMPNAME>Person &amp; Partner 1\n"), text.npos);
}

TEST_F(OfxTexts, AValueIsFoundInBuiltText) {
    const auto file = sample::Exchange(1);
    for (const OEBuildStringCrLfOpt lineEnd : {OENoLineEnds, OELineEndCrLf, OELineEndLf}) {
        OEBuffer text;
        ASSERT_EQ(OEBuilder(lineEnd).Build(file.get(), &text), OEBuildGood);
        std::uint32_t offset = 0, length = 0;
        ASSERT_TRUE(OEUtility::FindValue(text, OE_ID_USERPASS, offset, length));
        EXPECT_EQ(text.View().substr(offset, length), "pin&lt;&amp;&gt;4711");
        EXPECT_FALSE(OEUtility::FindValue(text, OE_ID_OAUTH2, offset, length));
    }
}

// No input crashes the parser or leaks an object.
TEST_F(OfxTexts, DamagedRepliesDoNoHarm) {
    const std::string whole = Everything(false);
    std::mt19937 random(20240131);
    const auto any = [&](std::size_t below) { return random() % below; };
    std::int32_t good = 0;
    for (std::int32_t round = 0; round < 400; ++round) {
        std::string text = whole;
        for (std::size_t change = any(6) + 1; change > 0; --change) {
            const std::size_t at = any(text.size()), from = any(text.size()), size = any(200);
            switch (any(5)) {
            case 0: text[at] = static_cast<char>(any(256)); break;
            case 1: text.erase(at, size); break;
            case 2: text.insert(at, text.substr(from, size)); break;
            case 3: text.insert(at, "<>/&"[any(4)] + std::string(any(3), '<')); break;
            default: text.replace(at, 1, "</OFX><OFX>"); break;
            }
            if (text.empty()) text = "<";
        }
        Parsed parsed(text);
        good += parsed.status == OEParseGood || parsed.status == OEParseUnknownSkipped;
        OEUtility::AllRequiredPresent(&parsed.file);
        OEUtility::ObjectToString(parsed.parser.GetFailingObject());
        // What was read is built again and reads as the same.
        OEBuffer once, twice;
        ASSERT_EQ(OEPayrollBuilder().Build(&parsed.file, &once), OEBuildGood);
        OEFileRs again;
        OESimpleParser().Parse(&once, &again);
        ASSERT_EQ(OEPayrollBuilder().Build(&again, &twice), OEBuildGood);
        ASSERT_EQ(once.View(), twice.View()) << "round " << round;
    }
    EXPECT_GT(good, 0);
}

// Each case is fast only if the parser reads every byte a bounded number of times.
TEST_F(OfxTexts, NoInputMakesTheParserSlow) {
    const auto repeated = [](const char* part, std::int32_t times) {
        std::string text;
        for (std::int32_t i = 0; i < times; ++i) text += part;
        return text;
    };
    const std::clock_t start = std::clock();
    std::string names;
    for (std::int32_t i = 0; i < 200000; ++i) names += "<A" + std::to_string(i) + ">";
    EXPECT_EQ(Parsed(Reply(names)).status, OEParseUnknownSkipped);
    EXPECT_EQ(Parsed(Reply(repeated("<A>", 500000) + "</A>")).status, OEParseUnknownSkipped);
    EXPECT_EQ(Parsed(Reply(repeated("<A>", 300000) + repeated("</A>", 300000))).status, OEParseUnknownSkipped);
    EXPECT_EQ(Parsed(Reply(repeated("<TAXSERVICESTATUS></TAXSERVICESTATUS>", 200000))).status, OEParseGood);
    EXPECT_EQ(Parsed(Reply("<PAYROLLUPDATEDATA><PAYCHKMOD>" + repeated("<I.PAYSTUBINFO>", 200000) +
                           "</PAYCHKMOD></PAYROLLUPDATEDATA>"))
                  .status,
              OEParseGood);
    EXPECT_EQ(Parsed(repeated("<", 1000000)).status, OEParseNoOfx);
    constexpr std::clock_t limit = 50; // seconds of processor time; a few are enough
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, limit);
}

} // namespace
