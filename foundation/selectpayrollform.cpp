#include "foundation/selectpayrollform.h"

#include "host/dialogkit/fields.h"

std::int32_t SelectPayrollForm::SetFormA(const std::int16_t& form, CBFunctor0) {
    m_form = form;
    return 0;
}

FOBinder<std::int16_t>* SelectPayrollForm::GetFormBinder() {
    return new FOBinder<std::int16_t>(
        [this](const std::int16_t& form, CBFunctor0 changed) { return SetFormA(form, changed); },
        [this]() -> std::int16_t& { return m_form; });
}
