#pragma once
// The form in which a user replaces the stored e-file token. The object deletes itself when its form is destroyed.
#include "api.h"
#include "host/dialogkit/form.h"

#include <cstdint>

class PAYROLL_API FilePayTokenReset {
public:
    enum FormClickReturnType : std::int16_t { ClickAccepted = 0, ClickRefused = -2 };

    static void Create();
    void DisplayUI();
    static std::int64_t FormProc(FormWinTag* form, FormEventType event, FormObjTag* object, std::int16_t number,
                                 std::int64_t a, std::int64_t b);

    virtual ~FilePayTokenReset() = default;
    virtual bool OnCreate(FormWinTag* form, std::int64_t);
    virtual void OnDestroy();
    virtual FormClickReturnType OnObjClick(std::int16_t object, std::int64_t, std::int64_t, std::int16_t* detail);

protected:
    FilePayTokenReset() = default;
    void InitializeData() {}

private:
    FormClickReturnType OnOk();

    std::uint32_t m_newToken = 0;
};
