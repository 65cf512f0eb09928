/*
 * Hands out control numbers and records the states set on any control in one shared list.
 */
#include "host/small/animctl.h"

#include "host/small/statereset.h"

namespace {

std::vector<std::int32_t>& States() {
    static std::vector<std::int32_t> states;
    return states;
}

// Control numbers start above the desk's window numbers.
constexpr Window firstControl = 0x40000000;
constinit Window lastControl = firstControl;

constexpr std::int32_t animationWidth = 272;

} // namespace

Window CA_CreateAnimationCtl(Window, std::int16_t) {
    // The list isn't kept per control, so the states of an earlier control must go first.
    States().clear();
    // The first control gets 0x40000001. A state reset leaves the counter alone, so numbers are
    // not handed out again.
    return ++lastControl;
}

void CA_InitAnimationCtlMoved(Window, std::uint32_t, std::int32_t, std::uint32_t, std::int32_t, std::int32_t,
                              std::int32_t) {}

std::int32_t CA_GetAnimationWidth(Window) { return animationWidth; }

void CA_SetAnimationState(Window, std::int32_t state) { States().push_back(state); }

std::vector<std::int32_t> AnimationStates() { return States(); }

const StateReset stateReset([] { States().clear(); });
