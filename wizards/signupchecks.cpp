#include "wizards/signupchecks.h"

#include "host/dialogkit/messages.h"
#include "resources/texts/service.h"
#include "service/derozurirav.h"
#include "service/validate.h"

bool WarnAboutMissingUserID() {
    for (bool again = false; !HasPSUserID(); again = true) {
        const TextId question = again ? text::UserIdStillMissing : text::UserIdMissing;
        if (!MessageContextContainer({HERE}).YesNoMsgO(text::ServiceCaption, question, /*defaultYes=*/again))
            return false;
        ESGService::ResetServicesCache(); // another user may have stored it
    }
    return true;
}
