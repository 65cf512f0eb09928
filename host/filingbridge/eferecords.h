#pragma once
// The requests and responses of the e-file engine. Requests hold tax IDs, bank numbers and form data: never log them.
#include "host/companysettings/signins.h"
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"
#include "host/filingbridge/adapter.h"
#include "host/hostbase/dates.h"

#include <cstdint>

#pragma GCC visibility push(default)

// --- requests

struct IEFPServiceCredentialsAdapter : FileAndPayComAdapter {
    Util::TString application1, applicationVersion, subscriptionId, serviceKey, employerId, application2;
    Util::TString legalName, email;
};

struct IEFPSubcategoryAdapter : FileAndPayComAdapter {
    Util::TString taxLaw;
    BalType amount, wageBase;
    Util::TString itemName;
};
using IEFPSubcategoryListAdapter = FileAndPayList<IEFPSubcategoryAdapter>;

struct IEFPBankAccountAdapter : FileAndPayComAdapter {
    bool checking = false;
    Util::TString accountNumber, routingNumber, companyName;
    bool flag = false; // true in every request that is sent
    Util::TString accountName;
};

struct IEFPPaymentInformationAdapter : FileAndPayComAdapter {
    BalType amount, total;
};

struct IEFPContactInformationAdapter : FileAndPayComAdapter {
    Util::TString name, address, city, state, zip, phone, email;
};

struct IEFPPaymentAdapter : FileAndPayComAdapter {
    struct Period {
        bool present = false;
        DateType32 start, end;
    };

    HRESULT CreateSubcategory(IEFPSubcategoryAdapter& out) const;

    Util::TString jurisdiction, recordName, paymentText, rulesId, rulesCode2;
    Util::TString transactionNumber; // the client filing ID
    DateType32 checkDate;
    Util::TString companyTaxId, rulesCode3, legalName;
    Period period;
    Util::TString checkReference;
    BalType amount;
    Util::TString reasonKey, reasonCode;
    std::uint32_t paymentNumber = 0;
    IEFPSubcategoryListAdapter subcategories;
    IEFPBankAccountAdapter bankAccount;
    IEFPPaymentInformationAdapter paymentInformation;
    IEFPContactInformationAdapter companyContact, taxFormContact;
};

struct IEFPFilingAdapter : FileAndPayComAdapter {
    Util::TString agencyText1, agencyText2, rulesId, frequency; // empty for W-2 forms
    Util::TString clientFilingId, firstText, filingNumber, secondText;
    DateType32 periodStart, periodEnd;
    ByteArray formData;
};

// --- responses

struct IEFPTransactionAckAdapter : FileAndPayComAdapter {
    Util::TString number;
};
using IEFPTransactionAckListAdapter = FileAndPayList<IEFPTransactionAckAdapter>;

struct IEFPTransactionErrorAdapter : FileAndPayComAdapter {
    Util::TString code, message, helpText;
};
using IEFPTransactionErrorListAdapter = FileAndPayList<IEFPTransactionErrorAdapter>;

enum EfeTransactionType : std::int32_t {
    EfeSynchronize = 0, // only in requests
    EfePayment = 1,
    EfeFiling = 2,
    EfePaymentAndFiling = 4,
    EfeW2 = 5,
};

struct IEFPTransactionResponseAdapter : FileAndPayComAdapter {
    std::int32_t type = 0;        // an EfeTransactionType
    Util::TString clientFilingId; // a decimal number
    std::int32_t efeFilingId = 0;
    std::int32_t efeToken = 0;
    Util::TString status;
    std::uint32_t serverTime = 0; // in seconds
    IEFPTransactionAckListAdapter acks;
    IEFPTransactionErrorListAdapter errors;
};
using IEFPTransactionResponseListAdapter = FileAndPayList<IEFPTransactionResponseAdapter>;

struct IEFPTransactionCredRespListAdapter : FileAndPayComAdapter {
    // Null unless the engine has responded.
    const void* GetIEFPTransactionCredRespListPtr() const { return received ? this : nullptr; }

    bool received = false;
    IEFPTransactionResponseListAdapter responses;
    bool remember = true;
    IEFPAgencyCredentialsAdapter agencyCredentials; // as the engine used them
};

namespace LiabilityPayment {

enum EFPHistoryType : std::int32_t { EFPHistoryFiling = 1, EFPHistoryPayment = 2 };

enum EFPStatus : std::int32_t {
    EFPSent,      // no response has been applied yet
    EFPSubmitted, // the engine has taken it
    EFPRejected,
    EFPAcknowledged, // by the agency
};

struct EFPStatusStringMap {
    static const Util::TString* GetkStrs(); // indexed by EFPStatus
};
inline const Util::TString& EFPStatusText(EFPStatus status) { return EFPStatusStringMap::GetkStrs()[status]; }

// Describes a status to the user. An unknown status is returned as it is.
Util::TString EFPGetStatusMessage(const Util::TString& status);

} // namespace LiabilityPayment

#pragma GCC visibility pop
