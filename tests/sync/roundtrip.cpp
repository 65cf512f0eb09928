// The bakery sends its whole year, a file without payroll recovers it, and that file sends it to an empty service.
#include "exchange/queueguard.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitemsearch.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/storehost/companyfile.h"
#include "service/derozurirav.h"
#include "service/psids.h"
#include "service/psmark.h"
#include "service/psrecords.h"
#include "service/servicestates.h"
#include "tests/sync/stores.h"
#include "tests/sync/withlocalservice.h"

namespace {

using namespace withservice;

// clang-format off
const std::set<std::string> lostInTheFile{
    // The recovered records are new ones.
    "name.created", "name.modified", "pay_item.created", "pay_item.modified", "trans.timeStamp", "trans.modTime",
    // An upload does not carry these, and the legal address only before the tax service is active.
    "preferences.CompanyName", "preferences.Addr1", "preferences.City", "preferences.State", "preferences.Zip",
    "preferences.PhoneNum", "preferences.EmailAddress", "preferences.StrtAddrEnabled", "preferences.WarnDupCheck",
    "preferences.AddressLines",
    "preferences.LegalAddr1", "preferences.LegalCity", "preferences.LegalState", "preferences.LegalZip",
    "preferences.PsTaxFormContact", "preferences.PsTaxFormPhone",
    "payroll_preferences.PrincipalName", "payroll_preferences.TaxPaymentFrequency",
    "pay_item.state", // of a local tax without a locality of its own
    "line.position", "line.isBeginBal",
    "line.rate",     // of a salary
    "line.payClass", // on the main line of a payment
    "line.name",     // on the lines of an adjustment; its main line has the employee
    // A download does not apply these, and the contact only when a remote switch allows it.
    "payroll_preferences.Contact", "employee.UseDirDep",
    // A download fills these in where the bakery has left them empty.
    "employee.SickAccrualType", "employee.VacAccrualType", "employee.TimeCardState",
    "pay_item.state_id", "line.cleared", "line.hasPayItem", "line.memo", "line.ytdBefore", "line.ytdBefore_state"};

// These follow from the list above.
const std::set<std::string> lostAtTheService{
    "EMPMOD.VXUNIQUEID", "EMPMOD.CREATETIMESTAMP", "EMPMOD.MODTIMESTAMP",
    "PITEMMOD.VXUNIQUEID", "PITEMMOD.CREATETIMESTAMP", "PITEMMOD.MODTIMESTAMP",
    "PAYCHKMOD.VXUNIQUEID", "PAYCHKMOD.CREATETIMESTAMP", "PAYCHKMOD.MODTIMESTAMP",
    "PAYROLLTXMOD.VXUNIQUEID", "PAYROLLTXMOD.CREATETIMESTAMP", "PAYROLLTXMOD.MODTIMESTAMP",
    "COINFOMOD.CONTACT.CONTACTFIRSTNAME", "COINFOMOD.CONTACT.CONTACTLASTNAME", "COINFOMOD.CONTACT.CONTACTTITLE",
    "COINFOMOD.CONTACT.EMAIL", "COINFOMOD.CONTACT.PHONE",
    "PAYROLLTXMOD.CLEARED",
    "PAYCHKMOD.ADJUSTMENTLINE.QUANTITY"}; // "0.00" becomes "0"
// clang-format on

// Each service withdraws for the newest payroll. The first one's withdrawal also goes to the second as a payment, with
// the empty elements of an upload added.
void DropWithdrawals(const stores::Records& first, stores::Records& second) {
    const auto isWithdrawal = [](const auto& record) {
        return record.first.starts_with("PAYROLLTXMOD") && !record.second.contains("PAYROLLTXMOD.VXUNIQUEID");
    };
    std::erase_if(second, isWithdrawal);
    for (const auto& record : first) {
        if (!isWithdrawal(record)) continue;
        std::erase_if(second[record.first], [&](const auto& field) { return !record.second.contains(field.first); });
    }
}

void ExpectOnly(const std::set<std::string>& lost, const stores::Records& first, const stores::Records& second) {
    const auto differences = stores::Differences(first, second);
    for (const auto& [field, example] : differences) {
        if (!lost.contains(field)) ADD_FAILURE() << field << " differs in " << example;
    }
    for (const std::string& field : lost) EXPECT_TRUE(differences.contains(field)) << field << " comes back";
}

class RoundTrip : public WithLocalService {
public:
    static constexpr std::int32_t payDates = 24;

    RoundTrip() : WithLocalService(Plan::TaxService, {8, payDates, {12, 23, 2025}}) { SetDay({12, 16, 2025}); }

    // Sends everything as a company's first upload does.
    void SendWholeYear() {
        ASSERT_TRUE(ResetTokenAndServerNextIDs());
        RunSql("UPDATE employee SET ToSend = 1");
        RunSql("UPDATE pay_item SET to_send = 1 WHERE service_id > 0");
        RunSql("UPDATE trans SET payrollEverSent = 0");
        ASSERT_TRUE(MarkPayrollServiceTxs(GetSystemDate(), nullptr, false, false, KeepEverSent));
        ASSERT_TRUE(GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(true));
        const QueueGuard queue(OstrelTransfer);
        ASSERT_TRUE(queue->PSSendUpdateAndDataRequests(false, false, false, false, true, {10, 1, 2025}))
            << testing::PrintToString(desk.Texts());
    }

    // The books have the bakery's bank account, vendors and class, but nothing of its payroll.
    void MakeFileWithoutPayroll() {
        const Texts vendors =
            Rows("SELECT name FROM name WHERE name NOT LIKE 'Halvern%' AND type = " + std::to_string(VendorName));
        host::CloseCompany();
        CompanyFile::Create(Path("recovered"), "Rosa");
        StoreUser({.name = "Rosa", .owner = true, .admin = true});
        const auto add = [](auto record, const std::string& name, auto... type) {
            record.SetName(name);
            (record.SetType(type), ...);
            record.WriteToDisk(WriteNew);
        };
        add(CAccnt(CAccnt::newRecord), "Checking", BankAccount);
        add(CClass(CClass::newRecord), "Shop");
        for (const std::string& name : vendors) add(CName(CName::newRecord), name, VendorName);
        PrefGetPrefHandle()->SetUseClasses(1);
        ASSERT_TRUE(PrefsWriteAll(PrefGroupCompany));
        Open("recovered");
    }

    void Recover() {
        SetServiceKey(example::bakerySubscription.key, example::bakerySubscription.subtype);
        const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
        LockReturnInfoType lock;
        char id[32] = {};
        userId.copy(id, sizeof id - 1);
        ASSERT_EQ(record->AcquireLock(&lock), 0);
        record->SetEsWendraUserID(id);
        ASSERT_EQ(record->Write(), 0);
        ASSERT_TRUE(SetDefaultServerIDs(true));
        SetStartupPayItem(0);
        CreatePayrollServiceVendor();
        ASSERT_TRUE(PSSendUpdateRequestOnly(false, true, true)) << testing::PrintToString(desk.Texts());
        PrefGetPrefHandle()->SetPayrollSetting(PayrollOn);
        ASSERT_TRUE(PrefsWriteAll(PrefGroupCompany));
    }
};

TEST_F(RoundTrip, BothFilesAndBothAccountsAgreeFieldByField) {
    staff.StartTaxService("2025-12-10");
    ASSERT_NO_FATAL_FAILURE(SendWholeYear());
    ASSERT_EQ(Number("SELECT count(DISTINCT date) FROM trans WHERE view = 20 AND onlineState = 2"), payDates);
    EXPECT_EQ(Rows("SELECT view FROM trans WHERE onlineState <> 2"), Texts{std::to_string(TVIEW_DEPOSIT)})
        << "the owner's money";
    const stores::Records original = stores::OfFile();

    MakeFileWithoutPayroll();
    ASSERT_NO_FATAL_FAILURE(Recover());
    EXPECT_TRUE(BothServicesAreActive());
    EXPECT_FALSE(host::PayrollWaits());
    ExpectOnly(lostInTheFile, original, stores::OfFile());

    host::LocalService empty((Folder() / "empty").string());
    SetCatalogue("DirectDeposit", "DDEmpPayUrl", empty.Address());
    ASSERT_NO_FATAL_FAILURE(SendWholeYear());
    stores::Records first = stores::OfAccount(AccountPath()), second = stores::OfAccount(AccountPath("empty"));
    DropWithdrawals(first, second);
    ExpectOnly(lostAtTheService, first, second);
}

} // namespace
