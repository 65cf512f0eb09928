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

// Returns the command's result, or E_FAIL if the name is unknown or a constrictor refuses the command.
std::int32_t ExecuteCommand(const CCommandAndArgs& command);
std::int32_t ExecuteCommandInCurrentContext(const CCommandAndArgs& command);
// Started by the user from a page or menu: refused while a modal form is open, unless the command allows it.
std::int32_t ExecuteUserCommand(const CCommandAndArgs& command);
bool IsKnownCommand(const Util::TString& name);

// Queues the command and returns S_OK. The program's outermost loop runs the next one when no message is waiting; the
// loop of a modal form never does, so the operation that posted it has returned by then.
std::int32_t ExecuteCommandDelayed(const CCommandAndArgs& command);
bool RunNextDelayed(); // returns false if no command is waiting

// Sets the factory for the library's commands, which returns null for other names. The runner deletes the commands.
void SetCommandFactory(std::function<VXCommand*(const Util::TString& name)> create);
// Sets one of the application's own commands; an empty handler removes it. Returns the previous handler.
CommandHandler SetHostCommand(const std::string& fullName, CommandHandler handler);
// Whether a modal form is open; set by the folder that shows forms.
void SetModalFormTest(std::function<bool()> isOpen);

// For tests.
enum class CommandMode : std::uint8_t { Now, InContext, Delayed, User };
struct CommandRun {
    std::string name;
    CArguments arguments;
    CommandMode mode = CommandMode::Now;
    std::int32_t result = 0;
};
void WatchCommands(std::vector<CommandRun>* runs); // records every command that runs; null stops the recording
std::vector<CCommandAndArgs> WaitingCommands();
void ClearWaitingCommands();

#pragma GCC visibility pop
