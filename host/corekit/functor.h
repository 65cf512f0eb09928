#pragma once
// A callable without arguments: an object and a member function of it. Two are equal when both agree; one that was
// made from nothing calls nothing. Sites keep the callables that want to hear of a change.
#include <array>
#include <cstdint>
#include <cstring>
#include <vector>

#pragma GCC visibility push(default)

class CBFunctor0 {
public:
    CBFunctor0() = default;
    template <class T, class Base>
    CBFunctor0(T* object, void (Base::*member)()) : object_(static_cast<Base*>(object)) {
        static_assert(sizeof member <= sizeof member_);
        std::memcpy(member_.data(), &member, sizeof member);
        call_ = [](const CBFunctor0& self) {
            void (Base::*call)();
            std::memcpy(&call, self.member_.data(), sizeof call);
            (static_cast<Base*>(self.object_)->*call)();
        };
    }

    void operator()() const {
        if (call_) call_(*this);
    }
    explicit operator bool() const { return call_ != nullptr; }
    bool operator==(const CBFunctor0& other) const { return object_ == other.object_ && member_ == other.member_; }

private:
    void* object_ = nullptr;
    std::array<std::uint64_t, 2> member_{};
    void (*call_)(const CBFunctor0&) = nullptr;
};

class CSimpleAdvisorSite {
public:
    void Advise(const CBFunctor0& listener);
    void Unadvise(const CBFunctor0& listener);
    void AdviseAll() const { AdviseAllExcept({}); }
    void AdviseAllExcept(const CBFunctor0& listener) const;

private:
    std::vector<CBFunctor0> listeners_;
};

#pragma GCC visibility pop
