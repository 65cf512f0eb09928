#pragma once
// The desk is the application's user interface. Messages, forms, wizards and pages run without a window; all their
// output and input goes through the current desk: a terminal, or a test's script.
#include "host/desk/drivers.h"
#include "host/desk/types.h"

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum class BoxKind : std::uint8_t { Information, Warning, Stop, Question, Choice };

// One message box. The desk returns the index of the chosen button in `buttons`.
struct Box {
    BoxKind kind = BoxKind::Information;
    std::int32_t icon = IconNone;
    Module module = Module::None;
    std::int32_t list = 0;  // the text's list; 0 for a numbered message
    std::int32_t entry = 0; // the entry or message number; 0 for a literal text
    std::string caption;
    std::string text;
    std::vector<std::string> buttons{"OK"};
    std::int32_t defaultButton = 0;
    std::int32_t cancelButton = 0;
    std::string helpTopic;
    bool html = false; // caption and text are HTML
    std::string place; // the source location that shows the box
};

// One progress report of a long operation.
struct Progress {
    std::string caption;
    std::int32_t done = 0;
    std::int32_t total = 0;
    bool canCancel = false;
    Module module = Module::None;
    std::int32_t list = 0;
    std::int32_t entry = 0;
};

struct WindowInfo {
    Window window = 0;
    std::string title;
    std::int32_t kind = 0;
};

// Named values passed to and returned from a dialog of another part of the application.
using Values = std::map<std::string, std::string>;

class Desk {
public:
    virtual ~Desk() = default;

    virtual std::int32_t Message(const Box& box) = 0;
    // The form is open and idle. A modal form must be closed when this returns; the driver of a modeless form stays
    // valid until the form closes.
    virtual void Form(FormDriver& form) = 0;
    // Called when running work has changed an open form or waits for the network. A button pressed here reaches the
    // form's procedure before the work continues; no messages are dispatched meanwhile.
    virtual void Changed(FormDriver& form);
    // Called again for every pane that is shown.
    virtual void Wizard(WizardDriver& wizard) = 0;
    virtual void Page(PageDriver& page) = 0;
    // Reports one step. Returns false to cancel the work.
    virtual bool Working(const Progress& progress);
    // Runs a dialog of another part of the application, by name. Returns false if the user cancelled. The values are
    // what it shows, and take what the user enters:
    //
    //     pin               for the payroll service: pin
    //     sign_in           the current user proves who they are; the dialog checks the password: user
    //     agency_sign_in    for a tax agency: agency, user, password, remember ("1" or "0"); refused when asked again
    //     file              chooses a file: title, folder, path; it sets help if the user asked for that
    //     show_file         opens a file in its own program: command, path
    //     plugin            runs a plug-in, and returns true if its steps were completed: pluginid, plugincontext
    //     update_settings   how updates are downloaded
    //     list editor       edits a list: list (its type, see host/recordstore/lists.h)
    //     ytd_setup         takes the pay from before the company file was kept
    //     employee_taxes    employee, tab (an EmpTaxTabIDType), and every setting by its name
    //     employee_deposit  employee, and for each account "account 1 amount", "account 1 bank", "account 1 kind"
    //                       (checking or savings), "account 1 number" and "account 1 routing number"
    virtual bool Dialog(const std::string& name, Values& values) = 0;
    // The other windows of the application.
    virtual std::span<const WindowInfo> OpenWindows();
    // Closes the windows of the given kinds, or all for an empty set. Returns false if one stayed open.
    virtual bool CloseWindows(const std::set<std::int32_t>& kinds);
    virtual bool SupportKeyHeld();
    // The application shows, moves or redraws one of its windows; a hidden form becomes visible.
    void Place(Window window, std::int32_t show, Rect where);

protected:
    virtual void Placed(Window window, std::int32_t show, Rect where);
};

// Sets a callback for the owner of the open forms. It runs for every Place call, before the desk is notified.
void OnPlace(std::function<void(Window window, std::int32_t show)> call);

// Sets the current desk and returns the previous one; null means the silent desk in both cases. The caller keeps the
// desk alive while it is in use. The silent desk chooses default buttons and cancels everything else.
Desk* SetDesk(Desk* desk);
Desk& GetDesk();

// Makes a desk the current one for a scope.
class DeskInUse {
public:
    explicit DeskInUse(Desk& desk) : m_former(SetDesk(&desk)) {}
    ~DeskInUse() { SetDesk(m_former); }
    DeskInUse(const DeskInUse&) = delete;
    DeskInUse& operator=(const DeskInUse&) = delete;

private:
    Desk* m_former;
};

#pragma GCC visibility pop
