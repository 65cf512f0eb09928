#include "efile/eftps.h"

#include "foundation/addresses.h"
#include "foundation/companyfileid.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/format.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/clocktime.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/webpane/browser.h"
#include "host/windows/webaddress.h"
#include "service/putils.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

namespace {

constexpr std::uint32_t browserStyle = 32512;
constexpr std::int32_t browserPosition = 8;

using PaymentKey = std::pair<std::string, std::uint32_t>; // company file and transaction

struct PendingPayment {
    PaymentKey payment;
    std::string host; // only its pages can acknowledge
};

struct Confirmation {
    std::uint32_t time = 0;
    std::string number;
};

std::map<const VXWebBrowser*, PendingPayment> pendingPayments;
std::map<PaymentKey, Confirmation> sentPayments;

const StateReset stateReset([] {
    pendingPayments.clear();
    sentPayments.clear();
});

// The last line with a federal tax decides.
const char* TaxTypeOf(const TransTag& payment) {
    const char* type = "Unknown";
    for (std::int32_t i = 0; i <= payment.GetNumTargets(); ++i) {
        const TargType& line = *payment.GetTarget(i);
        const CCPayItem item = line.GetPayItem();
        if (line.GetMinorPayItem() || !item.IsValid() || item.GetPayItemType() != FederalTaxItem) continue;
        type = item.GetSpecial() >= MedicareCompany && item.GetSpecial() <= FederalWithholding ? "941" : "940";
    }
    return type;
}

// Returns nothing if the company's or the payment's data cannot be read.
std::optional<std::string> FormDataOf(const TransTag& payment) {
    const PrefsTag* const prefs = PrefGetPrefHandle();
    const TargType* const first = payment.GetTarget(0);
    if (!prefs || !first) return {};
    const auto encoded = [](const Util::TString& value) { return URLEncode(value.c_str(), true); };
    const ReadWatch reads;
    std::string form = "LegalName=" + encoded(prefs->GetLegalName());
    form += "&EmpID=" + encoded(prefs->GetEmpID());
    form += std::string("&TaxType=") + TaxTypeOf(payment);
    form += "&PaymentDate=" + encoded(DateToString(first->GetDate(), FourDigitYear));
    form += "&Amount=" + encoded(Util::FormatText("$%.2f", std::fabs(Bal2Double(first->GetAmount()))));
    if (reads.Failed()) return {};
    return form;
}

std::optional<std::string> AcknowledgementIn(VXWebBrowser& window) {
    HtmlDocument* document = nullptr;
    if (FAILED(window.GetHTMLDocument(document)) || !document) return {};
    for (const HtmlElement& element : document->Elements()) {
        if (element.Attribute("EFTPSACK")) return element.InnerText();
    }
    return {};
}

} // namespace

std::int32_t CEFTPSPayment::Send(TransTag* payment) {
    if (!payment) return E_FAIL;
    const PaymentKey key{CompanyFileId(), payment->GetMaster()->GetRecNum()};
    if (const auto sent = sentPayments.find(key); sent != sentPayments.end()) {
        VXInfoMsgO(
            {HERE}, "This EFTPS payment was sent on " + DateAndTimeToString(sent->second.time, FourDigitYear).str() +
                        "\n\nThe confirmation number is " + sent->second.number);
        return S_FALSE;
    }
    const auto isOpen = [&](const auto& window) { return window.second.payment == key; };
    if (std::ranges::any_of(pendingPayments, isOpen)) return S_FALSE; // on two pages it could be paid twice
    const std::string address = AddressSetting("EFTPSPage");
    const std::string host = HttpsHostOf(address);
    const std::optional<std::string> form = FormDataOf(*payment);
    if (host.empty() || !form) return E_FAIL;

    auto* const window =
        new VXWebBrowser(GetVXWinInstance(), browserStyle, OnEFTPSBrowserEvent, 0, browserPosition, false, 0);
    if (!window) return E_FAIL;
    if (window->StartBrowsing(address, VXWebBrowser::AnySize, VXWebBrowser::AnySize, 0, 0, 0) != S_OK ||
        window->NavigateEx(address, "Content-type: application/x-www-form-urlencoded\n\n", *form) != S_OK) {
        window->Close();
        return E_FAIL;
    }
    if (key.second != 0) pendingPayments[window] = {key, host}; // all unsaved payments have the number 0
    return S_OK;
}

std::uint8_t SendEFTPSPayment(TransTag* payment) { return SUCCEEDED(CEFTPSPayment().Send(payment)); }

std::int32_t OnEFTPSBrowserEvent(std::int32_t event, const std::string&, VXWebBrowser* window) {
    const auto pending = pendingPayments.find(window);
    if (pending == pendingPayments.end()) return BrowserReply::Continue;
    if (event == BrowserEvent::Closing) {
        pendingPayments.erase(pending);
    } else if (event == BrowserEvent::DocumentReady && HttpsHostOf(window->GetAddress()) == pending->second.host) {
        if (const std::optional<std::string> number = AcknowledgementIn(*window)) {
            sentPayments.emplace(pending->second.payment, Confirmation{GetVXSystemTime(), *number});
            pendingPayments.erase(pending);
        }
    }
    return BrowserReply::Continue;
}

bool ShouldEnableEFTPSPayment() { return false; }
