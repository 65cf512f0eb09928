#include "host/dialogkit/waiting.h"

#include "host/desk/desk.h"
#include "host/dialogkit/openform.h"
#include "host/windows/screen.h"

namespace {

constexpr Size textUnit{7, 16}; // in pixels
constexpr std::int32_t positionsPerUnit = 4;
constexpr Font boldFont = 1;

std::int32_t openColors = 0;
Font lastFont = boldFont;

} // namespace

Size GetFontMetricsPlain() { return textUnit; }

std::int32_t FormPosition2PixelH(std::int32_t position, std::int32_t unit) {
    return position * unit / positionsPerUnit;
}

std::int16_t CreateKolvaColor(std::int32_t, std::int32_t, std::int32_t, std::int16_t) {
    return static_cast<std::int16_t>(++openColors);
}

void DestroyKolvaColor(std::int16_t) { --openColors; }

Font GDrawCreateFont(std::int32_t, std::int32_t, const std::string&) { return ++lastFont; }

std::string GetDefFontName() { return "Arial"; }

Font GetKolvaFontBold() { return boldFont; }

std::int32_t OpenColors() { return openColors; }

Window WMFrontWindow() {
    for (auto form = OpenForms().rbegin(); form != OpenForms().rend(); ++form)
        if ((*form)->visible) return (*form)->window;
    return 0;
}

Window WMFrontWindow(Rect& where) {
    const Size whole = DesktopSize(); // forms are centred, half as wide and high as the desktop
    where = {whole.width / 4, whole.height / 4, whole.width * 3 / 4, whole.height * 3 / 4};
    return WMFrontWindow();
}

void WaitForWindowsToClose() {
    const std::vector<std::shared_ptr<FormWinTag>> open = OpenForms();
    for (const auto& form : open)
        if (form->closing) form->Finish();
}
