#pragma once
// Questions of an exchange to whoever started it, as numbered messages; parameters are addresses.
#include <cstdint>

class COLSMessage {
public:
    explicit COLSMessage(std::uint32_t) {}
    void AddParam(std::int32_t, std::int64_t) {}
};

class COLSMessageHandler {
public:
    virtual ~COLSMessageHandler() = default;
    virtual void* HandleMessage(COLSMessage*) { return nullptr; }
};

class COnlinePayroll;

class COLSUIMessageHandler : public COLSMessageHandler {
public:
    // To the handler, else to the user.
    static void* DispatchToHandler(COLSMessage* message, COLSMessageHandler* handler, COnlinePayroll* /*owner*/) {
        return handler ? handler->HandleMessage(message) : nullptr;
    }
};
