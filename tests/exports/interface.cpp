// Everything that libpayroll exports. Each row uses its subject as a host would, so this file does not compile if a
// public header lacks the declaration, and does not link if the library lacks the symbol.
#include "tests/exports/interface.h"

#include "efile/dd4vfeemanager.h"
#include "efile/efpaudittrail.h"
#include "efile/efpcommunicationmanager.h"
#include "efile/efpexpenses.h"
#include "efile/efpfiling.h"
#include "efile/efpfilingresponse.h"
#include "efile/efppayment.h"
#include "efile/efppaymentandfiling.h"
#include "efile/efppaymentresponse.h"
#include "efile/efppending.h"
#include "efile/efpservicecredentials.h"
#include "efile/efpsynchrequest.h"
#include "efile/efptransaction.h"
#include "efile/efptransactionresponse.h"
#include "efile/eftps.h"
#include "efile/filepaytokenreset.h"
#include "efile/vendordatarequestsummary.h"
#include "efile/vendorpaymenthandler.h"
#include "efile/w2warehousing.h"
#include "exchange/ofxqueue.h"
#include "exchange/ofxtransport.h"
#include "exchange/olsmessagehandler.h"
#include "exchange/olsnonuimessagehandler.h"
#include "exchange/olsuimessagehandler.h"
#include "exchange/onlinepayroll.h"
#include "exchange/payprogd.h"
#include "exchange/payrolldatarequestformatter.h"
#include "exchange/payrolldatarequestsummary.h"
#include "exchange/payrolldataresponseformatter.h"
#include "exchange/payrolldataresponsesummary.h"
#include "exchange/payrolldatawarningformatter.h"
#include "exchange/payrolldatawarningsummary.h"
#include "exchange/payrolllevelhandler.h"
#include "exchange/payrollupdateresponseformatter.h"
#include "exchange/payrollupdateresponsesummary.h"
#include "exchange/payrollwarningmessagehandler.h"
#include "exchange/performancemonitor.h"
#include "exchange/psqueue.h"
#include "exchange/psstat.h"
#include "exchange/reporttext.h"
#include "exchange/summarydata.h"
#include "exchange/summarytextformatter.h"
#include "exchange/vendordataresponseformatter.h"
#include "foundation/brantelhelper.h"
#include "foundation/deletedlogs.h"
#include "foundation/moduleinit.h"
#include "foundation/payrolltracking.h"
#include "foundation/psutils.h"
#include "foundation/selectpayrollform.h"
#include "mapping/cofxtovx.h"
#include "mapping/cvxtoofx.h"
#include "mapping/namedictionaries.h"
#include "rules/editchecks.h"
#include "rules/elemphrcomponent.h"
#include "rules/employeejobtitlefieldmandatehelper.h"
#include "rules/employeemandatoryfieldhelper.h"
#include "rules/latepayments.h"
#include "rules/paycheckrules.h"
#include "rules/restrictiongate.h"
#include "rules/workerscompcommands.h"
#include "rules/workerscompmanager.h"
#include "service/behaviours.h"
#include "service/bpipdmgr.h"
#include "service/constrictor.h"
#include "service/crewlanehelper.h"
#include "service/ddsendhelper.h"
#include "service/derozurirav.h"
#include "service/dumppayrollsubscription.h"
#include "service/enrolment.h"
#include "service/featurestatuschange.h"
#include "service/fileopen.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/genericsubscription.h"
#include "service/hcmhelper.h"
#include "service/identityuserrole.h"
#include "service/newfilebuttons.h"
#include "service/payqueries.h"
#include "service/payrollstatus.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "service/psidshared.h"
#include "service/psmark.h"
#include "service/psmsg.h"
#include "service/psrecords.h"
#include "service/psverify.h"
#include "service/putils.h"
#include "service/reminders.h"
#include "service/servicelevel.h"
#include "service/servicesguide.h"
#include "service/servicesguidefile.h"
#include "service/servicesurlbuilder.h"
#include "service/serviceutils.h"
#include "service/statetaxes.h"
#include "service/statusnotification.h"
#include "service/validate.h"
#include "service/viewdatabuffer.h"
#include "service/waitingpaychecks.h"
#include "sync/employeemodfordobsync.h"
#include "sync/employeenotification.h"
#include "sync/historicalpaychecksmarking.h"
#include "sync/markingrules.h"
#include "sync/nonddhelper.h"
#include "sync/nonddstatehelper.h"
#include "sync/payrollservicehelper.h"
#include "sync/usagereportingpaycheckmarkinghandler.h"
#include "sync/usagereportingvalidator.h"
#include "sync/userdirectedmarking.h"
#include "sync/verifystuckpaychecks.h"
#include "updates/appmessages.h"
#include "updates/codelists.h"
#include "updates/companymessages.h"
#include "updates/copyfile.h"
#include "updates/diskupdate.h"
#include "updates/employeelist.h"
#include "updates/payrollsetupinstaller.h"
#include "updates/payrollsetuplauncher.h"
#include "updates/payrollsetupproxy.h"
#include "updates/paystubstore.h"
#include "updates/taxtableinstall.h"
#include "updates/updatechannels.h"
#include "updates/updatepayrollinfo.h"
#include "updates/upgraderpagemsg.h"
#include "webservices/cloudpreference.h"
#include "webservices/enablesrkviasoaprequest.h"
#include "webservices/ewssoaprequests.h"
#include "webservices/ewssoaprequestsutil.h"
#include "webservices/psppostprocesscontroller.h"
#include "webservices/riskengineservice.h"
#include "webservices/soaprequesthandler.h"
#include "webservices/wendravxcommandfactory.h"
#include "wizards/adjustmentslog.h"
#include "wizards/balancingexports.h"
#include "wizards/empinfo.h"
#include "wizards/hireact.h"
#include "wizards/initialsend.h"
#include "wizards/monthsworked.h"
#include "wizards/othertaxchecks.h"
#include "wizards/paydiag.h"
#include "wizards/payiteminfo.h"
#include "wizards/payrolltotals.h"
#include "wizards/pdfforms.h"
#include "wizards/psapply.h"
#include "wizards/pverify.h"
#include "wizards/statetotals.h"
#include "wizards/taxformreconciler.h"
#include "wizards/taxtracking.h"
#include "wizards/totalsaccumulator.h"
#include "wizards/verifcallbacks.h"
#include "wizards/vertex.h"
#include "wizards/vfywzbas.h"
#include "wizards/wizapply.h"
#include "wizards/ytdverifier.h"

#include <type_traits>
#include <utility>

namespace {

using EmployeeManagement::ServiceLevel;

// Makes the linker resolve the address, also in an optimized build.
template <class T>
void Need(T* address) {
    [[maybe_unused]] T* volatile kept = address;
}

template <class T>
Export Symbol(const char* name, T* address) {
    Need(address);
    return {name, Export::Symbol};
}

// The members that the compiler defines in the host must not call anything that is hidden.
template <class T>
Export Class(const char* name, Export::Kind kind) {
    if constexpr (std::is_default_constructible_v<T>)
        Need(+[] {
            const T object = T();
            static_cast<void>(object);
        });
    if constexpr (std::is_copy_constructible_v<T>) Need(+[](const T& from) { return T(from); });
    if constexpr (std::is_copy_assignable_v<T>) Need(+[](T& to, const T& from) { to = from; });
    if constexpr (std::is_move_assignable_v<T>) Need(+[](T& to, T& from) { to = std::move(from); });
    return {name, kind};
}

} // namespace

#define FUNCTION(name) Symbol(#name, &name)
#define OVERLOAD(name, ...) Symbol<__VA_ARGS__>(#name, &name)
#define OBJECT(name) Symbol(#name, &name)
#define CLASS(name) Class<name>(#name, Export::Class)
#define INLINE_CLASS(name) Class<name>(#name, Export::InlineClass)

// clang-format off
const std::vector<Export> exports = {
    // --- foundation
    CLASS(BrantelHelper), INLINE_CLASS(EmployeeManagement::IDeletedItemsLog), CLASS(CWendraDeletedItemsLog),
    CLASS(CWendraVoidPaycheckLog), FUNCTION(VXPSInitModule), CLASS(UnloadHelper), FUNCTION(SendTrackingEvent),
    FUNCTION(TrackPayrollEvent), FUNCTION(GetNumberEmployees), FUNCTION(GetPrivateProfileStringVX),
    FUNCTION(GetPrivateProfileSectionNamesVX), FUNCTION(PSWriteDebugFlag), FUNCTION(ShowWendraTestRunner),
    CLASS(SelectPayrollForm),

    // --- service
    CLASS(CrewlaneHelper), CLASS(DDSendHelper), CLASS(HcmHelper), FUNCTION(ExistPendingDD4VChecks),
    FUNCTION(NumberOfPendingDD4VChecks), FUNCTION(PrepareQueryForDD4VChecks),
    FUNCTION(PrepareQueryForDD4VBillPaymentChecks), FUNCTION(ExistPendingUsageDataPaychecks),
    FUNCTION(GetEarliestPayrollDate), FUNCTION(GetLatestPayrollDate), FUNCTION(GetTipsIncomeSubjectToTax),
    FUNCTION(HasPayrollBeenUsed), FUNCTION(GetEmployeeCount), FUNCTION(AnyPayrollItemsExist),
    FUNCTION(PSIsOnServiceTaxItem), CLASS(PayrollStatus), FUNCTION(GetSystemDateInPST), FUNCTION(IsItBeyond5pmPST),
    FUNCTION(GetCutoffDateForWarning), FUNCTION(PSNextBusinessDay), FUNCTION(GetOnTaxServiceDate),
    FUNCTION(PSGetLastValidServiceDate), FUNCTION(DateSubjectToTaxService), FUNCTION(PSIsInOnServiceQtr), FUNCTION(TimeOfServiceStart),
    OVERLOAD(PSGetTargDate, DateType32(TargType*)),
    OVERLOAD(PSGetTargDate, DateType32(TViewType, const DateType32&, const DateType32&)), FUNCTION(PSGetAppVerString),
    FUNCTION(WendraIDEverAcked), FUNCTION(WendraTargEverAcked), FUNCTION(WendraTargEverSent),
    FUNCTION(WendraEmployeeIsNew), FUNCTION(WendraPayrollItemIsNew), FUNCTION(WendraIsVoid),
    FUNCTION(PayrollServiceDownloadingData), FUNCTION(IsPSTokenOutOfSynch), FUNCTION(OtherCopyHasNewerPaychecks),
    FUNCTION(PSWarnOutOfSyncToken),
    FUNCTION(PSShouldMarkToSend), FUNCTION(PSMarkToSend), FUNCTION(PSMarkEmpAndTxForPayItem),
    FUNCTION(PSChangeServiceAccount), FUNCTION(CheckForMod), FUNCTION(CreateStateTaxes),
    FUNCTION(VerifyPayrollServiceData), FUNCTION(TestRetrievalOfPaychecks), FUNCTION(PSPromptForLiability),
    FUNCTION(PSPromptForLiabilityWithMissing), FUNCTION(DoPayrollServicesPreferences), FUNCTION(AssembleUniqueID),
    FUNCTION(AlphabetMap), FUNCTION(Bal2TaxTableRate), FUNCTION(Bal2WholeNumber), FUNCTION(Bal2WholeNumberRate),
    FUNCTION(MakeDateFromString), FUNCTION(GetDateTimeStamp), FUNCTION(GetEmpIDDigits), FUNCTION(URLEncode),
    FUNCTION(URLEncodeSignature), FUNCTION(SetValuePairsFromXML), FUNCTION(GetValueFromValuePairs),
    FUNCTION(VXPIsCurrentlyOnline), FUNCTION(CheckRealmUnhealthy), FUNCTION(GetDataXferTimeoutInSeconds),
    FUNCTION(GetSignonTimeoutInSeconds), FUNCTION(GetUsageDataSignonTimeoutInSeconds),
    FUNCTION(GetUsageDataXferTimeoutInSeconds), FUNCTION(GetPayrollTestDate), FUNCTION(GetPsid),
    FUNCTION(IsStateFormsAvailable), FUNCTION(TrackPayrollData), FUNCTION(GetWizardResourceLoader),
    FUNCTION(GetCustomOrDefaultImage), FUNCTION(GetImageFromResource), FUNCTION(IsPrintingBrandedLogoFeatureAvailable),
    FUNCTION(IsPrintingBrandedLogoFeaturePrefEnabled), FUNCTION(HrWarnEmployeeHireOrigHireDates),
    FUNCTION(HrWarnEmployeeLeaveDates), FUNCTION(ShouldHrGuideButtonsBeEnabled), FUNCTION(ModifyToolBarPayroll),
    FUNCTION(ShowMUMessageIfNecessary), FUNCTION(TurnOnPayrollPrefIfNecessary), FUNCTION(IsRequiredTaxType),
    FUNCTION(GetApplicableOtherTaxesFromTaxTable), FUNCTION(IsLocalityUserDefined), FUNCTION(ExistPaychecksToSend), FUNCTION(SelectDepositsToPay),
    FUNCTION(EmployeesThatHavePaychecksToSend), FUNCTION(ExistPendingPaychecks), FUNCTION(PromptPendingPaychecks),
    INLINE_CLASS(EmployeeManagement::ISubscriptionDrivenBehaviors),
    CLASS(EmployeeManagement::SubscriptionDrivenBehaviors), CLASS(COnlineFeatureSendStatus), CLASS(BPIPDMgr),
    CLASS(CDirectDepositConstrictorManager), CLASS(ESGService), CLASS(ClassicPayrollService),
    FUNCTION(ClassicServiceRecordFactory), OVERLOAD(ServiceRecordFactory, ESGService*(const ServiceLevel&)),
    OVERLOAD(ServiceRecordFactory, ESGService*(const FSService&)),
    OVERLOAD(ServiceRecordFactory, ESGService*(const CWendraAppNum::ServiceType&)),
    OVERLOAD(CachedServiceRecord, const ESGService*(const CWendraAppNum::ServiceType&, bool)),
    OVERLOAD(CachedServiceRecord, const ESGService*(const ServiceLevel&, bool)),
    OVERLOAD(CachedServiceRecord, const ESGService*(const FSService&, bool)), FUNCTION(CachedClassicServiceRecord),
    INLINE_CLASS(CNotifyServiceLevelChanged), FUNCTION(DumpPayrollSubscription), FUNCTION(DumpOnlinePayrollData),
    FUNCTION(DoDDActivate), FUNCTION(DoDDXSell), FUNCTION(DoDD4VendorsActivation), FUNCTION(DoTaxServiceActivate),
    FUNCTION(DoOpenTaxFormsPage), FUNCTION(DoServiceSelectionGeneric), FUNCTION(DoOpenW2PrintOptionPage),
    FUNCTION(PayrollOnlineOfflineGenericLanding), FUNCTION(CanLaunchKORVA), FUNCTION(DoDDActivateKORVA),
    OBJECT(connectBankAccountAccessPoint), FUNCTION(PSOnStatusChange), FUNCTION(PaySvcFileOpenMessage),
    FUNCTION(LacksUsageDataDate), CLASS(PSFileOpenMsg), CLASS(LundaMessagesAppMsg),
    INLINE_CLASS(PSCancelApplyDelayedMsg), CLASS(CUpdatePayrollCalled), FUNCTION(IsDirectDepositActive),
    FUNCTION(IsDirectDepositApplied), FUNCTION(IsDD4VActive), FUNCTION(IsDD4VOffered), FUNCTION(IsDD4VPayBillsActive),
    FUNCTION(IsActiveEFileAndPay), FUNCTION(IsActiveAccountantUser), FUNCTION(IsAccountantUser),
    FUNCTION(CleanUpServiceObjects), CLASS(CNotifyFlexSubsSvcStatusChangeHandler), FUNCTION(HasEverAddedVendorBankInfo),
    FUNCTION(HandleAdminPasswordReset), OVERLOAD(GetFeatureActivationStatus, std::int32_t(const Util::TString&)),
    OVERLOAD(GetFeatureActivationStatus, std::int32_t(FSFeature)),
    OVERLOAD(IsFeatureIncluded, bool(const Util::TString&)), OVERLOAD(IsFeatureIncluded, bool(FSFeature)),
    OVERLOAD(IsFeatureActivated, bool(const Util::TString&)), OVERLOAD(IsFeatureActivated, bool(FSFeature)),
    OVERLOAD(IsFeatureAvailable, bool(const Util::TString&)), OVERLOAD(IsFeatureAvailable, bool(FSFeature)),
    FUNCTION(HasFeatureBeenAvailable), FUNCTION(PSTestServiceStatus), FUNCTION(GetCodeFromFeature),
    FUNCTION(GetFeatureFromCode), FUNCTION(GetFeatureStatusFromText), FUNCTION(GetFeatureStatusText),
    FUNCTION(EmptyFeatureCaches), CLASS(CGenericSubscription), CLASS(CSignupWithNewAction), CLASS(IdentityUserRole),
    INLINE_CLASS(ZURGrantCRUDHelper), CLASS(FeaturesSyncMgr), INLINE_CLASS(NewFilePSButton),
    INLINE_CLASS(GenericCancelButton), INLINE_CLASS(GenericContinueButton), INLINE_CLASS(InvisibleButton),
    INLINE_CLASS(AddExistingSubscriptionButton), INLINE_CLASS(NewSubscriptionLearnButton), CLASS(CMessageList),
    CLASS(CPromoMessageList), INLINE_CLASS(PrepCMessageList), FUNCTION(CanLaunchMTLCompliancePlugin),
    FUNCTION(NeedToShowPayLiabilitiesReminder), OBJECT(strVXBankAccountStrFromKORVA),
    FUNCTION(ProcessBankAccountMappingForKORVA), CLASS(EmployeeManagement::ServiceLevel),
    FUNCTION(EmployeeManagement::GetServiceFromServiceLevel), FUNCTION(EmployeeManagement::SupportedServiceLevels),
    FUNCTION(IsSupportedServiceLevel), FUNCTION(IsOnlineServiceLevel), FUNCTION(IsDiskServiceLevel),
    FUNCTION(WhatClassicService), CLASS(ServiceLevelList),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGServiceName, std::int32_t(const ServiceLevel&, char*)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGServiceFamilyName, std::int32_t(const ServiceLevel&, char*)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGBrandName, std::int32_t(const ServiceLevel&, char*)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGServiceType, std::int32_t(const ServiceLevel&, char*)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGServiceDescription, std::int32_t(const ServiceLevel&, char*)),
    FUNCTION(EmployeeManagement::ServicesGuide::GetESGServiceCategory),
    FUNCTION(EmployeeManagement::ServicesGuide::IsESGServiceExcluded),
    OVERLOAD(EmployeeManagement::ServicesGuide::IsFeatureIncluded, bool(const ServiceLevel&, const Util::TString&)),
    OVERLOAD(EmployeeManagement::ServicesGuide::IsFeatureIncluded, bool(const ServiceLevel&, FSFeature)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGRequestURL, std::int32_t(const ServiceLevel&, FSRequest, char*)),
    FUNCTION(EmployeeManagement::ServicesGuide::GetESGRequestParamList),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGBeyondPayrollUrl, std::int32_t(BPUrlType, char*)),
    FUNCTION(EmployeeManagement::ServicesGuide::GetDefinedFeatures),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGFeatureDefaultStatus,
             std::int32_t(const Util::TString&, std::int32_t&)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGFeatureDefaultStatus, std::int32_t(FSFeature, std::int32_t&)),
    FUNCTION(EmployeeManagement::ServicesGuide::GetESGFeatureDescription),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGFeatureInfoLink, std::int32_t(FSFeature, char*)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGFeatureType, std::int32_t(const Util::TString&, char*)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetESGFeatureType, std::int32_t(FSFeature, char*)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetFeatureType,
             std::int32_t(const Util::TString&, const Util::TString&, char*)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetDDepositEmpUrl, bool(char*)),
    OVERLOAD(EmployeeManagement::ServicesGuide::GetDDeposit4VendorUrl, bool(char*)),
    FUNCTION(EmployeeManagement::ServicesGuide::IsESGFileSigned), CLASS(ServicesGuideFileMonitor),
    FUNCTION(IsFileSignedInternal), FUNCTION(EmployeeManagement::UrlBuilder::GetRequestValueFromParam),
    FUNCTION(EmployeeManagement::UrlBuilder::IsPersonalIdentifiableInfo),
    OVERLOAD(AppendRequestParam, std::int32_t(char*, const char*, const char*, std::int32_t)),
    FUNCTION(ApplySickAccrualFix), FUNCTION(GetFundingModelFromDB), FUNCTION(GetNamedValue),
    FUNCTION(GetDelimitedField), FUNCTION(FillNumberedArgs), FUNCTION(CopyBlockCat), CLASS(OnlineConnectionGuard),
    FUNCTION(ZNXCallback), CLASS(CNotifyPayrollSvcStatusChange), CLASS(PayrollValidator), CLASS(VexleyValidator),
    FUNCTION(DoResetPin), FUNCTION(DoViewPayroll), FUNCTION(DoViewDdStatus), FUNCTION(IsCompanySample),
    FUNCTION(HasPSUserID), OVERLOAD(ViewDataBuffer, void(FSService, const char*, char*, char*)),
    FUNCTION(ViewDataBufferPost),

    // --- exchange
    CLASS(PerformanceDataMonitor), CLASS(PayrollTracking),
    CLASS(COfxQueueItem), CLASS(COfxQueue), CLASS(COfxHttpRequestManager), CLASS(COfxPayrollHttpRequestManager),
    CLASS(COLSMessage), CLASS(COLSMessageHandler), CLASS(BackgroundMessageHandler), CLASS(COLSNonDDMessageHandler),
    CLASS(COLSDataUsageMessageHandler), INLINE_CLASS(COLSDataUsageErrorMessageHandler), CLASS(COLSUIMessageHandler),
    CLASS(COnlinePayroll), CLASS(PSSessionBase), CLASS(PSConnectionStartMsg), CLASS(CPayrollDataRequestFormatter),
    CLASS(CPayrollDataRequestSummary), CLASS(CPayrollDataResponseFormatter), CLASS(CPayrollDataResponseSummary),
    CLASS(PayrollDataWarningResponseFormatter), INLINE_CLASS(PayrollDataWarningResponseSummary),
    CLASS(CPayrollLevelHandler), CLASS(CPayrollUpdateResponseFormatter), CLASS(CPayrollUpdateResponseSummary),
    CLASS(PayrollWarningMessageHandler), CLASS(COfxPayrollQueue), FUNCTION(PSSendUpdateRequestOnly), CLASS(PSStatusLog),
    CLASS(ReportText), CLASS(CWendraSummaryData), CLASS(CWendraDataFormatter), CLASS(VendorDataResponseFormatter),

    // --- mapping
    CLASS(COFXPayCheckToVXTrans), CLASS(COFXPayCheckToCPaycheck), CLASS(COFXPayCheckToCBeginBal),
    CLASS(CVXTransToOfxPayCheck), CLASS(CPaycheckToOfxPayCheck), CLASS(CBeginBalToOfxPayCheck),
    FUNCTION(CreateVXTransToOfxPayCheckConverter), FUNCTION(VXPayOFXMapReset),

    // --- sync
    CLASS(PaycheckManagement::EmployeeModForDOBSync), INLINE_CLASS(CNotifyEmployeeUpdatedByTxn),
    CLASS(PaycheckManagement::HistoricalPaychecksMarking), INLINE_CLASS(EmployeeManagement::IPaycheckMarkingHandler),
    CLASS(NonDDHelper), CLASS(NonDDStateHelper), CLASS(CPayrollServiceHelper), CLASS(CPaycheckPayrollServiceHelper),
    CLASS(CBeginBalPayrollServiceHelper), CLASS(CLiabilityCheckPayrollServiceHelper),
    CLASS(CLiabilityAdjustPayrollServiceHelper), CLASS(CLiabilityRefundPayrollServiceHelper),
    INLINE_CLASS(EmployeeManagement::IPaycheckMarkingProgressUpdater),
    CLASS(EmployeeManagement::UsageReportingPaycheckMarkingHandler),
    FUNCTION(EmployeeManagement::CreateUsageReportingPaycheckMarkingHandler),
    CLASS(EmployeeManagement::UsageReportingValidator), CLASS(EmployeeManagement::UserDirectedPaycheckMarking),
    INLINE_CLASS(EmployeeManagement::PaystubUploadThreshold),
    FUNCTION(EmployeeManagement::CreatePaystubUploadThreshold), FUNCTION(VerifyStuckPaychecks),

    // --- webservices
    CLASS(CloudPreference), CLASS(EnableSrkViaSoapRequest), CLASS(EWSSoapRequests), CLASS(EWSSoapRequestsUtil),
    CLASS(PspPostprocessController), CLASS(RiskEngineService), FUNCTION(getSessionId), CLASS(SoapRequestHandler),
    INLINE_CLASS(Factories::IVXCommandFactory), FUNCTION(GetVXCommandFactory),

    // --- updates
    CLASS(DelayedLaunchCheckPayrollSubAndDownloadChannels), CLASS(DelayedLaunchFilePayMissingTxnMsg),
    CLASS(FeaturesSync), CLASS(RefreshFilePayComponents), INLINE_CLASS(DelayedStartPayrollCheckup),
    FUNCTION(GetPayrollChannelsCheckFilename), FUNCTION(GetPayrollChannelsCheckINISectionName),
    FUNCTION(GetPayrollChannelsCheckINIDataId), FUNCTION(SetPayrollChannelsForBGDownload),
    FUNCTION(SvcMsgGetPayrollItemList), FUNCTION(SvcMsgGetPayrollItemCategory), FUNCTION(SvcMsgGetFilingStatusCodeList),
    FUNCTION(SvcMsgGetPITypeList), FUNCTION(SvcMsgGetSpecialPITypeList), FUNCTION(SvcMsgGetPIDetailTypeList),
    FUNCTION(SvcMsgGetTTTList), FUNCTION(SvcMsgBuildIdNameListXML), FUNCTION(SvcMsgGetCoInfoXML),
    FUNCTION(SvcMsgGetPayrollServiceInfoXML), FUNCTION(SvcMsgGetProductInfoXML), FUNCTION(SvcMsgGetLauncherOptionsXML),
    FUNCTION(DoCopyFileEx), FUNCTION(DoLundaDiskUpdateFromDisk), FUNCTION(DoLundaDiskUpdateFromDld),
    FUNCTION(DisplayHtmlPage), FUNCTION(SimulateDiskUpdateError), FUNCTION(SvcMsgGetEeListXML), FUNCTION(GetXMLDDInfo),
    CLASS(VXCPSInstaller), FUNCTION(DoPayrollSetup), FUNCTION(PrePayrollSetup), FUNCTION(UpdateCPS),
    FUNCTION(ClosePayrollSetup), FUNCTION(IsModalUPSOpen), FUNCTION(IsCPSOpen), CLASS(PayrollSetupVX),
    FUNCTION(SvcMsgSaveMaster), FUNCTION(SvcMsgSaveForExport), FUNCTION(SvcMsgDeleteThisMessage),
    FUNCTION(SvcMsgRebuildPaystubs), FUNCTION(SvcMsgIsPaystubToSend), FUNCTION(SvcMsgGetPaystubIDList),
    FUNCTION(SvcMsgReadThisMessage), FUNCTION(SvcMsgDeleteAllPaystubIDList), FUNCTION(InstallTaxTable),
    FUNCTION(IsNewTaxTableNeeded), FUNCTION(ValidatePaycheckDate), FUNCTION(GetVXFChanNameFromChanType),
    FUNCTION(SetChannelDownloadState), FUNCTION(SetEFileBackground), FUNCTION(ResetPayrollChannel),
    FUNCTION(ResetCPSChannel), FUNCTION(ResetEFileChannel), FUNCTION(ResetVXFormsChannel),
    FUNCTION(GetLabelsForDownload), FUNCTION(GetDownloadFolderPath), FUNCTION(UpdatePayrollInfo),
    FUNCTION(UpdatePayrollInfoEx), FUNCTION(UpdatePayrollInfoLundaDisk), FUNCTION(UpdateTaxTableOnly),
    FUNCTION(SetPayrollUpdateDate), FUNCTION(DisplayTTInfo), FUNCTION(AllowPayrollUpdateMessageTweak),
    CLASS(OpenUpgraderPageAppMsg),

    // --- rules
    FUNCTION(PSRestrictTokenOutOfSynch), FUNCTION(PSRestrictInterviewPayrollTab), FUNCTION(PSRestrictPayrollPref),
    FUNCTION(PSRestrictTerminatedFile), FUNCTION(PSRestrictCompanyInfoEmployerID),
    FUNCTION(PSRestrictCompanyInfoLegalAddress), FUNCTION(PSRestrictCompanyLegalNameAddressChange),
    FUNCTION(PSRestrictExcludedStates), FUNCTION(PSRestrictFedFormDate), FUNCTION(PSRestrictForm940Year),
    FUNCTION(PSRestrictForm941Date), FUNCTION(PSRestrictFormW2YearPick), FUNCTION(PSRestrictFormW2Message),
    FUNCTION(PSRestrictImportPayrollItem), FUNCTION(PSRestrictImportPayrollEmployee),
    FUNCTION(PSRestrictImportTransactionType), FUNCTION(PSRestrictImportEnd),
    FUNCTION(PSRestrictEditBeforeChangeNameType), FUNCTION(PSRestrictQuickAddEmployee),
    FUNCTION(PSRestrictEmployeeAddress), FUNCTION(PSRestrictEmployeeExemptStatus),
    FUNCTION(PSRestrictEmployeeHireReleaseDates), FUNCTION(PSRestrictEmployeeNameChange),
    FUNCTION(PSRestrictEmployeeSSNChange), FUNCTION(PSRestrictEmployeeSSNNotEmpty), FUNCTION(PSRestrictEmployeeState),
    FUNCTION(PSRestrictLocalTaxState), FUNCTION(PSRestrictStatutoryFWHStatus), FUNCTION(PSAllowTaxabilityConfirmation),
    FUNCTION(PSRestrictChangePayItemStateID), FUNCTION(PSRestrictNonEmptyPayItemStateID),
    FUNCTION(PSRestrictGrossAffectsPItem), FUNCTION(PSRestrictMergePayrollItems),
    FUNCTION(PSRestrictPItemDefaultTaxabilityButton), FUNCTION(PSRestrictPItemTaxability),
    FUNCTION(PSRestrictPItemW2Tracking), FUNCTION(PSRestrictW2TrackingForPayItemType), FUNCTION(PSRestrictTEditCanNew),
    FUNCTION(PSRestrictCreatePaycheck), FUNCTION(PSRestrictPaycheck), FUNCTION(PSRestrictPaycheckTableEdit),
    FUNCTION(PSRestrictSentTransactions), FUNCTION(PSMemLiabCheckUseWarn), FUNCTION(PSRestrictMemorizeLiabCheck),
    FUNCTION(PSRestrictUseMemorizedLiabCheck), FUNCTION(PSRestrictPayLiabPayItem), FUNCTION(PSRestrictEditLiabAdjust),
    FUNCTION(PSRestrictLiabAdjustTable), FUNCTION(PSRestrictThruDate), FUNCTION(PSRestrictEmpYTDTable),
    FUNCTION(PSRestrictYTDDate), FUNCTION(HrRegisterEmployeeComponent), CLASS(EmployeeJobTitleFieldMandateHelper),
    CLASS(EmployeeMandatoryFieldHelper), FUNCTION(WarnAboutLatePayroll), FUNCTION(WarnAboutLateVendorPayment),
    FUNCTION(PSRestrictPaycheckDate), FUNCTION(HandlePayrollServiceErrors),
    FUNCTION(PayrollServiceCheckForUserOverride), FUNCTION(PayrollServiceCheckForUserOverrideConfirm),
    FUNCTION(PSRestrictPaycheckDateCantChange), FUNCTION(PSRestrictPaycheckDateOnOK),
    FUNCTION(PSRestrictOnServicePayrollTx), FUNCTION(PSRestrictVoidTx), FUNCTION(PSRestrictCondenseDate),
    FUNCTION(GetVoidRestrictionWarningString), FUNCTION(DoRestrictionsApply),
    FUNCTION(CanTransactionBeChangedWithoutRestrictions), FUNCTION(IsFederalEmployerIDRestricted),
    CLASS(PSRestrictionsPasswordManager), CLASS(PSAuditPasswordManager), CLASS(BeyondPayrollGenericWebCommand),
    CLASS(WorkersCompSummaryMenuCommand), INLINE_CLASS(WorkersCompSummaryReportEmpCommand),
    INLINE_CLASS(WorkersCompSummaryReportRptCommand), CLASS(WorkersCompManager),

    // --- efile
    FUNCTION(SendEFTPSPayment), FUNCTION(ShouldEnableEFTPSPayment),
    CLASS(DD4VFeeManager), CLASS(EFP::EFPAuditTrail), CLASS(EFP::EFPCommunicationManager),
    INLINE_CLASS(EFPTogetherExpensesData), CLASS(EFP::EFPFiling), FUNCTION(TestFiling), CLASS(EFP::EFPFilingResponse),
    CLASS(EFP::EFPPaymentAndFilingResponse), CLASS(EFP::EFPPayment), CLASS(EFP::EFPPaymentAndFiling),
    FUNCTION(TestCombinedFiling), CLASS(EFP::EFPPaymentResponse), INLINE_CLASS(EFP::IEFPPendingTransaction),
    CLASS(EFP::EFPPendingPayment), CLASS(EFP::EFPPendingFiling), CLASS(EFP::EFPServiceCredentials),
    CLASS(EFP::EFPSynchRequest), FUNCTION(EFP::NewFilingId), INLINE_CLASS(EFP::IEFPSubmitTransaction),
    CLASS(EFP::EFPTransaction), CLASS(EFP::EFPTransactionResponse), CLASS(EFP::EFPTransactionResponseFactory),
    CLASS(FilePayTokenReset), CLASS(VendorDataRequestSummary), CLASS(VendorPaymentHandler), CLASS(EFP::W2Warehousing),
    CLASS(EFP::W2WarehousingResponse),

    // --- wizards
    CLASS(CWageAndTaxAdjsLog), FUNCTION(GetQTStartFiling), FUNCTION(IsQTStartCorrect), FUNCTION(GetEmpYTDInfo),
    FUNCTION(WendraUpdateData), CLASS(CEmpInfo), CLASS(HireActInfoAccumulator), FUNCTION(SendInitialPSData),
    FUNCTION(SignUpUploadCanBeRepeated), CLASS(EmpMonthsWorkedBase), CLASS(EmpMonthsWorked),
    CLASS(EmpMonthsWorkedSummary), FUNCTION(IsEmpOtherTaxComplete), FUNCTION(IsEmpOtherTaxValid),
    FUNCTION(IsEmpSuiAssSelected), FUNCTION(DoPayrollDiagnostic), FUNCTION(DoOptionalVerif), CLASS(CWizPayDiag),
    CLASS(PayrollItemInfo), INLINE_CLASS(PayrollItemInfoProcessor), CLASS(PayrollTotalsBase), CLASS(PayItemTotalsBase),
    CLASS(GeneralTotals), CLASS(TaxItemTotals), CLASS(TaxPaymentTotals), CLASS(PayrollTotalsList), FUNCTION(StartPDF),
    FUNCTION(StartWelcomePacketForms), FUNCTION(StartWelcomePacketDDForms), FUNCTION(StartEmploymentGuidePDF),
    FUNCTION(StartHrOrganizerPDF), FUNCTION(DoWendraApply), FUNCTION(InPayrollServiceWizard), FUNCTION(DoWendraAbout),
    FUNCTION(DirectDepositWindow), FUNCTION(EmergencyCancelPSApply), FUNCTION(AddEmpYTDTarg), FUNCTION(GetEmpYTDIndex),
    FUNCTION(VerifyEmpYTDBal), FUNCTION(VerifyEmpAddress), CLASS(CountyStateTaxAccumulator),
    CLASS(VXCPS::TaxFormReconciler), CLASS(CVfyTaxTrack), CLASS(PayrollMasterInfo), CLASS(PayrollTotalsAccumulator),
    FUNCTION(VerifInit), FUNCTION(VerifTerminate), FUNCTION(VerifGetNumOfEmployees), FUNCTION(VerifGetEmpName),
    FUNCTION(VerifGetNumOfPIForEe), FUNCTION(VerifGetPIName), FUNCTION(VerifGetPIRates),
    FUNCTION(VerifGetAmountsForPriorQtr), FUNCTION(VerifGetAmountsForCurrentQtr), FUNCTION(VerifGetAmountsForQtr),
    FUNCTION(VerifGetPbTypeForPriorQtr), FUNCTION(VerifGetPbTypeForCurrentQtr), FUNCTION(VerifGetPbTypeForQtr),
    FUNCTION(VerifIsEePbForPriorQtr), FUNCTION(VerifIsEePbForCurrentQtr), FUNCTION(VerifIsEePbForQtr),
    FUNCTION(VerifIsPIProblemForPriorQtr), FUNCTION(VerifIsPIProblemForCurrentQtr), FUNCTION(VerifIsPIProblemForQtr),
    CLASS(CVtxTaxCalc), CLASS(CVfyWizBase), FUNCTION(CheckPayrollAccount), FUNCTION(CheckPayrollBankInfo),
    INLINE_CLASS(CWizPSAbout), CLASS(CWizApply), CLASS(VXPayrollYTDVerifier),
};
// clang-format on
