#pragma once
// The payroll service that the program talks to: the local one, which runs as long as a connection lives, or the one
// whose address PAYROLL_SERVICE holds. One program at a time talks to it, since its address stands in settings that all
// share; another one waits.
#include "app/host/localservice.h"
#include "service/fsfeatures.h"

#include <optional>
#include <string>

class Connection {
public:
    Connection(); // the company is open

    // What the local service holds of the open company; nothing when it has never come, or talks to another service.
    std::optional<host::ServiceHoldings> Holdings() const;

    // Sets the open company's status of direct deposit or of the tax service at the local service. Returns false when
    // another service is used.
    bool SetStatus(FSFeature feature, std::int32_t status);

    static std::string PinPath();
    static std::string Pin(); // of the example companies: made once, and kept where only their owner can read it

private:
    class Turn {
    public:
        Turn(); // throws std::runtime_error when the user doesn't want to wait
        ~Turn();
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;

    private:
        int m_file;
    };

    Turn m_turn;
    std::optional<host::LocalService> m_local;
};
