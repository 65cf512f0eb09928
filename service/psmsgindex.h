#pragma once
// Parses the files that define the service's messages. They are downloaded, so nothing in them is trusted.
#include "service/psmsg.h"

#include <string>
#include <vector>

class SettingsText;

// Returns the complete definitions of that type in the index file, in the order of their numbers.
std::vector<PSMessageTag> ReadMessages(const SettingsText& index, EnumMessageType type);
// Reads whether the message was deleted, read and presented from the status file.
void ReadMarks(const SettingsText& status, PSMessageTag& message);
// Returns the names of the page files in the deleted list.
std::vector<std::string> ReadExpiredFiles(const SettingsText& deletedList);
