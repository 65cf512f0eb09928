#pragma once
// A company without a service, and a user who records each page and then acts as `act` says.
#include "host/commandhub/arguments.h"
#include "host/windows/machine.h"
#include "tests/fixture/fixture.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

class ServicePagesTest : public GarageTest {
public:
    struct Shown {
        std::string address, body;
        std::map<std::string, std::string> arguments;

        std::string Query(const char* name) const {
            return CArguments(address.substr(address.find('?') + 1)).GetString(name);
        }
    };

    ServicePagesTest() {
        SetConnected(true);
        desk.OnPage([this](PageDriver& page) {
            shown.push_back({page.Address(), page.Body(), page.Arguments()});
            if (act) act(page);
        });
    }

    static std::string Result(const std::string& pairs) { return "vxw:payroll_page_result?" + pairs; }
    void HandBack(const std::string& pairs) {
        act = [pairs](PageDriver& page) {
            EXPECT_FALSE(page.GoTo(Result(pairs)));
            EXPECT_FALSE(page.IsOpen());
        };
    }

    std::vector<Shown> shown;
    std::function<void(PageDriver&)> act;
};
