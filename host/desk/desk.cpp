#include "host/desk/desk.h"

#include <utility>

namespace {

class SilentDesk final : public Desk {
public:
    std::int32_t Message(const Box& box) override { return box.defaultButton; }
    void Form(FormDriver& form) override {
        // A busy form may refuse both Cancel and its close box; it then closes by itself.
        if (form.IsOpen() && !form.Press(FormButton::Cancel)) form.CloseBox();
    }
    void Wizard(WizardDriver& wizard) override { wizard.Cancel(); }
    void Page(PageDriver& page) override { page.Close(); }
    bool Dialog(const std::string&, Values&) override { return false; }
};

SilentDesk& Silent() {
    static SilentDesk desk;
    return desk;
}

std::function<void(Window, std::int32_t)>& PlaceListener() {
    static std::function<void(Window, std::int32_t)> listener;
    return listener;
}

constinit Desk* current = nullptr;

} // namespace

void Desk::Changed(FormDriver&) {}

bool Desk::Working(const Progress&) { return true; }

std::span<const WindowInfo> Desk::OpenWindows() { return {}; }

bool Desk::CloseWindows(const std::set<std::int32_t>&) { return true; }

bool Desk::SupportKeyHeld() { return false; }

void Desk::Placed(Window, std::int32_t, Rect) {}

void Desk::Place(Window window, std::int32_t show, Rect where) {
    if (PlaceListener()) PlaceListener()(window, show);
    Placed(window, show, where);
}

void OnPlace(std::function<void(Window, std::int32_t)> call) { PlaceListener() = std::move(call); }

Desk* SetDesk(Desk* desk) {
    Desk* former = current;
    current = desk;
    return former;
}

Desk& GetDesk() { return current ? *current : Silent(); }
