#pragma once
// What an application does without a step of the program: it gives a company a plan for which a service key was
// entered, cancels all services with the keys for the provider's support, or edits the payroll in its windows, with a
// command of Actions. Each runs in a process of its own:
//
//     test_simulation --support cancel STATE COMPANY 2025-05-20
//     test_simulation --support "hire 4711" STATE COMPANY 2025-05-20
inline constexpr const char* supportOption = "--support";
inline constexpr const char* cancelling = "cancel";
inline constexpr const char* cancellingButKeepingMarks = "cancel-keeping-marks"; // of the payroll that was sent
inline constexpr const char* givingPlan = "plan";                                // that includes the tax service

int RunAsSupport(int count, char** arguments);
