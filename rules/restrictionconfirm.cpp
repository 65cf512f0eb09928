#include "rules/restrictionconfirm.h"

#include "host/dialogkit/objects.h"
#include "host/dialogkit/waiting.h"
#include "host/wageassets/resources.h"
#include "resources/forms.h"
#include "service/serviceutils.h"

namespace {

std::string ConfirmText(std::int32_t list, std::int32_t entry, DateType32 date) {
    const std::string format = ResourceText(GetVXPInstance(), list, entry);
    const std::string funding = Util::FormatText("%d federal banking day(s)", GetFundingModelFromDB());
    return Util::FormatText(format.c_str(), DateToString(date, FourDigitYear), funding);
}

} // namespace

std::uint8_t ShowRestrictionConfirmForm(std::int16_t form, std::int32_t list, std::int32_t entry, DateType32 date) {
    if (form != form::ConfirmVoid::Id) return 1;
    std::uint8_t understood = 0;
    const auto run = [&](FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t number, std::int64_t,
                         std::int64_t) -> std::int64_t {
        if (event == FormEvent::Build) {
            ObjSetText({window, form::ConfirmVoid::Message}, ConfirmText(list, entry, date));
            for (const std::int16_t heading : {form::ConfirmVoid::FirstHeading, form::ConfirmVoid::SecondHeading})
                ObjSetFont({window, heading}, GetKolvaFontBold());
            ObjDisable({window, FormButton::Ok});
        }
        if (event == FormEvent::FieldChanged && number == form::ConfirmVoid::Understood) {
            understood ? ObjEnable({window, FormButton::Ok}) : ObjDisable({window, FormButton::Ok});
        }
        if (event == FormEvent::Center) FormWinCenterWindow(window);
        return 0;
    };
    std::int16_t button = 0;
    return FormWinCreate(GetVXPInstance(), form::ConfirmVoid::Id, run, nullptr, 0, nullptr, true, &button,
                         {{form::ConfirmVoid::Understood, &understood}}) &&
           button == FormButton::Ok;
}
