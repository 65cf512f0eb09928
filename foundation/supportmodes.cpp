#include "foundation/supportmodes.h"

SupportModes& GetSupportModes() {
    static SupportModes modes;
    return modes;
}
