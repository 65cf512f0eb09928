#pragma once
// Commands from the parent process, one per line. The response consists of lines too.
#include <string>

class Channels;
class Exchange;

std::string RunCommand(Exchange& service, Channels& channels, const std::string& order);
