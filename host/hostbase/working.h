#pragma once
// The working dialog shows the progress of a long operation and lets the user cancel some operations. Dialogs nest; the
// innermost one is shown.
#include "host/desk/resourceids.h"
#include "host/desk/types.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

namespace WorkingStyle {
enum : std::int32_t { Plain = 1, Cancellable = 17 };
}

// Opens a dialog with a text of the resources. The total is an estimate: 0 is allowed, and it need not be reached.
void DoWorking(Module module, std::int32_t total, std::int32_t list, std::int32_t entry, std::int32_t style);
// Advances by `steps` and dispatches pending messages. Returns false if the user cancelled, and true if no dialog is
// open.
bool Percent(std::int32_t steps, bool = false);
void EndWorking();

// Shows a working dialog for a scope.
class WorkingDialog {
public:
    WorkingDialog(TextId caption, std::int32_t total, std::int32_t style = WorkingStyle::Plain) {
        DoWorking(caption.module, total, caption.list, caption.entry, style);
    }
    ~WorkingDialog() { EndWorking(); }
    WorkingDialog(const WorkingDialog&) = delete;
    WorkingDialog& operator=(const WorkingDialog&) = delete;
};

std::int32_t OpenWorkingDialogs(); // the number of open dialogs

// For tests: every dialog that ends from now on is added to `ended`; null stops the recording.
struct WorkingShown {
    Module module = Module::None;
    std::int32_t list = 0;
    std::int32_t entry = 0;
    std::int32_t total = 0;
    std::int32_t steps = 0;
};
void WatchWorkingDialogs(std::vector<WorkingShown>* ended);

#pragma GCC visibility pop
