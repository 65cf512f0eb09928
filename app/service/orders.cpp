#include "app/service/orders.h"

#include "app/service/account.h"
#include "app/service/billpayments.h"
#include "app/service/channels.h"
#include "app/service/efileengine.h"
#include "app/service/exchange.h"
#include "app/service/fields.h"
#include "app/service/staff.h"
#include "host/ofxmodel/utility.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <functional>
#include <map>
#include <stdexcept>

namespace {

using Tokens = std::vector<std::string>;

std::string Text(std::int64_t number) { return std::to_string(number); }

std::string Line(std::initializer_list<std::string_view> values) { return fields::Join(values) + '\n'; }

Account Known(Exchange& service, const std::string& userId) {
    if (!Account::Exists(service.Folder(), userId))
        throw std::runtime_error("The payroll service has no account " + userId + " yet. Send a payroll first.");
    return {service.Folder(), userId};
}

Account KnownOrNew(Exchange& service, const std::string& userId) {
    if (!Account::IsUserId(userId))
        throw std::runtime_error("The company's payroll user ID is not valid: use up to 31 letters, digits or \"-\".");
    return {service.Folder(), userId};
}

std::string Misbehave(Exchange& service, const Tokens& tokens) {
    const auto pass = static_cast<Pass>(std::stoi(tokens.at(3)));
    if (!service.faults.Plan(tokens.at(1), std::stoi(tokens.at(2)), pass))
        throw std::runtime_error("The payroll service cannot simulate a fault named \"" + tokens.at(1) + "\".");
    return {};
}

std::string Behave(Exchange& service, const Tokens&) {
    service.faults.Forget();
    return {};
}

std::string SignIn(Exchange& service, const Tokens& tokens) {
    service.SignIn(tokens.at(1));
    return {};
}

std::string SetClock(Exchange& service, const Tokens& tokens) {
    service.clockAhead = std::stoll(tokens.at(1)) - std::time(nullptr);
    return {};
}

std::string ListFaults(Exchange&, const Tokens&) {
    std::string lines;
    for (const FaultName& fault : faultNames) lines += Line({fault.name, fault.what});
    return lines;
}

std::string ListCompanies(Exchange& service, const Tokens&) {
    std::string lines;
    for (const std::string& userId : Account::All(service.Folder())) lines += Line({userId});
    return lines;
}

// --- the staff's commands; the first argument is the user ID

std::unique_ptr<OEDataObj> RecordOf(const std::string& text) {
    try {
        return ReadKept({.text = text});
    } catch (const DamagedAccount&) {
        throw std::runtime_error("A change must hold exactly one readable record.");
    }
}

OEPayrollDateTime DateOf(const std::string& text) {
    const auto date = OEDateTimeBase::Read(text);
    if (!date || date->IsEmpty()) throw std::runtime_error("\"" + text + "\" is not a date.");
    return OEPayrollDateTime(*date);
}

std::string AddRecord(Exchange& service, const Tokens& tokens) {
    Account account = Known(service, tokens.at(1));
    return Line({Text(staff::Add(account, *RecordOf(tokens.at(2)), std::stoll(tokens.at(3))))});
}

std::string ChangeRecord(Exchange& service, const Tokens& tokens) {
    Account account = Known(service, tokens.at(1));
    staff::Change(account, *RecordOf(tokens.at(2)));
    return {};
}

std::string DeleteRecord(Exchange& service, const Tokens& tokens) {
    Account account = Known(service, tokens.at(1));
    const auto kind = std::ranges::find(kinds, tokens.at(2), &KindInfo::name);
    if (kind == kinds.end()) throw std::runtime_error("There are no records of the kind \"" + tokens.at(2) + "\".");
    staff::Delete(account, static_cast<Kind>(kind - kinds.begin()), std::stoll(tokens.at(3)));
    return {};
}

std::string ReturnDeposit(Exchange& service, const Tokens& tokens) {
    Account account = Known(service, tokens.at(1));
    return Line({Text(staff::ReturnDeposit(account, std::stoll(tokens.at(2)), DateOf(tokens.at(3)), tokens.at(4)))});
}

std::string Warn(Exchange& service, const Tokens& tokens) {
    KnownOrNew(service, tokens.at(1)).Warn({tokens.at(2), tokens.at(3)});
    return {};
}

std::string StartTaxService(Exchange& service, const Tokens& tokens) {
    Account account = KnownOrNew(service, tokens.at(1));
    Account::RollbackOnExit change(account);
    account.StartTaxService(DateOf(tokens.at(2)));
    change.Commit();
    return {};
}

// Creates the account if needed: the provider knows a subscription before the company first connects.
std::string SetServices(Exchange& service, const Tokens& tokens) {
    Account account = KnownOrNew(service, tokens.at(1));
    Account::RollbackOnExit change(account);
    const auto set = [&](std::string_view name, const std::string& token) {
        if (token == "-") return; // leaves this status unchanged
        const auto mode = static_cast<std::uint16_t>(std::stoi(token));
        const Account::Mode before = account.GetMode(name);
        if (before.changed == 0 || before.mode != mode) account.SetMode(name, mode);
    };
    set(directDepositMode, tokens.at(2));
    set(taxServiceMode, tokens.at(3));
    const bool lacksStart = account.GetMode(taxServiceMode).mode == OEModeActive && account.TaxServiceStart().IsEmpty();
    if (lacksStart && tokens.size() > 4 && !tokens[4].empty()) account.StartTaxService(DateOf(tokens[4]));
    change.Commit();
    return {};
}

std::string Subscribe(Exchange& service, const Tokens& tokens) {
    Account account = KnownOrNew(service, tokens.at(1));
    Account::RollbackOnExit change(account);
    const auto wasNeverSet = [&](std::string_view name) { return account.GetMode(name).changed == 0; };
    // A PIN that is missing later has been reset, and the next sign-on sets it.
    if (wasNeverSet(directDepositMode) && !account.HasPin()) account.SetPin(tokens.at(2));
    const auto set = [&](std::string_view name, const std::string& status) {
        if (!status.empty() && wasNeverSet(name)) account.SetMode(name, static_cast<std::uint16_t>(std::stoi(status)));
    };
    set(directDepositMode, tokens.at(3));
    set(taxServiceMode, tokens.at(3));
    set(vendorDepositsMode, tokens.at(4));
    if (const std::string& key = tokens.at(5); !key.empty() && account.Detail(eFileKeyDetail).empty())
        account.SetDetail(eFileKeyDetail, key);
    account.SetDetail(employerIdDetail, WithoutHyphen(tokens.at(6)));
    change.Commit();
    return {};
}

std::string SetPin(Exchange& service, const Tokens& tokens) {
    KnownOrNew(service, tokens.at(1)).SetPin(tokens.at(2));
    return {};
}

std::string SetRealm(Exchange& service, const Tokens& tokens) {
    KnownOrNew(service, tokens.at(1)).SetRealm(tokens.at(2));
    return {};
}

std::string SetVendorDeposits(Exchange& service, const Tokens& tokens) {
    Account account = KnownOrNew(service, tokens.at(1));
    Account::RollbackOnExit change(account);
    account.SetMode(vendorDepositsMode, static_cast<std::uint16_t>(std::stoi(tokens.at(2))));
    change.Commit();
    return {};
}

std::string SubscribeToEFile(Exchange& service, const Tokens& tokens) {
    KnownOrNew(service, tokens.at(1)).SetDetail(eFileKeyDetail, tokens.at(2));
    return {};
}

std::string DecideAsAgency(Exchange& service, const Tokens& tokens) {
    Known(service, tokens.at(1));
    DecideForAgency(service, tokens.at(1), tokens.at(2), tokens.at(3) == "acknowledge");
    return {};
}

// --- what the service holds

std::string ShowEFileHoldings(Exchange& service, const Tokens& tokens) {
    Known(service, tokens.at(1));
    return ListEFileHoldings(service.Folder(), tokens.at(1));
}

std::string ShowVendorHoldings(Exchange& service, const Tokens& tokens) {
    Known(service, tokens.at(1));
    return ListVendorHoldings(service.Folder(), tokens.at(1));
}

std::string LinesOf(const OEDataObj& record) {
    std::string lines;
    for (const OEContent::Child& child : record.GetContent().children) {
        const std::string kind = OETagDictionary::GetName(child.object->GetType());
        if (!kind.ends_with("LINE")) continue;
        lines += Line({"line", kind, Text(NumberOf(*child.object, OE_ID_HALVPS_PITEMID).value_or(0)),
                       Text(CentsOf(*child.object, OE_ID_HALVPS_AMT).value_or(0))});
    }
    return lines;
}

std::string KindOfItem(const OEDataObj& item) {
    const auto& children = item.GetContent().children;
    return children.empty() ? "" : OETagDictionary::GetName(children.front().object->GetType());
}

std::string Shown(const KeptRecord& kept) {
    const std::string_view name = Of(kept.kind).name;
    if (kept.deleted) return Line({"deleted", name, Text(kept.id)});
    const std::unique_ptr<OEDataObj> held = ReadKept(kept);
    const OEDataObj& record = *held;
    const bool paycheck = kept.kind == Kind::Paycheck;
    switch (kept.kind) {
    case Kind::Person:
        return Line({name, Text(kept.id), kept.uniqueId, ValueOf(record, OE_ID_HALVPS_EMPNAME),
                     ValueOf(record, OE_ID_HALVPS_INACTIVE)});
    case Kind::Item:
        return Line({name, Text(kept.id), kept.uniqueId, ValueOf(record, OE_ID_HALVPS_PITEMNAME), KindOfItem(record)});
    case Kind::Company: return Line({"legal name", ValueOf(record, OE_ID_HALVPS_LEGALNAME)});
    default: break;
    }
    return Line({name, Text(kept.id), kept.uniqueId, Text(NumberOf(record, OE_ID_HALVPS_EMPID).value_or(0)),
                 DayOf(record, OE_ID_HALVPS_DTTX), Text(CentsOf(record, OE_ID_HALVPS_AMT).value_or(0)),
                 Text(NumberOf(record, paycheck ? OE_ID_HALVPS_PAYCHKTYPE : OE_ID_HALVPS_PAYROLLTXTYPE).value_or(0)),
                 ValueOf(record, OE_ID_HALVPS_VOID)}) +
           LinesOf(record);
}

std::string ShowHoldings(Exchange& service, const Tokens& tokens) {
    Account account = Known(service, tokens.at(1));
    std::string lines =
        Line({"next", Text(account.Token()), Text(account.NextId(Kind::Person)), Text(account.NextId(Kind::Item)),
              Text(account.NextId(Kind::Paycheck)), Text(account.NextId(Kind::Transaction))});
    const bool needsPin = account.IsRestricted();
    for (const Kind kind : {Kind::Company, Kind::Person, Kind::Item, Kind::Paycheck, Kind::Transaction}) {
        account.Each(kind, [&](const KeptRecord& kept) {
            lines += Shown(kept);
            if (kept.deleted) return;
            if (kind == Kind::Paycheck) lines += Line({"deposited", Text(account.DepositWithdrawn(kept.uniqueId))});
            if (needsPin && kept.withoutPin) lines += Line({"without pin", Of(kind).name});
        });
    }
    return lines;
}

const std::map<std::string, std::function<std::string(Exchange&, const Tokens&)>> orders{
    {"misbehave", Misbehave},
    {"misbehaviours", ListFaults},
    {"behave", Behave},
    {"companies", ListCompanies},
    {"holdings", ShowHoldings},
    {"vendor holdings", ShowVendorHoldings},
    {"vendor deposits", SetVendorDeposits},
    {"e-file holdings", ShowEFileHoldings},
    {"e-file key", SubscribeToEFile},
    {"agency", DecideAsAgency},
    {"add", AddRecord},
    {"change", ChangeRecord},
    {"delete", DeleteRecord},
    {"return deposit", ReturnDeposit},
    {"warn", Warn},
    {"start tax service", StartTaxService},
    {"subscribe", Subscribe},
    {"services", SetServices},
    {"realm", SetRealm},
    {"sign in", SignIn},
    {"pin", SetPin},
    {"clock", SetClock},
};

} // namespace

std::string RunCommand(Exchange& service, Channels& channels, const std::string& order) {
    const Tokens tokens = fields::Split(order);
    const auto found = orders.find(tokens.front());
    try {
        if (auto output = channels.RunCommand(tokens)) return *output;
        if (found == orders.end())
            throw std::runtime_error("The payroll service has no command \"" + tokens.front() + "\". Rebuild it.");
        const std::lock_guard lock(service.Mutex());
        return found->second(service, tokens);
    } catch (const std::exception& error) {
        return fields::Refused + fields::Join({error.what()}) + '\n';
    }
}
