#pragma once
// The animation in the progress form. Nothing is drawn; its states are only recorded.
#include "host/desk/types.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

Window CA_CreateAnimationCtl(Window parent, std::int16_t animation);
void CA_InitAnimationCtlMoved(Window control, std::uint32_t picture, std::int32_t, std::uint32_t face, std::int32_t,
                              std::int32_t, std::int32_t);
std::int32_t CA_GetAnimationWidth(Window control);

enum AnimationState : std::int32_t {
    AnimationStart = 1,
    AnimationSending = 2,
    AnimationBusy = 3,
    AnimationReceiving = 4,
    AnimationEnded = 5, // also after a cancel
};
void CA_SetAnimationState(Window control, std::int32_t state);

std::vector<std::int32_t> AnimationStates(); // since the last control was created

#pragma GCC visibility pop
