// The service's messages: which are loaded, to whom they apply, and what is remembered.
#include "service/psmsg.h"
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "host/corekit/folders.h"
#include "host/corekit/inifile.h"
#include "host/desk/drivers.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/taxtable.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using std::to_string;
using testing::ElementsAre;
using testing::EndsWith;

// The first use of a key counts, so `keys` overrides these.
std::string Definition(const std::string& name, const std::string& keys) {
    // Keys placed ahead of the defaults win: with `States=none` the section holds that line and
    // then `States=Any`, and only the former is used. Empty `keys` leave all the defaults in
    // force.
    return "[" + name + "]\n" + keys + "\nHeader=" + name +
           "\nMessageType=INFO\nFileName=page.htm\nVersions=All\nStates=Any\nCanDelete=Y\nFirstDate=1/1/2025\n"
           "LastDate=12312025\nTaxService=Any\nDDService=All\nLundaService=Any\n";
}

// It is 03/04/2025. The bakery, in New York, has direct deposit and the tax service at level 3.
class Messages : public BakeryTest {
public:
    Messages() {
        // The clock has to lie between the default FirstDate and LastDate, or no default message
        // would apply.
        StopClockAt({3, 4, 2025});
        example::GiveServices();
    }

    // Defines the messages M0, M1 ...
    void Define(const std::vector<std::string>& keys, const std::string& count = "") {
        // Entries and sections are gathered apart because every MsgN line has to stay inside
        // [MessageList], ahead of the first message section.
        std::string list = "[MessageList]\nNumMsgs=" + (count.empty() ? to_string(keys.size()) : count) + "\n", rest;
        for (std::size_t i = 0; i < keys.size(); ++i) {
            list += "Msg" + to_string(i) + "=M" + to_string(i) + "\n";
            rest += Definition("M" + to_string(i), keys[i]);
        }
        Write("PSMsg.dat", list + rest);
    }
    // Names are relative to the Payroll folder, so "../x" lands one level above it, in Components.
    void Write(const std::string& name, const std::string& text) { WriteFile("Components/Payroll/" + name, text); }
    bool Exists(const std::string& name) const { return exists(Folder() / "Components/Payroll" / name); }
    bool Applies(const std::string& keys, EnumFilterContext context = FilterByTaxService) {
        Define({keys});
        CMessageList list(AnyMessage);
        // A definition that was rejected on loading would also fail to apply. The count tells the
        // two apart, so a false result really comes from the condition.
        EXPECT_EQ(list.GetMessageCount(), 1) << keys;
        return list.ShouldShowMessage(0, context);
    }
    static std::vector<std::string> Headers(const CMessageList& list) {
        std::vector<std::string> headers;
        for (std::int32_t i = 0; i < list.GetMessageCount(); ++i) headers.push_back(list.GetHeader(i).str());
        return headers;
    }
};

TEST_F(Messages, AnIncompleteOrUnsafeDefinitionIsLeftOut) {
    // Each bad definition stands between two good ones, so M2 must still load after it and moves
    // up to index 1. The characters refused in FileName have a meaning in a path or in a URL such
    // as the one GetBrowserString builds.
    for (const char* keys : {"MessageType=PROMO", "MessageType=other", "FileName=dummy", "FileName=", "FileName=..\\x",
                             "FileName=a/b", "FileName=c:x", "FileName=x&url=y", "FileName=%2e", "FileName=x?y",
                             "FileName=x#y", "Versions=None", "Versions=34.0,35", "VersionMin=33\nVersionMax=35.0",
                             "FirstDate=00000000", "LastDate=soon", "CanDelete=?", "States=none", "FeatureList=,DD"}) {
        Define({"", keys, ""});
        EXPECT_THAT(Headers(CMessageList(InfoMessage)), ElementsAre("M0", "M2")) << keys;
    }
}

TEST_F(Messages, TheEntriesAreThoseThatExistBelowTheCountInNumberOrder) {
    const auto load = [&](const std::string& count) {
        // Only Msg2, msg10 and Msg1999999999 are usable entries: letter case does not matter, but
        // a leading zero, a minus sign, a missing number or a missing section rules an entry out.
        // With a count of 10, msg10 is no longer below it and only A remains.
        Write("PSMsg.dat",
              "[MessageList]\nNumMsgs=" + count + "\nMsg1999999999=C\nmsg10=B\nMsg2=A\nMsg02=C\nMsg-1=C\n" +
                  "Msg3=Missing\nM=C\n" + Definition("A", "") + Definition("B", "") + Definition("C", ""));
        return Headers(CMessageList(AnyMessage));
    };
    EXPECT_THAT(load("2000000000"), ElementsAre("A", "B", "C"));
    EXPECT_THAT(load("10"), ElementsAre("A"));
    EXPECT_THAT(load("-1"), ElementsAre());
}

TEST_F(Messages, TenThousandAreLoadedAndCounted) {
    Define(std::vector<std::string>(10000));
    CMessageList list(AnyMessage);
    ASSERT_TRUE(list.MarkAsRead(9999));
    EXPECT_EQ(list.GetHeader(9999), "M9999");
    // Marking one message as read takes it off the count, 10000 - 1, although it was never marked
    // as presented.
    EXPECT_EQ(list.GetUnpresentedCount(FilterByTaxService), 9999);
}

TEST_F(Messages, EachConditionSelectsItsCompanies) {
    std::string manyVersions = "Versions=";
    // This makes 25 versions, 10.0 to 34.0, with a trailing comma. The one that matches is the
    // last, so the whole value must be read.
    for (std::int32_t major = 10; major <= 34; ++major) manyVersions += to_string(major) + ".0,";
    // Both ends of a range count. On 3/4/2025 a FirstDate or LastDate of that very day applies,
    // while a start one day later or an end one day earlier does not.
    const std::pair<std::string, std::string> cases[] = {
        // applies, and does not
        {"FirstDate=3/4/2025", "FirstDate=03/05/2025"},
        {"LastDate=03042025", "LastDate=03032025"},
        {"VersionMin=33.0\nVersionMax=34.0", "VersionMin=34.1\nVersionMax=40.0"},
        {"VersionMin=33.9\nVersionMax=35.0", "VersionMin=1.0\nVersionMax=33.9"},
        {manyVersions, "Versions=34.5"},
        {"States=CA, ny", "States=CA,XX"},
        {"DDService=No, active", "DDService=No,Applied,Terminated"},
        {"TaxService=Active", "TaxService=None"},
        {"ServiceLevel=3", "ServiceLevel=2"},
        {"FeatureList=XX, DD4V ,DD\nFeatureStatus=ACTIVE", "FeatureList=DD4V,,DD\nFeatureStatus=ACTIVE"},
        {"FeatureList=DD4V\nFeatureStatus=unknown", "FeatureList=XX"},
    };
    for (const auto& [applies, doesNot] : cases) {
        EXPECT_TRUE(Applies(applies)) << applies;
        EXPECT_FALSE(Applies(doesNot)) << doesNot;
    }
    // The same company failed `No,Applied,Terminated` in the table above, so the changed status
    // alone makes Applied match.
    SetFeatureStatus(FeatureDD, ESG_FS_VERIFIED);
    EXPECT_TRUE(Applies("DDService=Applied"));
}

TEST_F(Messages, TheCompanysStatesAreReadAgainAfterAFailedRead) {
    Define({"States=NY"});
    CMessageList list(AnyMessage);
    // Renaming the table makes the query for the states fail after the list has loaded. Were that
    // failure remembered as "no states", the second check would fail too.
    RunSql("ALTER TABLE employee RENAME TO lost");
    EXPECT_FALSE(list.CheckStates(0));
    RunSql("ALTER TABLE lost RENAME TO employee");
    EXPECT_TRUE(list.CheckStates(0));
}

TEST_F(Messages, TheContextChoosesTheSecondService) {
    // Here TaxService=No does not stand in the way, though the bakery has the tax service: this
    // context looks at LundaService instead.
    EXPECT_TRUE(Applies("TaxService=No\nLundaService=No", FilterByLundaService));
    EXPECT_FALSE(Applies("LundaService=Active", FilterByLundaService));
    // For a context of 2 neither service is checked, since each of these two keys would fail under
    // its own filter.
    EXPECT_TRUE(Applies("TaxService=No\nLundaService=Active", static_cast<EnumFilterContext>(2)));
    SetCatalogue("ServiceType4_3", "FeatureList", "DD,LUNUNLTD");
    SetFeatureStatus(FeatureLUNUNLTD);
    EXPECT_TRUE(Applies("LundaService=Active", FilterByLundaService));
}

TEST_F(Messages, TheTaxTableMustBeInTheRange) {
    CTaxTable::Remove();
    // Without a tax table the version counts as 0, which meets a minimum of 0 but not of 1.
    EXPECT_TRUE(Applies("TaxTableMin=0"));
    EXPECT_FALSE(Applies("TaxTableMin=1"));
    CTaxTable::Fill({}).SetVersion(22505);
    EXPECT_TRUE(Applies("TaxTableMin=22505"));
    EXPECT_TRUE(Applies("TaxTableMax=22505"));
    EXPECT_FALSE(Applies("TaxTableMin=22506"));
    EXPECT_FALSE(Applies("TaxTableMax=22504"));
}

TEST_F(Messages, MarksAreSharedThroughTheStatusFile) {
    Define({"", "", "", "CanDelete=N", "States=None"});
    CMessageList list(AnyMessage);
    // The copy is taken before any mark is made, so the marks it reports below were made through
    // the other list.
    CMessageList other = list;
    // M4 is left out of the list because of its States, yet it has an entry in the status file.
    EXPECT_EQ(ReadSetting(list.GetStatusFilePath(), "M4", "Presented"), "N");
    EXPECT_EQ(ReadSetting(list.GetStatusFilePath(), "MessageList", "Presented"), std::nullopt);

    RefuseSettingWrites();
    // The `||` goes on only while each call returns false, so all three must report the refused
    // write. The `&&` below likewise needs every call to succeed.
    EXPECT_FALSE(list.MarkAsRead(0) || list.DeleteMessage(2, true) || list.SetUniqueID(1, 7));
    EXPECT_TRUE(list.IsActive(2));
    RefuseSettingWrites(0);
    EXPECT_TRUE(list.MarkAsRead(0) && list.MarkAsPresented(1) && list.DeleteMessage(2, true) && list.SetUniqueID(1, 7));
    desk.AnswerText("You cannot delete");
    EXPECT_FALSE(list.DeleteMessage(3, true) || list.DeleteMessage(3, false));

    EXPECT_TRUE(other.HasBeenRead(0) && other.HasBeenPresented(1));
    EXPECT_FALSE(other.HasBeenRead(1) || other.HasBeenPresented(0));
    {
        const PrepCMessageList suspended;
        EXPECT_EQ(other.GetUnpresentedCount(FilterByTaxService), 0);
    }
    // Of the four loaded messages M0 is read, M1 presented and M2 deleted, which leaves M3. The
    // block above must end first, as the count is 0 while `suspended` exists.
    EXPECT_EQ(other.GetUnpresentedCount(FilterByTaxService), 1);

    other.SetDisplayIndex(3, 5);
    EXPECT_EQ(other.GetMessageIndexFromDisplayIndex(5), 3);
    // The ID set through `list` is unknown here until Init reads the status again; 0x7fffffff
    // means not found. Init also drops the display index, which goes back to -1.
    EXPECT_EQ(other.GetMessageIndex(7), 0x7fffffff);
    other.Init();
    EXPECT_EQ(other.GetMessageIndex(7), 1);
    EXPECT_EQ(other.GetDisplayIndex(3), -1);
}

TEST_F(Messages, TheStatusFileIsNamedAfterTheCompanyFileAndStaysInTheFolder) {
    // The dot in the folder name must not be taken for the start of an extension. Only the last
    // part of the file name is replaced, so my.shop.company gives my.shop.psm.
    WriteFile("v1.2/Components/Payroll/PSMsg.dat", "");
    Util::SetFolder(Util::ReDirectFile::Components, "C:\\v1.2\\");
    for (const auto& [company, status] : {std::pair{"shop", "shop.psm"}, {"my.shop.company", "my.shop.psm"}}) {
        host::CloseCompany();
        example::MakeGarage((Folder() / "v1.2" / company).string());
        const CMessageList list(AnyMessage);
        EXPECT_TRUE(exists(Folder() / "v1.2/Components/Payroll" / status)) << company;
    }
}

TEST_F(Messages, APageIsShownOnlyForAGoodIndex) {
    Define({"", "TaxService=No"});
    CMessageList list(AnyMessage);
    char text[CMessageList::headerSize] = "-";
    for (const std::int32_t bad : {-1, 2}) {
        EXPECT_FALSE(list.ShowMessage(bad, false, FilterByTaxService) ||
                     list.ShouldShowMessage(bad, FilterByTaxService));
        EXPECT_FALSE(list.MarkAsRead(bad) || list.DeleteMessage(bad, true) || list.SetUniqueID(bad, 1));
        EXPECT_NE(list.GetHeader(bad, text, sizeof text), 0);
    }
    // The result is the buffer size required, not the length of the text: page.htm would fit in 15
    // characters, yet 16 are asked for. On failure the buffer keeps its "-".
    EXPECT_EQ(list.GetFileName(0, text, 15), 16);
    EXPECT_EQ(list.GetHeader(0, text, 256), 257);
    EXPECT_STREQ(text, "-");
    // With true as second argument a message that does not apply is held back; with false the same
    // message is shown.
    EXPECT_FALSE(list.ShowMessage(1, true, FilterByTaxService));

    desk.OnPage([](PageDriver& page) { EXPECT_EQ(page.Title(), "Message from the Payroll Service"); });
    EXPECT_TRUE(list.ShowMessage(1, false, FilterByTaxService));
    EXPECT_THAT(desk.pages, ElementsAre(EndsWith("\\Components\\Payroll\\page.htm")));
}

TEST_F(Messages, OnlyListedPagesInsideTheFolderAreDeleted) {
    for (const char* name : {"old.htm", "new.htm", "../x", "sub/y"}) Write(name, "page");
    // The entry for OLD.HTM comes last, so the refused, empty and missing names before it must not
    // end the run. It also matches old.htm despite the case.
    Write("PSDelMsg.dat", "[FileList]\na=..\\x\nb=../x\nc=sub\\y\nd=\ne=gone.htm\nf=OLD.HTM\n");
    CMessageList(AnyMessage).DeleteExpiredMessages();
    EXPECT_FALSE(Exists("old.htm"));
    EXPECT_TRUE(Exists("new.htm") && Exists("../x") && Exists("sub/y"));
}

TEST_F(Messages, PromotionsThatApplyTakeTurns) {
    const std::string promotion = "MessageType=promo\n";
    // Only promotions are numbered in this list: M0 is 0, M2 is 1 and M3 is 2. M2 does not apply,
    // so the turns go between 0 and 2.
    Define({promotion, "", promotion + "TaxService=No", promotion + "FileName=b.htm"});
    CPromoMessageList list;
    list.Init();
    EXPECT_EQ(list.GetUserMessageCount(), 2);
    for (const std::int32_t next : {2, 0, 2}) EXPECT_EQ(list.GetNextIndex(), next);
    // The last index shown is kept in the status file, so it can hold any number. Values outside
    // the list start again at 0, including the largest one, which has no successor.
    for (const char* last : {"-2", "2147483647"}) {
        _UtilWritePrivateProfileString("General", "LastMsg", last, list.GetStatusFilePath(), __FILE__, __LINE__);
        EXPECT_EQ(list.GetNextIndex(), 0) << last;
    }
    EXPECT_EQ(list.GetBrowserString(2),
              "vxw:browser?url=C:\\Components\\Payroll\\b.htm&relativeURL=yes&showToolbar=no&modal=yes");
    EXPECT_EQ(list.GetBrowserString(3), "");

    ASSERT_TRUE(list.DeleteMessage(0, false));
    for (const std::int32_t next : {2, 2}) EXPECT_EQ(list.GetNextIndex(), next);
    ASSERT_TRUE(list.DeleteMessage(2, false));
    EXPECT_EQ(list.GetNextIndex(), 0);
    // Only the call made with no promotion left trips the check, and it still returns 0.
    EXPECT_THAT(log.checks, ElementsAre("GetUserMessageCount() > 0"));
}

TEST_F(Messages, AllShippedOnesLoadAndHaveTheirPage) {
    CMessageList list(AnyMessage);
    // Nothing is defined here, so the list comes from the PSMsg.dat already in the folder. Equal
    // counts mean that none of its definitions was left out.
    EXPECT_EQ(
        to_string(list.GetMessageCount()), ReadSetting("C:\\Components\\Payroll\\PSMsg.dat", "MessageList", "NumMsgs"));
    for (std::int32_t index = 0; index < list.GetMessageCount(); ++index) {
        char page[CMessageList::fileNameSize] = "";
        ASSERT_EQ(list.GetFileName(index, page, sizeof page), 0);
        EXPECT_TRUE(Exists(page)) << page;
    }
}

} // namespace
