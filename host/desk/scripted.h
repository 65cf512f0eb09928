#pragma once
// For tests: a desk with a script behind it. It takes the place of the desk as long as it lives, answers what it was
// told to answer and keeps everything that was shown. A box, form, wizard, page or dialog that nobody expected fails
// the test; so does an answer that was never asked for.
//
//     ScriptedDesk desk;
//     desk.Answer(text::WithdrawQuestion, "Yes");
//     desk.OnForm(form::ExchangeProgress::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
#include "host/desk/desk.h"
#include "host/desk/resourceids.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

class ScriptedDesk : public Desk {
public:
    ScriptedDesk() : m_former(SetDesk(this)) {}
    ~ScriptedDesk() override {
        SetDesk(m_former);
        for (const Expected& one : m_expected)
            if (one.times > 0) ADD_FAILURE() << "never shown: " << Name(one.list, one.entry, one.part);
    }
    ScriptedDesk(const ScriptedDesk&) = delete;
    ScriptedDesk& operator=(const ScriptedDesk&) = delete;

    // The next box with this text, message or part of its text is answered with the button of that label; "" = the
    // default button. Times -1: any number, none included.
    void Answer(TextId text, const std::string& button = "", std::int32_t times = 1) {
        m_expected.push_back({text.list, text.entry, "", button, times});
    }
    void AnswerMessage(MessageId message, const std::string& button = "", std::int32_t times = 1) {
        m_expected.push_back({0, message.number, "", button, times});
    }
    void AnswerText(const std::string& part, const std::string& button = "", std::int32_t times = 1) {
        m_expected.push_back({0, 0, part, button, times});
    }
    // Boxes without an answer take their default button.
    void AllowBoxes(bool allow = true) { m_allowBoxes = allow; }

    void OnForm(std::int16_t number, std::function<void(FormDriver&)> user) { m_forms[number] = std::move(user); }
    void OnChanged(std::function<void(FormDriver&)> user) { m_changed = std::move(user); }
    void OnWizard(std::int16_t form, std::function<void(WizardDriver&)> user) { m_wizards[form] = std::move(user); }
    void OnPage(std::function<void(PageDriver&)> user) { m_page = std::move(user); }
    void OnDialog(const std::string& name, std::function<bool(Values&)> user) { m_dialogs[name] = std::move(user); }
    // The user cancels work at the step that reaches `done`.
    void CancelWorkAt(std::int32_t done) { m_cancelAt = done; }

    // What was shown, in order.
    struct DialogShown {
        std::string name;
        Values values;
    };
    std::vector<Box> boxes;
    std::vector<std::int16_t> forms;
    std::vector<std::int16_t> panes;
    std::vector<std::string> pages;
    std::vector<DialogShown> dialogs;
    std::vector<Progress> steps;
    std::vector<std::pair<Window, Rect>> placed;

    // The other windows of the application. Those of the kinds that stay open refuse to close.
    std::vector<WindowInfo> windows;
    std::set<std::int32_t> stayOpen;
    bool supportKey = false;

    std::vector<std::string> Texts() const {
        std::vector<std::string> texts;
        for (const Box& box : boxes) texts.push_back(box.text);
        return texts;
    }

    std::int32_t Message(const Box& box) override {
        boxes.push_back(box);
        const auto found = std::ranges::find_if(m_expected, [&](const Expected& one) { return one.Fits(box); });
        if (found == m_expected.end()) {
            if (!m_allowBoxes)
                ADD_FAILURE() << "unexpected box: " << Name(box.list, box.entry, "") << " \"" << box.text << "\"";
            return box.defaultButton;
        }
        if (found->times > 0) --found->times;
        if (found->button.empty()) return box.defaultButton;
        const auto button = std::ranges::find(box.buttons, found->button);
        if (button == box.buttons.end())
            ADD_FAILURE() << "no button \"" << found->button << "\" on " << Name(box.list, box.entry, box.text);
        return button == box.buttons.end() ? box.cancelButton : static_cast<std::int32_t>(button - box.buttons.begin());
    }

    void Form(FormDriver& form) override {
        forms.push_back(form.Number());
        const auto user = m_forms.find(form.Number());
        if (user != m_forms.end()) return user->second(form);
        ADD_FAILURE() << "unexpected form " << form.Number();
        if (!form.Press(FormButton::Cancel)) form.CloseBox();
    }
    void Changed(FormDriver& form) override {
        if (m_changed) m_changed(form);
    }
    void Wizard(WizardDriver& wizard) override {
        panes.push_back(wizard.Pane());
        const auto user = m_wizards.find(wizard.Number());
        if (user != m_wizards.end()) return user->second(wizard);
        ADD_FAILURE() << "unexpected wizard " << wizard.Number() << " at pane " << wizard.Pane();
        wizard.Cancel();
    }
    void Page(PageDriver& page) override {
        pages.push_back(page.Address());
        if (m_page) return m_page(page);
        ADD_FAILURE() << "unexpected page " << page.Title();
        page.Close();
    }
    bool Working(const Progress& progress) override {
        steps.push_back(progress);
        return m_cancelAt < 0 || progress.done < m_cancelAt;
    }
    bool Dialog(const std::string& name, Values& values) override {
        dialogs.push_back({name, values});
        const auto user = m_dialogs.find(name);
        if (user != m_dialogs.end()) return user->second(values);
        ADD_FAILURE() << "unexpected dialog " << name;
        return false;
    }
    std::span<const WindowInfo> OpenWindows() override { return windows; }
    bool CloseWindows(const std::set<std::int32_t>& kinds) override {
        const auto asked = [&](const WindowInfo& one) { return kinds.empty() || kinds.contains(one.kind); };
        std::erase_if(windows, [&](const WindowInfo& one) { return asked(one) && !stayOpen.contains(one.kind); });
        return std::ranges::none_of(windows, asked);
    }
    bool SupportKeyHeld() override { return supportKey; }

protected:
    void Placed(Window window, std::int32_t, Rect where) override { placed.emplace_back(window, where); }

private:
    struct Expected {
        std::int32_t list = 0;
        std::int32_t entry = 0;
        std::string part;
        std::string button;
        std::int32_t times = 1;

        bool Fits(const Box& box) const {
            if (times == 0) return false;
            if (!part.empty()) return box.text.find(part) != std::string::npos;
            return list == box.list && entry == box.entry;
        }
    };
    static std::string Name(std::int32_t list, std::int32_t entry, const std::string& part) {
        if (entry == 0) return "\"" + part + "\"";
        return (list ? std::to_string(list) + "/" : std::string("message ")) + std::to_string(entry);
    }

    Desk* m_former;
    std::vector<Expected> m_expected;
    bool m_allowBoxes = false;
    std::map<std::int16_t, std::function<void(FormDriver&)>> m_forms;
    std::map<std::int16_t, std::function<void(WizardDriver&)>> m_wizards;
    std::function<void(FormDriver&)> m_changed;
    std::function<void(PageDriver&)> m_page;
    std::map<std::string, std::function<bool(Values&)>> m_dialogs;
    std::int32_t m_cancelAt = -1;
};
