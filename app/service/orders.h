#pragma once
// Commands from the parent process, one per line. The response consists of lines too.
#include <string>

class Exchange;

std::string RunCommand(Exchange& service, const std::string& order);
