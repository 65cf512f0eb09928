#pragma once
// The buttons of the payroll page that the host shows for a new company file. They have no actions of their own.
#include "api.h"
#include "host/corekit/tstring.h"

#include <utility>

class PAYROLL_API NewFilePSButton {
public:
    NewFilePSButton(Util::TString label, bool flag) : m_label(std::move(label)), m_flag(flag) {}
    virtual ~NewFilePSButton() = default;

    virtual Util::TString GetLabel() const { return m_label; }
    virtual void DoAction() {}
    virtual bool GetFlag() const { return m_flag; }

private:
    Util::TString m_label;
    bool m_flag;
};

class PAYROLL_API GenericCancelButton : public NewFilePSButton {
public:
    using NewFilePSButton::NewFilePSButton;
};

class PAYROLL_API GenericContinueButton : public NewFilePSButton {
public:
    using NewFilePSButton::NewFilePSButton;
};

class PAYROLL_API InvisibleButton : public NewFilePSButton {
public:
    using NewFilePSButton::NewFilePSButton;
};

class PAYROLL_API AddExistingSubscriptionButton : public NewFilePSButton {
public:
    using NewFilePSButton::NewFilePSButton;
};

class PAYROLL_API NewSubscriptionLearnButton : public NewFilePSButton {
public:
    using NewFilePSButton::NewFilePSButton;
};
