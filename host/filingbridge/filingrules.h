#pragma once
// The rules of electronic filing: which forms exist, which agency takes each, and how it is submitted. The program or
// a test supplies them.
#include "host/corekit/tstring.h"
#include "host/filingbridge/adapter.h"

#include <functional>
#include <map>
#include <optional>
#include <vector>

#pragma GCC visibility push(default)

// The names of the submit methods.
inline constexpr const char* EPaySubmitMethod = "EFE-EPAY";
inline constexpr const char* EFileSubmitMethod = "EFE-EFILE";

struct IPaymentReasonAdapter {
    Util::TString key, code;
};

struct ISubmitMethodAdapter : FileAndPayComAdapter {
    std::vector<Util::TString> GetActivePaymentReasonCodeList() const;            // the keys, in order
    IPaymentReasonAdapter GetPaymentReason(const Util::TString& reasonKey) const; // empty for an unknown key

    Util::TString key; // names the stored sign-in
    std::vector<IPaymentReasonAdapter> activeReasons;
};

struct IFormSubmitMethodAdapter : FileAndPayComAdapter {
    Util::TString key; // names the stored sign-in
};

struct IRulesFormTemplateAdapter : FileAndPayComAdapter {
    HRESULT GetSubmitMethod(const Util::TString& name, IFormSubmitMethodAdapter& out) const;

    Util::TString rulesId, agencyId, description, frequencyName;
    std::map<Util::TString, IFormSubmitMethodAdapter> submitMethods; // by name
};

struct IAgencyAdapter : FileAndPayComAdapter {
    Util::TString text1, text2;
};

// In both of these, an unknown ID fails and leaves `out` empty.
struct IFormRulesInfoAdapter : FileAndPayComAdapter {
    HRESULT GetFormTemplateByFormID(const Util::TString& formId, IRulesFormTemplateAdapter& out) const;

    std::map<Util::TString, IRulesFormTemplateAdapter> templates; // by form ID
};

struct IRulesInfoAdapter : FileAndPayComAdapter {
    HRESULT GetAgency(const Util::TString& agencyId, IAgencyAdapter& out) const;

    std::map<Util::TString, IAgencyAdapter> agencies; // by ID
};

struct FilingRules {
    std::optional<IFormRulesInfoAdapter> forms;
    std::optional<IRulesInfoAdapter> agencies;
};

// Sets where the rules come from. They are loaded on first use and again by FileAndPayRulesDataSync.
void SetFilingRulesSource(std::function<FilingRules()> source);

class FileAndPayComFacade {
public:
    static FileAndPayComFacade& GetInstance();

    void InitializeAllComObjects(); // loads the rules unless they are loaded
    // Null if those rules are missing. The pointers are valid until the rules are loaded again.
    IFormRulesInfoAdapter* FormRulesInfoAdapterInstance();
    IRulesInfoAdapter* RulesInfoAdapterInstance();
};

class FileAndPayRulesDataSync {
public:
    static FileAndPayRulesDataSync& GetInstance();
    void Sync(); // replaces the loaded rules with those that the source has now
};

#pragma GCC visibility pop
