#pragma once
// The process-wide modes that developers and support agents switch on. A host changes them through
// PSRestrictionsPasswordManager; they are kept here because several subsystems read them.

struct SupportModes {
    bool qaTest = false; // the developer switches apply only in this mode
    bool restrictionsSuspended = false;
    bool limitedRestrictionsSuspended = false;
};

SupportModes& GetSupportModes();
