#pragma once
// Running commands by name: at once, or after the operation that asked for it has returned. A name is looked up in
// the command map, in the library's factory, and then among the application's own commands.
#include "host/commandhub/arguments.h"
#include "host/commandhub/command.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class CCommandAndArgs {
public:
    explicit CCommandAndArgs(const Util::TString& text); // "name" or "name?a=b&c=d"
    CCommandAndArgs(const Util::TString& name, const Util::TString& argumentText)
        : name(name), arguments(argumentText) {}
    CCommandAndArgs(const Util::TString& name, const char* argumentText)
        : CCommandAndArgs(name, Util::TString(argumentText)) {}
    CCommandAndArgs(const Util::TString& name, const CArguments& arguments) : name(name), arguments(arguments) {}

    Util::TString name;
    CArguments arguments;
};

// What the command answers; E_FAIL when there is none of that name or its constrictors refuse it.
std::int32_t ExecuteCommand(const CCommandAndArgs& command);
std::int32_t ExecuteCommandInCurrentContext(const CCommandAndArgs& command);
// Started by the user from a page or menu: refused while a modal form is open, unless the command allows it.
std::int32_t ExecuteUserCommand(const CCommandAndArgs& command);

// Queued; 0 = posted. The program's outermost loop runs the next one when no message waits, never the loop of a modal
// form, so that the operation that posted it has returned.
std::int32_t ExecuteCommandDelayed(const CCommandAndArgs& command);
bool RunNextDelayed(); // false = none waits

// The library's commands; null = not its name. The runner owns what it gets.
void SetCommandFactory(std::function<VXCommand*(const Util::TString& name)> create);
// One of the application's own commands. An empty handler takes it away; a former one is given back.
CommandHandler SetHostCommand(const std::string& fullName, CommandHandler handler);
// Whether a modal form is open; set by the folder that shows forms.
void SetModalFormTest(std::function<bool()> isOpen);

// For tests.
enum class CommandRoad : std::uint8_t { Now, InContext, Delayed, User };
struct CommandRun {
    std::string name;
    CArguments arguments;
    CommandRoad road = CommandRoad::Now;
    std::int32_t result = 0;
};
void WatchCommands(std::vector<CommandRun>* runs); // every command that runs from now on; null = no longer
std::vector<CCommandAndArgs> WaitingCommands();
void ClearWaitingCommands();

#pragma GCC visibility pop
