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
    {1, text::LogStepOpening, {}},   {2, text::LogStepConnected, {}}, {3, text::LogStepSending, {}},
    {4, text::LogStepReceiving, {}}, {5, text::LogStepBuilding, {}},  {6, text::LogStepParsing, {}},
    {7, text::LogStepApplying, {}},  {8, text::LogStepStopping, {}},
};

constexpr Row kinds[] = {
    {1, text::LogKindNetwork, text::NetworkHeading},
    {2, text::LogKindReply, text::ReplyHeading},
    {3, text::LogKindRequest, text::RequestHeading},
    {4, text::LogKindSignOn, text::SignOnHeading},
    {5, text::LogKindConfirmation, text::ConfirmationHeading},
    {6, text::LogKindUpload, text::UploadHeading},
    {7, text::LogKindDownload, text::DownloadHeading},
    {8, text::LogKindEnrollment, text::EnrollmentHeading},
    {9, text::LogKindResponses, text::ResponsesHeading},
    {10, text::LogKindServiceIDs, text::ServiceIDsHeading},
    {11, text::LogKindServiceStatus, text::ServiceStatusHeading},
    {12, text::LogKindExchange, text::ExchangeHeading},
    {13, text::LogKindOther13, text::Other13Heading},
    {14, text::LogKindGateway, text::GatewayHeading},
    {15, text::LogKindOther15, text::Other15Heading},
    {16, text::LogKindVendorPayments, text::VendorPaymentsHeading},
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
    {8, text::LogBadAddress, text::ConnectionNotUsable},
    {9, text::LogNoConnection, text::ServiceUnreachable},
    {10, text::LogNetworkStatus2, text::CheckConnection},
    {11, text::LogNetworkStatus5, text::AddressNotFound},
    {12, text::LogNetworkStatus1, text::CheckConnection},
    {13, text::LogReplyBrokeOff, text::ServiceUnreachable},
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
    {29, text::LogRefusedByServer, text::DataNotAccepted},
    {30, text::LogNetworkStatus29, text::ConnectionFailed},
    {31, text::LogNetworkStatus24, text::InternetNotUsable},
    {PSStatAborted, text::LogStopped, text::ExchangeStopped},
    {33, text::LogUnknownNetworkStatus, text::ConnectionFailed},
    {34, text::LogGatewayRefusedRequest, text::RequestRefused},
    {35, text::LogGatewayRejectedClient, text::VersionRefused},
    {PSStatGatewayError, text::LogGatewayFailed, text::CannotConnect},
    {37, text::LogReplyUnreadable1, text::ReplyDamaged},
    {38, text::LogReplyUnreadable2, text::ReplyDamaged},
    {39, text::LogInternalFailure, text::DataNotPrepared},
    {40, text::LogReplyUnreadable4, text::ReplyDamaged},
    {41, text::LogReplyUnreadable5, text::ReplyDamaged},
    {42, text::LogReplyUnreadable6, text::DataNotPrepared},
    {PSStatIncompleteReply, text::LogReplyIncomplete, text::ReplyDamaged},
    {44, text::LogNotFinished, text::ExchangeNotFinished},
    {45, text::LogInternalFailure, text::DataNotPrepared},
    {46, text::LogRequestNotBuilt2, text::InternetNotUsable},
    {47, text::LogRequestNotBuilt3, text::DataNotPrepared},
    {48, text::LogNotFinished, text::ExchangeNotFinished},
    {PSStatNotProcessed, text::LogReplyNotApplied, text::DataNotSaved},
    {50, text::LogFileNotChanged, text::FileNotChanged},
    {PSStatCancelled, text::LogCancelled, text::ExchangeStopped},
    {PSStatUnexpectedResponse, text::LogUnexpectedResponse, text::UnknownResponse},
    {PSStatNoResponse, text::LogNoResponse, text::NoResponse},
    {PSStatNotPrepared, text::LogInternalFailure, text::DataNotPrepared},
    {55, text::LogClockNotAccepted, text::ClockIsWrong},
    {56, text::LogStartDateNotAccepted, text::CheckStartDate},
    {57, text::LogOfx15501, text::UserIDInUse},
    {58, text::LogOfx15502, text::PinLocked},
    {59, text::LogSignOnRefused, text::PinWrong},
    {60, text::LogOfxError, text::RequestNotUsable},
    {61, text::LogOfx2001, text::BankAccountInvalid},
    {62, text::LogOfx2002, text::BankAccountProblem},
    {63, text::LogOfx2003, text::BankAccountNotFound},
    {64, text::LogOfx2004, text::BankAccountClosed},
    {65, text::LogOfx2005, text::BankAccountNotAllowed},
    {66, text::LogOfx2014, text::DateTooEarly},
    {67, text::LogOfx2015, text::DateTooLate},
    {68, text::LogOfx2016, text::PaymentAlreadyMade},
    {69, text::LogOfx2017, text::PaymentAlreadyCancelled},
    {70, text::LogOfx2018, text::RecordUnknown},
    {71, text::LogOfx2020, text::DateInvalid},
    {72, text::LogOfx2021, text::VersionTooOld},
    {73, text::LogNoSyncToken, text::NoSyncToken},
    {74, text::LogOfx3002, text::RequestRefused3002},
    {75, text::LogOfx3003, text::RequestRefused3003},
    {76, text::LogOfx3004, text::RequestRefused3004},
    {77, text::LogOfx3005, text::RequestRefused3005},
    {78, text::LogOfx3001, text::RequestRefused3001},
    {79, text::LogNoUserID, text::NoUserID},
    {80, text::LogEnrollmentRefused, text::SignUpRefused},
    {81, text::LogCompanyNotApplied, text::CompanyNotUpdated},
    {82, text::LogItemsNotApplied, text::ItemsNotUpdated},
    {83, text::LogEmployeesNotApplied, text::EmployeesNotUpdated},
    {84, text::LogPaychecksNotApplied, text::PaychecksNotUpdated},
    {85, text::LogSickVacationNotApplied, text::SickVacationNotUpdated},
    {86, text::LogTransactionsNotApplied, text::TransactionsNotUpdated},
    {87, text::LogNamesNotResolved, {}},
    {88, text::LogMultiUserMode, text::SendInSingleUserMode},
    {89, text::LogRecordsLocked, {}},
    {91, text::LogCode91, text::ExchangeFailedTryLater},
    {92, text::LogCode92, text::ExchangeFailedCallSupport},
    {93, {}, text::VendorPaymentsSent},
    {94, {}, text::VendorPaymentsNotAccepted},
    {95, {}, text::VendorPaymentsUnanswered},
    {96, {}, text::VendorPaymentsNotSaved},
    {97, {}, text::VendorPaymentsRefused292},
    {98, {}, text::VendorPaymentsRefused293},
    {99, {}, text::PinAccepted},
};

StatusTexts Find(std::span<const Row> rows, std::int32_t number) {
    const auto row = std::ranges::find(rows, number, &Row::number);
    return row == rows.end() ? StatusTexts{} : StatusTexts{row->logged, row->shown};
}

} // namespace

StatusTexts TextsOfStep(PSStatDesc step) { return Find(steps, step); }
StatusTexts TextsOfKind(PSStatErrKind kind) { return Find(kinds, kind); }
StatusTexts TextsOfCode(PSStatErrCode code) { return Find(codes, code); }
