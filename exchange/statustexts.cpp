#include "exchange/statustexts.h"

#include "resources/texts/status.h"

#include <algorithm>
#include <span>

namespace {

struct Row {
    std::int32_t number;
    TextId logged;
    TextId shown;
};

constexpr Row steps[] = {
    {PSStepConnect, text::LogStepOpening, {}},           {PSStepConnected, text::LogStepConnected, {}},
    {PSStepPostRequest, text::LogStepSending, {}},       {PSStepReadReply, text::LogStepReceiving, {}},
    {PSStepBuildRequest, text::LogStepBuilding, {}},     {PSStepParseReply, text::LogStepParsing, {}},
    {PSStepProcessResponses, text::LogStepApplying, {}}, {PSStepAbort, text::LogStepStopping, {}},
};

constexpr Row kinds[] = {
    {PSKindNetwork, text::LogKindNetwork, text::NetworkHeading},
    {PSKindReply, text::LogKindReply, text::ReplyHeading},
    {PSKindRequest, text::LogKindRequest, text::RequestHeading},
    {PSKindSignOn, text::LogKindSignOn, text::SignOnHeading},
    {PSKindConfirmation, text::LogKindConfirmation, text::ConfirmationHeading},
    {PSKindPayrollData, text::LogKindUpload, text::UploadHeading},
    {PSKindServiceData, text::LogKindDownload, text::DownloadHeading},
    {PSKindEnrollment, text::LogKindEnrollment, text::EnrollmentHeading},
    {PSKindResponses, text::LogKindResponses, text::ResponsesHeading},
    {PSKindServiceIDs, text::LogKindServiceIDs, text::ServiceIDsHeading},
    {PSKindServiceStatus, text::LogKindServiceStatus, text::ServiceStatusHeading},
    {PSKindExchange, text::LogKindExchange, text::ExchangeHeading},
    {13, text::LogKindOther13, text::Other13Heading},
    {PSKindGateway, text::LogKindGateway, text::GatewayHeading},
    {15, text::LogKindOther15, text::Other15Heading},
    {PSKindVendorPayments, text::LogKindVendorPayments, text::VendorPaymentsHeading},
    {17, text::LogKindOther17, text::Other17Heading},
};

constexpr Row codes[] = {
    {PSStatSuccess, text::LogSuccess, text::ExchangeComplete},
    {PSStatSuccessWithText, text::LogSuccessWithDetails, text::ExchangePartlyComplete},
    {PSStatStarted, text::LogNotFinished, text::ExchangeNotFinished},
    {4, text::LogNetworkStatus3, text::CheckConnection},
    {5, text::LogNetworkStatus12, text::InternetNotUsable},
    {6, text::LogNetworkStatus11, text::InternetNotUsable},
    {7, text::LogNetworkStatus25, text::InternetNotUsable},
    {PSStatBadAddress, text::LogBadAddress, text::ConnectionNotUsable},
    {PSStatNoConnection, text::LogNoConnection, text::ServiceUnreachable},
    {10, text::LogNetworkStatus2, text::CheckConnection},
    {11, text::LogNetworkStatus5, text::AddressNotFound},
    {12, text::LogNetworkStatus1, text::CheckConnection},
    {PSStatReplyBroken, text::LogReplyBrokeOff, text::ServiceUnreachable},
    {14, text::LogNetworkStatus13, text::ServiceTimedOut},
    {15, text::LogNetworkStatus4, text::ServiceUnreachable},
    {16, text::LogNetworkStatus17, text::InternetNotUsable},
    {17, text::LogNetworkStatus9, text::ServiceUnreachable},
    {18, text::LogNetworkStatus7, text::SecureConnectionFailed},
    {19, text::LogNetworkStatus14, text::CertificateExpired},
    {20, text::LogNetworkStatus15, text::CertificateOfOtherAddress},
    {21, text::LogNetworkStatus6, text::AddressNotFound},
    {22, text::LogNetworkStatus28, text::ConnectionNeedsSignIn},
    {23, text::LogNetworkStatus21, text::ConnectionNotUsable},
    {24, text::LogNetworkStatus23, text::ConnectionNotUsable},
    {25, text::LogNetworkStatus19, text::ConnectionNotUsable},
    {26, text::LogNetworkStatus18, text::ConnectionNotUsable},
    {27, text::LogNetworkStatus20, text::ConnectionNotUsable},
    {28, text::LogNetworkStatus22, text::ConnectionNotUsable},
    {PSStatServerRefused, text::LogRefusedByServer, text::DataNotAccepted},
    {30, text::LogNetworkStatus29, text::ConnectionFailed},
    {31, text::LogNetworkStatus24, text::InternetNotUsable},
    {PSStatAborted, text::LogStopped, text::ExchangeStopped},
    {PSStatUnknownNetError, text::LogUnknownNetworkStatus, text::ConnectionFailed},
    {PSStatGatewayRefusedRequest, text::LogGatewayRefusedRequest, text::RequestRefused},
    {PSStatGatewayRejectedClient, text::LogGatewayRejectedClient, text::VersionRefused},
    {PSStatGatewayError, text::LogGatewayFailed, text::CannotConnect},
    {PSStatReplyNotOfx, text::LogReplyUnreadable1, text::ReplyDamaged},
    {PSStatReplyCutOff, text::LogReplyUnreadable2, text::ReplyDamaged},
    {PSStatParseNoMemory, text::LogInternalFailure, text::DataNotPrepared},
    {PSStatReplyStrayEndTag, text::LogReplyUnreadable4, text::ReplyDamaged},
    {PSStatReplyBadValue, text::LogReplyUnreadable5, text::ReplyDamaged},
    {42, text::LogReplyUnreadable6, text::DataNotPrepared},
    {PSStatIncompleteReply, text::LogReplyIncomplete, text::ReplyDamaged},
    {PSStatUnknownParseError, text::LogNotFinished, text::ExchangeNotFinished},
    {PSStatBuildNoMemory, text::LogInternalFailure, text::DataNotPrepared},
    {PSStatBuildUnknownTag, text::LogRequestNotBuilt2, text::InternetNotUsable},
    {PSStatBuildFailed, text::LogRequestNotBuilt3, text::DataNotPrepared},
    {PSStatUnknownBuildError, text::LogNotFinished, text::ExchangeNotFinished},
    {PSStatNotProcessed, text::LogReplyNotApplied, text::DataNotSaved},
    {PSStatFileNotChanged, text::LogFileNotChanged, text::FileNotChanged},
    {PSStatCancelled, text::LogCancelled, text::ExchangeStopped},
    {PSStatUnexpectedResponse, text::LogUnexpectedResponse, text::UnknownResponse},
    {PSStatNoResponse, text::LogNoResponse, text::NoResponse},
    {PSStatNotPrepared, text::LogInternalFailure, text::DataNotPrepared},
    {PSStatClockNotSet, text::LogClockNotAccepted, text::ClockIsWrong},
    {PSStatDateOutOfTolerance, text::LogStartDateNotAccepted, text::CheckStartDate},
    {PSStatUserIDInUse, text::LogOfx15501, text::UserIDInUse},
    {PSStatPinLocked, text::LogOfx15502, text::PinLocked},
    {PSStatSignOnRefused, text::LogSignOnRefused, text::PinWrong},
    {PSStatRequestRefused, text::LogOfxError, text::RequestNotUsable},
    {PSStatInvalidAccount, text::LogOfx2001, text::BankAccountInvalid},
    {PSStatAccountError, text::LogOfx2002, text::BankAccountProblem},
    {PSStatAccountNotFound, text::LogOfx2003, text::BankAccountNotFound},
    {PSStatAccountClosed, text::LogOfx2004, text::BankAccountClosed},
    {PSStatAccountNotAuthorized, text::LogOfx2005, text::BankAccountNotAllowed},
    {PSStatDateTooEarly, text::LogOfx2014, text::DateTooEarly},
    {PSStatDateTooLate, text::LogOfx2015, text::DateTooLate},
    {PSStatAlreadyPaid, text::LogOfx2016, text::PaymentAlreadyMade},
    {PSStatAlreadyCancelled, text::LogOfx2017, text::PaymentAlreadyCancelled},
    {PSStatUnknownRecord, text::LogOfx2018, text::RecordUnknown},
    {PSStatInvalidDate, text::LogOfx2020, text::DateInvalid},
    {PSStatVersionTooOld, text::LogOfx2021, text::VersionTooOld},
    {PSStatTokenRefused, text::LogNoSyncToken, text::NoSyncToken},
    {PSStatRefusal3002, text::LogOfx3002, text::RequestRefused3002},
    {PSStatRefusal3003, text::LogOfx3003, text::RequestRefused3003},
    {PSStatRefusal3004, text::LogOfx3004, text::RequestRefused3004},
    {PSStatRefusal3005, text::LogOfx3005, text::RequestRefused3005},
    {PSStatRefusal3001, text::LogOfx3001, text::RequestRefused3001},
    {PSStatNoUserID, text::LogNoUserID, text::NoUserID},
    {PSStatEnrollmentRefused, text::LogEnrollmentRefused, text::SignUpRefused},
    {PSStatCompanyInfoNotApplied, text::LogCompanyNotApplied, text::CompanyNotUpdated},
    {PSStatPayrollItemsNotApplied, text::LogItemsNotApplied, text::ItemsNotUpdated},
    {PSStatEmployeesNotApplied, text::LogEmployeesNotApplied, text::EmployeesNotUpdated},
    {PSStatPaychecksNotApplied, text::LogPaychecksNotApplied, text::PaychecksNotUpdated},
    {PSStatTimeOffNotApplied, text::LogSickVacationNotApplied, text::SickVacationNotUpdated},
    {PSStatPayrollTxsNotApplied, text::LogTransactionsNotApplied, text::TransactionsNotUpdated},
    {PSStatNamesNotResolved, text::LogNamesNotResolved, {}},
    {PSStatNeedsSingleUser, text::LogMultiUserMode, text::SendInSingleUserMode},
    {PSStatRecordsLocked, text::LogRecordsLocked, {}},
    {91, text::LogCode91, text::ExchangeFailedTryLater},
    {92, text::LogCode92, text::ExchangeFailedCallSupport},
    {PSStatVendorPaymentsSent, {}, text::VendorPaymentsSent},
    {PSStatVendorPaymentsRefused, {}, text::VendorPaymentsNotAccepted},
    {PSStatVendorPaymentsFailed, {}, text::VendorPaymentsUnanswered},
    {PSStatVendorPaymentsNotSaved, {}, text::VendorPaymentsNotSaved},
    {PSStatVendorRefusal292, {}, text::VendorPaymentsRefused292},
    {PSStatVendorRefusal293, {}, text::VendorPaymentsRefused293},
    {PSStatPinAccepted, {}, text::PinAccepted},
};

StatusTexts Find(std::span<const Row> rows, std::int32_t number) {
    const auto row = std::ranges::find(rows, number, &Row::number);
    return row == rows.end() ? StatusTexts{} : StatusTexts{row->logged, row->shown};
}

} // namespace

StatusTexts TextsOfStep(PSStatDesc step) { return Find(steps, step); }
StatusTexts TextsOfKind(PSStatErrKind kind) { return Find(kinds, kind); }
StatusTexts TextsOfCode(PSStatErrCode code) { return Find(codes, code); }
