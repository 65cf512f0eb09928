#pragma once
// What an application does without a step of the program: it gives a company a plan for which a service key was
// entered, or cancels all services with the keys for the provider's support. Each runs in a process of its own:
//
//     test_simulation --support cancel STATE COMPANY 2025-05-20
inline constexpr const char* supportOption = "--support";
inline constexpr const char* cancelling = "cancel";
inline constexpr const char* cancellingButKeepingMarks = "cancel-keeping-marks"; // of the payroll that was sent
inline constexpr const char* givingPlan = "plan";                                // that includes the tax service

int RunAsSupport(int count, char** arguments);
