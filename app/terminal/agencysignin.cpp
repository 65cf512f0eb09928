#include "app/terminal/agencysignin.h"

#include "app/terminal/words.h"

#include <iostream>

namespace terminal {

bool AskForAgencySignIn(Answers& answers, Values& values) {
    const std::string window = "dialog agency_sign_in";
    if (values.contains("refused")) std::cout << "The agency refused the sign-in.\n";
    std::cout << "Sign in at the agency " << values["agency"] << " (" << window << ").\n";
    if (!answers.OpenOrCancel(window, "the sign-in is cancelled")) return false;
    values["user"] = answers.Line(window, "User: ").value_or("");
    if (values["user"].empty()) return false;
    values["password"] = answers.SecretLine(window, "Password: ").value_or("");
    if (values["password"].empty()) return false;
    while (const std::optional<std::string> line = answers.Line(window, "Remember it? (yes, no) ")) {
        if (const auto choice = FindName({"no", "yes"}, *line, /*allowStart=*/true); choice && !line->empty()) {
            values["remember"] = std::to_string(*choice);
            return true;
        }
        answers.Refuse("Answer with yes or no.");
    }
    return false;
}

} // namespace terminal
