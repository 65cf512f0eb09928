#include "rules/restrictionconfirm.h"

#include "host/dialogkit/waiting.h"
#include "host/wageassets/resources.h"
#include "service/serviceutils.h"

namespace {

constexpr std::int16_t ok = 51;
constexpr std::int16_t voidForm = 32510;
constexpr std::int16_t acknowledged = 29747; // the check box

std::string ConfirmText(std::int32_t list, std::int32_t entry, DateType32 date) {
    const std::string format = ResourceText(GetVXPInstance(), list, entry);
    const std::string funding = Util::FormatText("%d federal banking day(s)", GetFundingModelFromDB());
    return Util::FormatText(format.c_str(), DateToString(date, 2), funding);
}

} // namespace

std::uint8_t ShowRestrictionConfirmForm(std::int16_t form, std::int32_t list, std::int32_t entry, DateType32 date) {
    if (form != voidForm) return 1;
    std::uint8_t understood = 0;
    const auto run = [&](FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t number, std::int64_t,
                         std::int64_t) -> std::int64_t {
        if (event == FormEvent::Build) {
            ObjSetText({window, 32501}, ConfirmText(list, entry, date));
            for (const std::int16_t heading : {32507, 32508}) ObjSetFont({window, heading}, GetKolvaFontBold());
            ObjDisable({window, ok});
        }
        if (event == FormEvent::FieldChanged && number == acknowledged) {
            understood ? ObjEnable({window, ok}) : ObjDisable({window, ok});
        }
        if (event == FormEvent::Center) FormWinCenterWindow(window);
        return 0;
    };
    std::int16_t answer = 0;
    return FormWinCreate(
               GetVXPInstance(), voidForm, run, nullptr, 0, nullptr, true, &answer, {{acknowledged, &understood}}) &&
           answer == ok;
}
