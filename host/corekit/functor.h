#pragma once
// CBFunctor0 binds an object to a member function without arguments. Two are equal if object and function match; a
// default-constructed one does nothing. An advisor site holds the functors to call after a change.
#include <array>
#include <cstdint>
#include <cstring>
#include <vector>

#pragma GCC visibility push(default)

class CBFunctor0 {
public:
    CBFunctor0() = default;
    template <class T, class Base>
    CBFunctor0(T* object, void (Base::*member)()) : m_object(static_cast<Base*>(object)) {
        static_assert(sizeof member <= sizeof m_member);
        std::memcpy(m_member.data(), &member, sizeof member);
        m_call = [](const CBFunctor0& self) {
            void (Base::*call)();
            std::memcpy(&call, self.m_member.data(), sizeof call);
            (static_cast<Base*>(self.m_object)->*call)();
        };
    }

    void operator()() const {
        if (m_call) m_call(*this);
    }
    explicit operator bool() const { return m_call != nullptr; }
    bool operator==(const CBFunctor0& other) const { return m_object == other.m_object && m_member == other.m_member; }

private:
    void* m_object = nullptr;
    std::array<std::uint64_t, 2> m_member{};
    void (*m_call)(const CBFunctor0&) = nullptr;
};

class CSimpleAdvisorSite {
public:
    void Advise(const CBFunctor0& listener);
    void Unadvise(const CBFunctor0& listener);
    void AdviseAll() const { AdviseAllExcept({}); }
    void AdviseAllExcept(const CBFunctor0& listener) const;

private:
    std::vector<CBFunctor0> m_listeners;
};

#pragma GCC visibility pop
