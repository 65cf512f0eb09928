#pragma once
// The desk is where the application meets its user. Messages, forms, wizards and pages run their whole course
// without a window; what would be seen and done goes through the one desk in use: a terminal, or a test's script.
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

// One message box. The desk answers the position of a button in `buttons`.
struct Box {
    BoxKind kind = BoxKind::Information;
    std::int32_t icon = IconNone;
    Module module = Module::None;
    std::int32_t list = 0;  // the list of the text, or of numbered messages 0
    std::int32_t entry = 0; // its entry or message number; 0 for a ready text
    std::string caption;
    std::string text;
    std::vector<std::string> buttons{"OK"};
    std::int32_t defaultButton = 0;
    std::int32_t cancelButton = 0;
    std::string helpTopic;
    bool html = false; // caption and text are HTML
    std::string place; // where in the program the box comes from
};

// One step of work that shows how far it is.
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

// Names and texts that a dialog of another part of the application takes and gives back.
using Values = std::map<std::string, std::string>;

class Desk {
public:
    virtual ~Desk() = default;

    virtual std::int32_t Message(const Box& box) = 0;
    // The form is up and idle. A modal one must be closed when this returns; the driver of another stays valid
    // until it closes.
    virtual void Form(FormDriver& form) = 0;
    // Running work has changed an open form, or waits for the network. A press from here reaches the form's
    // procedure before the work goes on; no message runs meanwhile.
    virtual void Changed(FormDriver& form);
    // Called again for every pane that is shown.
    virtual void Wizard(WizardDriver& wizard) = 0;
    virtual void Page(PageDriver& page) = 0;
    // One step; false = cancel.
    virtual bool Working(const Progress& progress);
    // A dialog of another part of the application, by name; false = cancelled.
    virtual bool Dialog(const std::string& name, Values& values) = 0;
    // The other windows of the application.
    virtual std::span<const WindowInfo> OpenWindows();
    // Closes those of the given kinds, all for an empty set; false = one stayed open.
    virtual bool CloseWindows(const std::set<std::int32_t>& kinds);
    virtual bool SupportKeyHeld();
    // The application shows, moves or redraws one of its windows; a hidden form becomes visible.
    void Place(Window window, std::int32_t show, Rect where);

protected:
    virtual void Placed(Window window, std::int32_t show, Rect where);
};

// For the owner of the open forms: hears of every window that is placed, before the desk does.
void OnPlace(std::function<void(Window window, std::int32_t show)> call);

// Replaces the desk, null by the silent one, and gives the former one back (null for the silent one). The caller
// keeps the desk alive while it is in use. The silent desk answers default buttons and cancels all else.
Desk* SetDesk(Desk* desk);
Desk& GetDesk();

// A desk in use as long as this lives.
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
