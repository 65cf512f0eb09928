#pragma once
// The form in which a user replaces the stored e-file token. The object deletes itself when its form is destroyed.
//
// A lower token has the engine repeat its later responses. The user can also raise it, and the host then sets it back:
// the responses in between would never come, and their payments would be deleted as unanswered and paid again. So the
// host stores GetFPLastToken of the payroll preferences in the company file before it calls Create, and afterwards, or
// when the file is opened next, calls SetFPLastToken if the token is higher than that.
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
