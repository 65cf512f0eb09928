// The federal payment page: what is posted, and which page may acknowledge which payment.
#include "efile/eftps.h"

#include "app/example/example.h"
#include "app/host/host.h"
#include "host/companysettings/prefs.h"
#include "host/desk/drivers.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/webpane/browser.h"
#include "service/putils.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

constexpr char acknowledgement[] = "<p>Thank you <b EFTPSACK=\"\">270-1</b><i EFTPSACK=\"\">other</i>";

class FederalPayment : public BakeryTest {
public:
    FederalPayment() {
        WriteFile("VXData.ini", "[Addresses]\nEFTPSPage=https://pay.test/eftps\n");
        desk.OnPage([this](PageDriver& page) { m_shown = &page; });
    }

    static TransTag Payment(std::uint32_t record, std::initializer_list<SpecialPayItem> taxes = {}) {
        TransTag payment;
        payment.SetRecNum(record);
        payment.AddTarget().SetAllAmounts(BalFromCents(-123450));
        payment.GetMaster()->SetDate(MakeDateFromString("03/04/2025"));
        for (const SpecialPayItem tax : taxes) payment.AddTarget().SetPayItem(CCPayItem().FindSpecialPayItem(tax));
        return payment;
    }

    PageDriver& Open(TransTag payment) {
        EXPECT_EQ(CEFTPSPayment().Send(&payment), S_OK);
        host::RunMessages();
        return *m_shown;
    }

    bool IsSent(std::uint32_t record) {
        desk.AllowBoxes();
        TransTag payment = Payment(record);
        const std::size_t windows = VXWebBrowser::OpenWindows().size(), boxes = desk.boxes.size();
        const bool opens = CEFTPSPayment().Send(&payment) == S_OK;
        EXPECT_EQ(VXWebBrowser::OpenWindows().size(), windows + opens);
        if (opens) VXWebBrowser::OpenWindows().back()->Close();
        return desk.boxes.size() != boxes; // the user is shown the confirmation
    }

private:
    PageDriver* m_shown = nullptr;
};

TEST_F(FederalPayment, IsPostedAsAForm) {
    PrefGetPrefHandle()->SetLegalName("Rye & Co");
    PrefGetPrefHandle()->SetEmpID("12-3456789");
    PageDriver& page = Open(Payment(1, {FederalUnemployment, FederalWithholding}));
    EXPECT_EQ(page.Address(), "https://pay.test/eftps");
    EXPECT_EQ(
        page.Body(), "LegalName=Rye+%26+Co&EmpID=12-3456789&TaxType=941&PaymentDate=03%2F04%2F2025&Amount=%241234.50");
    EXPECT_THAT(Open(Payment(2, {MedicareCompany, FederalUnemployment})).Body(), HasSubstr("TaxType=940&"));
    TransTag minor = Payment(3, {FederalWithholding});
    minor.GetTarget(1)->SetMinorPayItem(1);
    EXPECT_THAT(Open(minor).Body(), HasSubstr("TaxType=Unknown&"));
}

TEST_F(FederalPayment, IsAcknowledgedOnlyByItsOwnPageAndNotOfferedAgain) {
    StopClockAt(MakeDateFromString("03/04/2025"));
    PageDriver& first = Open(Payment(1));
    PageDriver& second = Open(Payment(2));
    Open(Payment(3)).Close();
    first.Ready("<p>Enter your PIN");
    EXPECT_FALSE(IsSent(1));
    first.Ready(acknowledgement);
    EXPECT_TRUE(IsSent(1));
    EXPECT_EQ(desk.boxes.back().text,
              "This EFTPS payment was sent on 03/04/2025 12:00:00\n\nThe confirmation number is 270-1");

    for (const char* foreign : {"https://pay.test.evil.test/", "https://pay.test@evil.test/", "http://pay.test/"}) {
        second.GoTo(foreign);
        second.Ready(acknowledgement);
        EXPECT_FALSE(IsSent(2)) << foreign;
    }
    second.GoTo("https://PAY.test/done");
    second.Ready(acknowledgement);
    EXPECT_TRUE(IsSent(2));
    EXPECT_FALSE(IsSent(3));

    Open(Payment(0)).Ready(acknowledgement);
    EXPECT_FALSE(IsSent(0)); // another unsaved payment

    host::CloseCompany();
    example::MakeGarage(":memory:");
    EXPECT_FALSE(IsSent(1));
}

TEST_F(FederalPayment, HasOnePageAtATime) {
    TransTag payment = Payment(1);
    PageDriver& page = Open(payment);
    EXPECT_EQ(CEFTPSPayment().Send(&payment), S_FALSE);
    EXPECT_EQ(VXWebBrowser::OpenWindows().size(), 1u);
    page.Close();
    EXPECT_EQ(CEFTPSPayment().Send(&payment), S_OK);
}

TEST_F(FederalPayment, FailsWithoutAPaymentAWindowOrASecureAddress) {
    TransTag payment = Payment(1);
    EXPECT_FALSE(SendEFTPSPayment(nullptr));
    VXWebBrowser::SetFault(VXWebBrowser::Fault::NotCreated);
    EXPECT_FALSE(SendEFTPSPayment(&payment));
    VXWebBrowser::SetFault(VXWebBrowser::Fault::None);
    WriteFile("VXData.ini", "[Addresses]\nEFTPSPage=http://pay.test/eftps\n");
    EXPECT_EQ(CEFTPSPayment().Send(&payment), E_FAIL);
    EXPECT_TRUE(VXWebBrowser::OpenWindows().empty());
}

} // namespace
