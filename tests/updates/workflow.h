#pragma once
// The bakery with its services, and helpers that read a workflow message.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "host/storehost/database.h"
#include "host/storehost/statement.h"
#include "tests/fixture/fixture.h"

#include <pugixml.hpp>

#include <string>

// The newest payroll is dated 19 March and is not sent yet.
class WorkflowTest : public PayrollTest {
public:
    WorkflowTest() {
        StopClockAt({3, 12, 2026});
        example::MakeBakery(":memory:");
        example::GiveServices();
        host::CompanyIsOpen();
    }

    static std::int32_t Number(const std::string& sql) {
        Statement statement(sql);
        return statement.Step() ? static_cast<std::int32_t>(statement.Int(0)) : -1;
    }
};

// Evaluates an XPath expression as a string.
inline std::string At(const std::string& message, const std::string& path) {
    pugi::xml_document document;
    EXPECT_TRUE(document.load_string(message.c_str()));
    return pugi::xpath_query(path.c_str()).evaluate_string(document);
}

// Returns the start tags of a message, "|" for each line feed and "/" for an end tag that begins a line.
inline std::string Shape(const std::string& message) {
    std::string shape;
    for (std::size_t at = 0; (at = message.find_first_of("<\n", at)) != std::string::npos; ++at) {
        if (message[at] == '\n') shape += '|';
        else if (message[at + 1] != '/') shape += message.substr(at + 1, message.find('>', at) - at - 1) + ':';
        else if (message[at - 1] == '\n') shape += '/';
    }
    return shape;
}
