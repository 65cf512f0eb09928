#pragma once
// What the e-file engine holds of one company, in a file of its own: the submissions and every response to them. It
// holds no bank numbers and no sign-ins.
#include "app/service/storefile.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// An object is one transaction; see StoreFile.
class EFileStore {
public:
    struct Submission {
        std::int64_t id = 0; // the engine's filing ID
        std::int32_t type = 0;
        std::string clientId;
        std::string agency;
        std::string paid, filed; // the rules and period of its payment and of its form; "" if it has none
        std::string receipt;     // the XML that each response repeats
        std::int64_t cents = 0;
        std::string formData;
        // Of its latest response:
        std::string status;
        std::int64_t time = 0;
        std::int64_t token = 0;
    };

    EFileStore(const std::string& folder, const std::string& userId); // the user ID must be valid
    void Commit() { m_file.Commit(); }

    std::int64_t Add(const Submission& submission); // returns its ID; it is found once it has a response
    void Respond(std::int64_t id, const std::string& status, std::int64_t time);

    // These return a submission with its latest response.
    std::optional<Submission> Find(const std::string& clientId, bool isW2); // W-2 forms have IDs of their own
    std::vector<Submission> All();

    std::int64_t LastToken();
    std::vector<Submission> ResponsesAfter(std::int64_t token); // in order; a submission comes once for each

private:
    std::vector<Submission> Select(const std::string& condition, std::initializer_list<std::string> values = {});

    StoreFile m_file;
};
