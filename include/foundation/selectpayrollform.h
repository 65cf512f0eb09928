#pragma once
// The payroll form that the user has chosen, as a value that a form's field can be bound to.
#include "api.h"
#include "host/corekit/functor.h"

#include <cstdint>

template <class T>
class FOBinder;

class PAYROLL_API SelectPayrollForm {
public:
    const std::int16_t& GetFormA() const { return m_form; }
    std::int32_t SetFormA(const std::int16_t& form, CBFunctor0 changed = CBFunctor0()); // always returns 0
    FOBinder<std::int16_t>* GetFormBinder(); // the caller owns it; it must not outlive this object

private:
    static constexpr std::int16_t defaultForm = 6;

    std::int16_t m_form = defaultForm;
};
