#pragma once
#include "host/dialogkit/form.h"
#include "host/wageassets/resources.h"

#include <cstdint>
#include <utility>

// Shows a modal form of the payroll resources and returns whether it was closed with OK. The procedure finds
// `reference` with FormWinGetRefCon.
inline bool ShowModalForm(std::int16_t form, FormProc procedure, const FormBinds& binds, void* reference = nullptr) {
    std::int16_t button = 0;
    return FormWinCreate(GetVXPInstance(), form, std::move(procedure), reference, 0, nullptr, true, &button, binds) &&
           button == FormButton::Ok;
}
