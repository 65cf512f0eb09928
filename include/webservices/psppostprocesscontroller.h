#pragma once
// The steps after a payroll send, once the progress form has closed: a message and, for one result, a web page.

class PspPostprocessController {
public:
    static PspPostprocessController& Instance() {
        static PspPostprocessController controller;
        return controller;
    }
    bool ExecutePostprocessWorkflowIfReady() { return false; } // returns false if no result is ready
};
