#pragma once
// Commands of the application: each has a full name such as "vxw:vxhelp" and runs with named values. Menus, pages and
// the library start them by name.
#include "host/commandhub/arguments.h"
#include "host/commandhub/constrictors.h"
#include "host/corekit/tstring.h"
#include "host/desk/types.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class VXCommandMap;

class VXCommand {
public:
    VXCommand(const Util::TString& fullName, const Util::TString& description, const Util::TString& = {});
    // Bound to a constrictor from the start.
    VXCommand(const Util::TString& fullName, const Util::TString&, const Util::TString&, const Util::TString&,
              const Util::TString&, const Util::TString& constrictorName, const Util::TString&);
    virtual ~VXCommand() = default;
    VXCommand(const VXCommand&) = delete;
    VXCommand& operator=(const VXCommand&) = delete;

    virtual Util::TString VisibleName() const { return m_visibleName; }
    virtual void SetVisibleName(const Util::TString& name) { m_visibleName = name; }
    virtual Util::TString Tooltip() const { return m_tooltip; }
    virtual void SetTooltip(const Util::TString& text) { m_tooltip = text; }
    virtual Util::TString HelpDescription() const { return m_help; }
    virtual void SetHelpDescription(const Util::TString& text) { m_help = text; }
    virtual std::int32_t SmallBitmap() const { return 0; }
    virtual std::int32_t LargeBitmap() const { return 0; }
    virtual std::int32_t Execute(const CArguments& arguments, const VXCommandMap* map) const;
    virtual std::int32_t ExecuteRestAPI(const CArguments& arguments, const VXCommandMap* map) const {
        return Execute(arguments, map);
    }
    virtual bool IsConstricted() const; // refused by one of its constrictors
    virtual bool IsExecutableFromModalState(const CArguments&, const VXCommandMap*) const { return false; }
    virtual bool RequiresInternetConnection() const { return false; }
    virtual bool DoesThisCommandSupercede(const VXCommand&) const { return false; }

    Util::TString FullName() const { return m_fullName; }
    bool AddConstrictors(const AConstrictorList& list);

private:
    Util::TString m_fullName, m_visibleName, m_tooltip, m_help;
    std::vector<AConstrictorList> m_constrictors;
};

using CommandHandler = std::function<std::int32_t(const CArguments&, const VXCommandMap*)>;

// A command that wraps any callable.
class VXGenericCommand : public VXCommand {
public:
    VXGenericCommand(Module module, const Util::TString& nameWithoutScheme, CommandHandler handler);
    VXGenericCommand(const Util::TString& fullName, const Util::TString& description, const Util::TString&,
                     CommandHandler handler);
    std::int32_t Execute(const CArguments& arguments, const VXCommandMap* map) const override;

private:
    CommandHandler m_handler;
};

// The commands by name. The map owns the commands that were added.
class VXCommandMap {
public:
    bool Add(VXCommand* command); // returns false for null or a duplicate name; the caller keeps ownership
    VXCommand* Find(const Util::TString& fullName) const;
    void Clear();

private:
    std::map<std::string, std::unique_ptr<VXCommand>> m_commands;
};
VXCommandMap* VXCommands();

#pragma GCC visibility pop
