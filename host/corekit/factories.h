#pragma once
// Objects of libraries that may be missing: made by a registered factory on the first call, through a proxy that
// keeps them.
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>

#pragma GCC visibility push(default)

namespace Util {

class ArgumentPacket {
public:
    virtual ~ArgumentPacket() = default;
};
template <class T> class ArgumentPacket0P : public ArgumentPacket {}; // carries nothing

class IFactory {
public:
    virtual ~IFactory() = default;
    // A new object of the factory's interface, owned by the caller; may be null.
    virtual void* Create(ArgumentPacket* packet) = 0;
};

class FactoryRegistrar {
public:
    static IFactory* GetFactory(const char* factory, const char* library); // null when not registered
    // The factory must outlive its registration. Null takes it away, and every proxy asks again.
    static void Register(const char* factory, const char* library, IFactory* maker);
    static std::int64_t Changes(); // grows with each registration
};

inline constexpr char trackingFactory[] = "Tracking_Functions::CTOR()::80be2cd9-2de3-42ad-ac54-cc6b9970df17";
inline constexpr char trackingLibrary[] = "eventbeacon.dll";
inline constexpr char outkitFactory[] = "Outkit_Functions::CTOR()";
inline constexpr char outkitLibrary[] = "outputkit.dll";

// Owns the object and the packet. T needs a virtual destructor.
template <class T> class DeferredProxy {
public:
    DeferredProxy(std::string interface, std::string factory, std::string library, ArgumentPacket* packet)
        : interface_(std::move(interface)), factory_(std::move(factory)), library_(std::move(library)),
          packet_(packet) {}

    // Throws std::runtime_error when there is no object to be had.
    T& Get() {
        if (object_ && seen_ == FactoryRegistrar::Changes()) return *object_;
        if (!packet_) Fail("Invalid Initialization Argument Packet");
        object_.reset();
        const std::int64_t now = FactoryRegistrar::Changes();
        IFactory* maker = FactoryRegistrar::GetFactory(factory_.c_str(), library_.c_str());
        if (!maker) Fail("Internal Factory Error");
        object_.reset(static_cast<T*>(maker->Create(packet_.get())));
        if (!object_) Fail("Invalid output from client Factory method");
        seen_ = now;
        return *object_;
    }
    T* operator->() { return &Get(); }

private:
    [[noreturn]] void Fail(const char* why) const { throw std::runtime_error(interface_ + " -- " + why); }

    std::string interface_, factory_, library_;
    std::unique_ptr<ArgumentPacket> packet_;
    std::unique_ptr<T> object_;
    std::int64_t seen_ = -1;
};

} // namespace Util

#pragma GCC visibility pop
