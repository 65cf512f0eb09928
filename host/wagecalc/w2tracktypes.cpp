#include "host/wagecalc/w2tracktypes.h"

#include "host/corekit/memory.h"

std::shared_ptr<PickListTag> CW2TrackTypeList::BuildW2TrackingPickList(std::int16_t, bool) const {
    const PickListEntries types = {
        {0, "None"},
        {1, "Wages"},
        {3, "Other"},
        {5, "Advance earned income credit"},
        {11, "401(k)"},
        {17, "Local tax"},
        {19, "Other tax"},
        {20, "Federal income tax"},
        {22, "Social Security"},
        {23, "Medicare"},
        {26, "State income tax"},
        {27, "State disability"},
        {28, "State unemployment"},
        {40, "Social Security company"},
        {41, "Medicare company"},
        {42, "State disability company"},
        {43, "State unemployment company"},
        {44, "FUTA"},
        {49, "Local tax company"},
        {55, "Other tax company"},
        {57, "Roth 401(k)"},
        {65, "401(k) company match"},
    };
    return {NewPickList(types), [](PickListTag* list) { Util::GetMemoryManager()->Free(list); }};
}
