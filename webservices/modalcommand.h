#pragma once
#include "host/commandhub/command.h"

// The base of the commands that may also run while a modal window is open.
class ModalCommand : public VXCommand {
public:
    bool IsExecutableFromModalState(const CArguments&, const VXCommandMap*) const override { return true; }

protected:
    explicit ModalCommand(const char* fullName) : VXCommand(fullName, "", "") {}
};
