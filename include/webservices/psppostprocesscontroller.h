#pragma once
// What follows a payroll data send, once the progress form has closed: a message, and for one result a page.

class PspPostprocessController {
public:
    static PspPostprocessController& Instance() {
        static PspPostprocessController controller;
        return controller;
    }
    bool ExecutePostprocessWorkflowIfReady() { return false; } // false = no result has come
};
