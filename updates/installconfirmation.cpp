#include "updates/installconfirmation.h"

#include "foundation/modalform.h"
#include "host/corekit/scopedvalue.h"
#include "host/dialogkit/table.h"
#include "host/hostshell/application.h"
#include "host/small/remotesession.h"
#include "host/wagecalc/taxtable.h"
#include "host/windows/paths.h"
#include "resources/forms.h"
#include "resources/texts/itemsanddownloads.h"
#include "updates/disksettings.h"
#include "updates/diskupdate.h"

#include <algorithm>

namespace {

constexpr std::size_t fieldWidth = 30;
constexpr std::size_t nameWidth = 50;
constexpr std::size_t dateWidth = 10;

const CTaxTable* InstalledTaxTable() {
    constexpr std::uint32_t firstVersion = 1000;
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    return table && table->GetVersion() >= firstVersion ? table : nullptr;
}

// --- the confirmation

struct ChannelRow {
    std::string name;
};

std::int64_t ChannelTableProc(const std::vector<CChannel>& channels, TableTag* table, std::int16_t message,
                              std::int64_t value, ChannelRow* row) {
    const Column columns[] = {Column(&ChannelRow::name, Column::ReadOnly)};
    switch (message) {
    case TableMessage::MakeBuffer: return reinterpret_cast<std::int64_t>(new ChannelRow);
    case TableMessage::FreeBuffer: delete reinterpret_cast<ChannelRow*>(value); return 1;
    case TableMessage::Columns: return TableSetOffsets(table, columns);
    case TableMessage::RowCount: return std::ssize(channels);
    case TableMessage::ReadRow:
        if (value >= 0 && value < std::ssize(channels))
            row->name = TruncateToBytes(channels[static_cast<std::size_t>(value)].name, nameWidth);
        return 0;
    default: return 0;
    }
}

void FillConfirmation(FormWinTag* window, const CUpdateDataType& update, const CProduct& product) {
    namespace object = form::ConfirmInstall;
    const std::string installed = GetInstalledTaxTableText();
    const std::string onDisk = GetDiskTaxTableText(product);
    ObjSetText({window, object::Path}, update.path);
    ObjSetText({window, object::InstalledTable}, installed);
    ObjSetText({window, object::DiskTable}, onDisk);
    ObjSetText({window, object::LastDate}, GetLastUpdateDiskDate());
    ObjSetText({window, object::DiskDate}, TruncateToBytes(update.date, fieldWidth));
    if (!onDisk.empty() && (!InstalledTaxTable() || onDisk >= installed)) return;
    for (const std::int16_t label : {object::Newer, object::NewerEffect, object::NewerPaychecks, object::NewerAdvice})
        ObjHide({window, label});
    if (onDisk.empty()) return;
    for (const std::int16_t label : {object::Older, object::OlderEffect, object::OlderPaychecks, object::OlderAdvice})
        ObjShow({window, label});
}

// --- what's new

struct Offer {
    FormWinTag* form = nullptr;
    bool pageWanted = false;
};
Offer* openOffer = nullptr;

std::int64_t OfferFormProc(FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t object, std::int64_t,
                           std::int64_t) {
    if (event == FormEvent::Build) openOffer->form = form;
    if (event == FormEvent::Closing) openOffer->form = nullptr;
    if (event == FormEvent::Press && object == form::WhatsNew::Link) DisplayHtmlPage();
    return 0;
}

bool IsPageWanted() {
    Offer offer;
    const ScopedValue<Offer*> open(openOffer, &offer);
    ShowModalForm(form::WhatsNew::Id, OfferFormProc, {});
    return offer.pageWanted;
}

std::string GetNewInfoPagePath(const std::string& folder) { return folder + "NewInfo.html"; }

} // namespace

std::string GetInstalledTaxTableText() {
    const CTaxTable* const table = InstalledTaxTable();
    return table ? std::to_string(table->GetVersion()) : ResourceText(text::NoTaxTableInstalled).str();
}

std::string GetDiskTaxTableText(const CProduct& product) {
    const auto payroll = std::ranges::find_if(product.channels, &CChannel::isPayroll);
    return payroll == product.channels.end() ? "" : TruncateToBytes(payroll->version, fieldWidth);
}

std::string GetLastUpdateDiskDate() { return TruncateToBytes(lastUpdateDiskDate.Read("N/A"), dateWidth); }

InstallChoice ConfirmInstall(const CUpdateDataType& update, const CProduct& product) {
    const auto procedure = [&](FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                               std::int64_t) -> std::int64_t {
        if (event == FormEvent::Build) FillConfirmation(form, update, product);
        if (event == FormEvent::Center) FormWinCenterWindow(form);
        return 0;
    };
    const TableProc channels = [&](TableTag* table, std::int16_t message, std::int64_t value, void* row) {
        return ChannelTableProc(product.channels, table, message, value, static_cast<ChannelRow*>(row));
    };
    std::int16_t button = FormButton::Cancel;
    FormWinCreate(GetVXPInstance(), form::ConfirmInstall::Id, procedure, nullptr, GetVXFrameWind(), nullptr, true,
                  &button, {{form::ConfirmInstall::Contents, channels, sizeof(ChannelRow)}});
    if (button == FormButton::Ok) return InstallChoice::Install;
    return button == form::ConfirmInstall::OtherFile ? InstallChoice::OtherDisk : InstallChoice::Cancel;
}

void OfferNewInfoPage(const std::string& folder) {
    const std::string page = GetNewInfoPagePath(folder);
    if (IsFile(page.c_str()) && IsPageWanted()) LaunchBrowser(0, page, true, false, false);
}

void DisplayHtmlPage() {
    if (!openOffer || !openOffer->form) return;
    openOffer->pageWanted = true;
    FormWinClose(openOffer->form, FormButton::Ok);
}
