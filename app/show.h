#pragma once
#include <string>

void ShowPeople();
// Serves "vxw:employee_domain", the application's page of the employees, from which they are paid.
void ServeEmployeesCommand(const std::string& company);
