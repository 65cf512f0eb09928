#include "webservices/wendravxcommandfactory.h"

#include "host/commandhub/runner.h"
#include "host/corekit/log.h"
#include "host/wageassets/resources.h"
#include "host/windows/results.h"
#include "service/cefbrowserhandle.h"
#include "webservices/modalcommand.h"
#include "webservices/nondddatacommand.h"
#include "webservices/usagedatacommand.h"
#include "wizards/initialsend.h"

#include <algorithm>
#include <new>
#include <string>
#include <string_view>

namespace {

// --- commands of support dialogs that don't exist; they do nothing

std::int32_t DoNothing(const CArguments&, const VXCommandMap*) { return S_OK; }

class ShowEditPayrollServiceFeaturesDialogVXCommand final : public ModalCommand {
public:
    static constexpr const char* Name = "vxw:show_edit_payroll_service_features_dialog";
    ShowEditPayrollServiceFeaturesDialogVXCommand() : ModalCommand(Name) {}
    std::int32_t Execute(const CArguments&, const VXCommandMap*) const override { return S_OK; }
};

class ShowInsertDataTestingToolVXCommand final : public ModalCommand {
public:
    static constexpr const char* Name = "vxw:show_insert_data_testing_tool_dialog";
    ShowInsertDataTestingToolVXCommand() : ModalCommand(Name) {}
    std::int32_t Execute(const CArguments&, const VXCommandMap*) const override { return S_OK; }
};

VXCommand* NewServiceRecordCommand() {
    return new (std::nothrow) VXGenericCommand(GetVXPInstance(), "show_edit_payroll_service_record_dialog", DoNothing);
}

// --- the survey

Util::TString TextArgument(const CArguments& arguments, const char* name) {
    Util::TString value;
    if (!arguments.GetString(name, &value)) Log::Trace("Error fetching %s", name);
    return value;
}

class ProcessAbandonSurvey final : public ModalCommand {
public:
    static constexpr const char* Name = "vxw:process_abandonSurvey";
    ProcessAbandonSurvey() : ModalCommand(Name) {}

    std::int32_t Execute(const CArguments& arguments, const VXCommandMap*) const override {
        // The fields come separated by semicolons, since an ampersand would end the argument.
        std::string postData = TextArgument(arguments, "postData").str();
        std::ranges::replace(postData, ';', '&');
        CEFBrowserHandle::Instance()->ExecuteCEF(nullptr, TextArgument(arguments, "url"), postData);
        return S_OK;
    }
};

// --- the balance file

constexpr const char* balanceFileCommand = "vxw:send_payroll_balance_file";

std::int32_t SendPayrollBalanceFileCmdHandler(const CArguments& arguments, const VXCommandMap*) {
    bool earlySignup = false;
    bool fileThisQuarter = false;
    DateType32 initialDate;
    if (!arguments.GetBool("earlySignup", &earlySignup) || !arguments.GetBool("fileThisQtr", &fileThisQuarter) ||
        !arguments.GetDate("initialDate", &initialDate)) {
        return E_FAIL;
    }
    if (SendInitialPSData(earlySignup, fileThisQuarter, initialDate) != InitialDataSent) return E_FAIL;
    ExecuteCommandDelayed(CCommandAndArgs("vxw:backuponly_wizard"));
    ExecuteCommandDelayed(CCommandAndArgs("vxw:employee_domain?context=DashboardPayEmp"));
    return S_OK;
}

VXCommand* NewBalanceFileCommand() {
    return new (std::nothrow) VXGenericCommand(balanceFileCommand, "", "", SendPayrollBalanceFileCmdHandler);
}

// --- the table

struct CommandEntry {
    std::string_view name;
    VXCommand* (*create)();
};

template <class Command>
constexpr CommandEntry EntryOf() {
    return {Command::Name, []() -> VXCommand* { return new (std::nothrow) Command; }};
}

constexpr CommandEntry commands[] = {
    EntryOf<ProcessPayrollUsageDataVXCommand>(),
    EntryOf<ProcessPayrollNonDDDataVXCommand>(),
    {"vxw:show_edit_payroll_service_record_dialog", NewServiceRecordCommand},
    {balanceFileCommand, NewBalanceFileCommand},
    EntryOf<ShowEditPayrollServiceFeaturesDialogVXCommand>(),
    EntryOf<ShowInsertDataTestingToolVXCommand>(),
    EntryOf<ProcessAbandonSurvey>(),
};

} // namespace

namespace Factories {

class WendraVXCommandFactory final : public IVXCommandFactory {
public:
    VXCommand* CreateCommand(const Util::TString& name) override {
        const auto found = std::ranges::find(commands, std::string_view(name), &CommandEntry::name);
        return found == std::end(commands) ? nullptr : found->create();
    }
};

} // namespace Factories

Factories::IVXCommandFactory* GetVXCommandFactory() {
    static Factories::WendraVXCommandFactory factory;
    return &factory;
}
