#include "service/viewdatabuffer.h"

#include "foundation/modalform.h"
#include "resources/forms.h"
#include "service/servicesguide.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

namespace {

std::string ToLines(std::string_view parameters) {
    std::string lines;
    for (const char character : parameters) {
        if (character == '&') lines += "\r\n";
        else lines += character;
    }
    return lines;
}

// A text that was not edited keeps its own line ends.
void TakeLines(std::string lines, Util::TString& parameters) {
    if (lines == ToLines(parameters)) return;
    std::erase(lines, '\r');
    std::ranges::replace(lines, '\n', '&');
    parameters = lines;
}

void WriteBack(const Util::TString& text, char* buffer) {
    if (buffer) std::snprintf(buffer, std::strlen(buffer) + 1, "%s", text.c_str());
}

} // namespace

void ViewDataBuffer(FSService service, const Util::TString& title, Util::TString& data, Util::TString* data2) {
    using namespace EmployeeManagement;
    const std::string name = service != 0 ? ServicesGuide::GetESGServiceName(ServiceLevel(service)) : "";
    const std::string caption = name.empty() ? title.str() : title.str() + " - " + name;
    const auto procedure = [&](FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                               std::int64_t) -> std::int64_t {
        if (event == FormEvent::Build) FormWinSetTitle(form, caption);
        return 0;
    };
    std::string first = ToLines(data);
    std::string second = data2 ? ToLines(*data2) : "";
    const FormBinds texts{{form::DataViewer::First, &first}, {form::DataViewer::Second, &second}};
    if (!ShowModalForm(form::DataViewer::Id, procedure, texts)) return;
    TakeLines(first, data);
    if (data2) TakeLines(second, *data2);
}

void ViewDataBuffer(FSService service, const char* title, char* data, char* data2) {
    Util::TString first = data, second = data2;
    ViewDataBuffer(service, Util::TString(title), first, data2 ? &second : nullptr);
    WriteBack(first, data);
    WriteBack(second, data2);
}

void ViewDataBufferPost(const char* title, char* data, char* data2) { ViewDataBuffer(0, title, data, data2); }
