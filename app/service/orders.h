#pragma once
// What the starter may ask and tell, a line each; the answer is lines too.
#include <string>

class Exchange;

std::string Obey(Exchange& service, const std::string& order);
