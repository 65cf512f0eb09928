// The service's messages that apply to the company.
#include "app/commands.h"

#include "app/state.h"
#include "app/terminal/words.h"
#include "app/terminaldesk.h"
#include "host/corekit/inifile.h"
#include "host/storehost/failedreads.h"
#include "service/psmsg.h"

#include <cstdio>
#include <iostream>
#include <optional>

namespace {

using Indexes = std::vector<std::int32_t>;

// The library takes an index that it cannot read for an empty one.
void CheckIndexFile() {
    const std::string path = state::AppFolder() + "/Components/Payroll/PSMsg.dat";
    if (!ReadSetting(path, "MessageList", "NumMsgs")) {
        throw std::runtime_error(
            "The list of messages, " + path + ", cannot be read. Delete it, and the shipped one is put back.");
    }
}

Indexes ThoseThatApply(CMessageList& list) {
    const ReadWatch reads;
    Indexes indexes;
    for (std::int32_t index = 0; index < list.GetMessageCount(); ++index) {
        if (list.ShouldShowMessage(index, FilterByTaxService)) indexes.push_back(index);
    }
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
    return indexes;
}

std::size_t ReadNumber(const std::string& word) {
    const std::int32_t number = terminal::ToNumber(word).value_or(0);
    if (number == 0) throw UsageError("\"" + word + "\" is neither the number of a message nor an example company.");
    return static_cast<std::size_t>(number);
}

void Show(CMessageList& list, std::int32_t index) {
    using terminal::PageEnd;
    const bool opened = list.ShowMessage(index, true, FilterByTaxService);
    const PageEnd end = Terminal().LastPageEnd();
    if (!opened || end == PageEnd::NotOpened || end == PageEnd::Failed)
        throw std::runtime_error("The message could not be shown.");
    if (!list.MarkAsPresented(index) || !list.MarkAsRead(index))
        throw std::runtime_error("The message could not be marked as read. Check the free disk space.");
}

} // namespace

int ShowMessages(const Arguments& arguments, const std::string& company) {
    if (arguments.size() > 1)
        throw UsageError("messages takes a number and a company at most, such as: ./run messages 2 " + company);
    const std::size_t number = arguments.empty() ? 0 : ReadNumber(arguments.front());

    const state::Session session(company);
    CheckIndexFile();
    CMessageList list(AnyMessage);
    list.DeleteExpiredMessages();
    const Indexes indexes = ThoseThatApply(list);
    if (number > indexes.size())
        throw UsageError("There is no message " + arguments.front() + ". ./run messages " + company + " lists them.");

    std::cout << (indexes.empty() ? "The payroll service has no messages for this company.\n"
                                  : "Messages from the payroll service\n");
    std::optional<std::int32_t> chosen;
    for (std::size_t place = 1; place <= indexes.size(); ++place) {
        const std::int32_t index = indexes[place - 1];
        const bool read = list.HasBeenRead(index);
        std::printf("  %2zu  %-6s  %s\n", place, read ? "read" : "unread", list.GetHeader(index).c_str());
        if (!chosen && (number == 0 ? !read : number == place)) chosen = index;
    }
    if (indexes.empty()) return 0;
    if (chosen) Show(list, *chosen);
    else std::cout << "\nAll have been read. To see one again, add its number to the step.\n";
    return 0;
}
