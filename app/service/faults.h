#pragma once
// Faults that the service can simulate, each for a number of requests of one pass.
#include <array>
#include <cstdint>
#include <mutex>
#include <string_view>
#include <vector>

enum class Fault : std::uint8_t {
    None,
    WrongPin,
    Clock,
    Gateway,
    GatewayClient,
    GatewayDown,
    Missing,
    NoToken,
    Several,
    Cut,
    Endless,
    Silence,
};

// The passes of a send: sign-on with the update, then sign-on with the payroll data. The confirming link of a page
// counts as a pass too; its response can only be cut. So does each request to the bill-payment service, whose
// response lacks the fees with Missing, and their references with NoToken. So does each request to the e-file engine,
// where Missing drops the last response and WrongPin refuses the agency sign-in.
enum class Pass : std::uint8_t { Any, Update, Data, Page, Vendors, EFile };

struct FaultName {
    std::string_view name;
    Fault fault;
    std::string_view what;
};

inline constexpr std::array<FaultName, 11> faultNames{{
    {"wrong-pin", Fault::WrongPin, "the PIN counts as wrong"},
    {"clock", Fault::Clock, "its clock is two hours ahead"},
    {"gateway", Fault::Gateway, "the gateway refuses the request"},
    {"gateway-client", Fault::GatewayClient, "the gateway refuses the program"},
    {"gateway-down", Fault::GatewayDown, "the gateway fails without saying why"},
    {"missing", Fault::Missing, "takes the request; the response lacks the next IDs"},
    {"no-token", Fault::NoToken, "takes the request; the response lacks the token"},
    {"several", Fault::Several, "takes the request; responds twice in one reply"},
    {"cut", Fault::Cut, "takes the request; the connection ends half-way through the response"},
    {"endless", Fault::Endless, "takes the request; the response never ends"},
    {"silence", Fault::Silence, "neither takes the request nor responds"},
}};

class Faults {
public:
    // Returns false if no fault has that name.
    bool Plan(std::string_view name, std::int32_t times, Pass pass) {
        for (const FaultName& known : faultNames) {
            if (known.name != name) continue;
            const std::lock_guard lock(m_mutex);
            m_planned.push_back({known.fault, times, pass});
            return true;
        }
        return false;
    }

    void Forget() {
        const std::lock_guard lock(m_mutex);
        m_planned.clear();
    }

    // Returns the fault for a request of this pass, in the order in which the faults were planned.
    Fault Next(Pass pass) {
        const std::lock_guard lock(m_mutex);
        for (Planned& one : m_planned) {
            if (one.times <= 0 || (one.pass != Pass::Any && one.pass != pass)) continue;
            --one.times;
            return one.fault;
        }
        return Fault::None;
    }

private:
    struct Planned {
        Fault fault;
        std::int32_t times;
        Pass pass;
    };
    std::mutex m_mutex;
    std::vector<Planned> m_planned;
};
