#pragma once
// What the program keeps between its calls: the example companies and the application's own folder.
#include <string>

namespace state {

std::string Folder();                              // of all that is kept; made when missing
std::string AppFolder();                           // the application's own
std::string CompanyPath(const std::string& name);  // "bakery" or "garage"; throws UsageError for another one

// Whether the program keeps a file or folder of that name there.
bool IsOwn(const std::string& name);

// Starts the application and opens that example company, which is made when it isn't there yet.
class Session {
public:
    explicit Session(const std::string& company);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;
};

}
