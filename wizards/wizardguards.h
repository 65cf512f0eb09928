#pragma once
// What a wizard takes from the host while it runs.
#include "host/small/hostinfo.h"
#include "host/wageassets/resourceloader.h"
#include "service/putils.h"

// Keeps the forms of the payroll wizards loaded.
class WizardResources {
public:
    WizardResources() : m_loaded(GetWizardResourceLoader()->Load()) {}
    ~WizardResources() {
        if (m_loaded) GetWizardResourceLoader()->Release();
    }
    WizardResources(const WizardResources&) = delete;
    WizardResources& operator=(const WizardResources&) = delete;

    explicit operator bool() const { return m_loaded; }

private:
    bool m_loaded;
};

class RemindersOff {
public:
    RemindersOff() { DisableReminders(); }
    ~RemindersOff() { EnableReminders(1); }
    RemindersOff(const RemindersOff&) = delete;
    RemindersOff& operator=(const RemindersOff&) = delete;
};
