#include "host/commandhub/command.h"

#include "host/small/statereset.h"
#include "host/windows/results.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::string_view scheme = "vxw:";
constexpr std::int32_t constrictorDomain = 1; // the only one

// Adds the scheme to a command name that lacks one.
std::string Full(std::string_view name) {
    return name.find(':') == std::string_view::npos ? std::string(scheme) + std::string(name) : std::string(name);
}

} // namespace

VXCommand::VXCommand(const Util::TString& fullName, const Util::TString& description, const Util::TString&)
    : m_fullName(Full(fullName)), m_help(description) {}

VXCommand::VXCommand(const Util::TString& fullName, const Util::TString&, const Util::TString&, const Util::TString&,
                     const Util::TString&, const Util::TString& constrictorName, const Util::TString&)
    : m_fullName(Full(fullName)) {
    if (!constrictorName.IsEmpty())
        m_constrictors.emplace_back(constrictorName.c_str(), RefuseWhileFalse, constrictorDomain);
}

std::int32_t VXCommand::Execute(const CArguments&, const VXCommandMap*) const { return E_FAIL; }

bool VXCommand::IsConstricted() const {
    return std::ranges::any_of(m_constrictors, [](const AConstrictorList& one) {
        return GetVXConstrictorManager()->Refuses(one.name.c_str(), one.sense);
    });
}

bool VXCommand::AddConstrictors(const AConstrictorList& list) {
    std::uint32_t id = 0;
    if (!GetVXConstrictorManager()->FindId(list.name.c_str(), &id)) return false;
    m_constrictors.push_back(list);
    return true;
}

VXGenericCommand::VXGenericCommand(Module, const Util::TString& nameWithoutScheme, CommandHandler handler)
    : VXCommand(nameWithoutScheme, ""), m_handler(std::move(handler)) {}

VXGenericCommand::VXGenericCommand(const Util::TString& fullName, const Util::TString& description,
                                   const Util::TString&, CommandHandler handler)
    : VXCommand(fullName, description), m_handler(std::move(handler)) {}

std::int32_t VXGenericCommand::Execute(const CArguments& arguments, const VXCommandMap* map) const {
    return m_handler ? m_handler(arguments, map) : E_FAIL;
}

bool VXCommandMap::Add(VXCommand* command) {
    if (!command || Find(command->FullName())) return false;
    m_commands.emplace(command->FullName().str(), command);
    return true;
}

VXCommand* VXCommandMap::Find(const Util::TString& fullName) const {
    const auto found = m_commands.find(Full(fullName));
    return found == m_commands.end() ? nullptr : found->second.get();
}

void VXCommandMap::Clear() { m_commands.clear(); }

// The map is never destroyed: the code of its commands is in the library, which may be unloaded at process exit.
VXCommandMap* VXCommands() {
    static VXCommandMap* map = new VXCommandMap;
    return map;
}

const StateReset stateReset([] { VXCommands()->Clear(); }, StateReset::DestroyObjects);
