#pragma once
// Changes fields of one stored line, or of its header, under the transaction's lock.
#include "host/journalengine/transtag.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

struct TargLock;

class CTargChange {
public:
    // One change to a line, run under a lock that is already held.
    class TargChangeUnit {
    public:
        virtual ~TargChangeUnit() = default;
        virtual bool Execute(TargType* line) = 0; // if it returns false, nothing is stored
    };

    explicit CTargChange(std::int32_t notificationMode = 0);
    ~CTargChange(); // discards a change that was not ended
    CTargChange(const CTargChange&) = delete;
    CTargChange& operator=(const CTargChange&) = delete;

    // Returns null if the line is missing or another process has locked its transaction.
    TargType* StartExclusiveMode(std::uint32_t line, TViewType view = TVIEW_NONE);
    // Stores the line and releases the lock.
    bool EndWithoutRippleOnAccnts();

    // Returns 0 if the change was made and stored.
    static std::int32_t ExecuteChangeUnit(TargLock* held, std::unique_ptr<TargChangeUnit> unit);

private:
    struct State;
    std::unique_ptr<State> m_state;
};

#pragma GCC visibility pop
