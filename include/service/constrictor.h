#pragma once
// Tells the host's menus whether direct deposit for vendors is active.

class CDirectDepositConstrictorManager {
public:
    static CDirectDepositConstrictorManager* GetInstance() {
        static CDirectDepositConstrictorManager manager;
        return &manager;
    }
    void UpdateConstrictorStatus() {}
};
