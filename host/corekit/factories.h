#pragma once
// Objects from optional libraries. A proxy creates its object on first use through a registered factory, and owns it.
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
template <class T>
class ArgumentPacket0P : public ArgumentPacket {}; // carries nothing

class IFactory {
public:
    virtual ~IFactory() = default;
    // Returns a new object of the factory's interface, owned by the caller, or null.
    virtual void* Create(ArgumentPacket* packet) = 0;
};

class FactoryRegistrar {
public:
    static IFactory* GetFactory(const char* factory, const char* library); // null when not registered
    // The factory must outlive its registration. Null unregisters it. After any change, every proxy recreates its
    // object.
    static void Register(const char* factory, const char* library, IFactory* instance);
    static std::int64_t Changes(); // grows with each registration
};

inline constexpr char trackingFactory[] = "Tracking_Functions::CTOR()::80be2cd9-2de3-42ad-ac54-cc6b9970df17";
inline constexpr char trackingLibrary[] = "eventbeacon.dll";
inline constexpr char outkitFactory[] = "Outkit_Functions::CTOR()";
inline constexpr char outkitLibrary[] = "outputkit.dll";

// Owns the object and the packet. T needs a virtual destructor.
template <class T>
class DeferredProxy {
public:
    DeferredProxy(std::string interface, std::string factory, std::string library, ArgumentPacket* packet)
        : m_interface(std::move(interface)),
          m_factory(std::move(factory)),
          m_library(std::move(library)),
          m_packet(packet) {}

    // Throws std::runtime_error if the object cannot be created.
    T& Get() {
        if (m_object && m_seen == FactoryRegistrar::Changes()) return *m_object;
        if (!m_packet) Fail("Invalid Initialization Argument Packet");
        m_object.reset();
        const std::int64_t now = FactoryRegistrar::Changes();
        IFactory* instance = FactoryRegistrar::GetFactory(m_factory.c_str(), m_library.c_str());
        if (!instance) Fail("Internal Factory Error");
        m_object.reset(static_cast<T*>(instance->Create(m_packet.get())));
        if (!m_object) Fail("Invalid output from client Factory method");
        m_seen = now;
        return *m_object;
    }
    T* operator->() { return &Get(); }

private:
    [[noreturn]] void Fail(const char* why) const { throw std::runtime_error(m_interface + " -- " + why); }

    std::string m_interface, m_factory, m_library;
    std::unique_ptr<ArgumentPacket> m_packet;
    std::unique_ptr<T> m_object;
    std::int64_t m_seen = -1;
};

} // namespace Util

#pragma GCC visibility pop
