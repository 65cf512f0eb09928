#include "wizards/taxtracking.h"

#include "host/dialogkit/messages.h"
#include "host/wageassets/resources.h"
#include "resources/forms.h"
#include "resources/texts/itemsanddownloads.h"
#include "resources/texts/service.h"
#include "wizards/verifstate.h"
#include "wizards/vfywzbas.h"

namespace {

std::string ListSection(TextId leadIn, const Util::TString& items) {
    constexpr std::int32_t maxCharacters = 160;
    if (items.IsEmpty()) return {};
    const std::string shown = CutToWidth(items, maxCharacters);
    return ResourceText(leadIn).str() + shown + (shown == items.str() ? "" : "...\n") + "\n";
}

} // namespace

CVfyTaxTrack::CVfyTaxTrack(const CCPayItem& item)
    : CPayItem(item), name(item.GetName().str()), itemType(item.GetPayItemType()), tracking(item.GetW2Tracking()) {
    taxability.LoadFor(item);
}

// Returns whether anything had to be changed.
bool CVfyTaxTrack::FixTaxability() {
    Util::TString message = Util::FormatText(ResourceText(text::TaxabilityFixed).c_str(), name);
    if (!taxability.Fix(tracking, message)) return false;
    MessageContextContainer({HERE}).InfoMsgO(textlist::Service, message.str());
    return true;
}

void CVfyTaxTrack::InitTaxDependency() {
    taxability.Initialize(tracking, !IsValid());
    FixTaxability();
}

bool CVfyTaxTrack::CheckTaxDependency() {
    if (FixTaxability()) return false;
    Util::TString changes, dependsOn;
    taxability.ListDependencies(-1, -1, changes, dependsOn);
    if (changes.IsEmpty() && dependsOn.IsEmpty()) return true;
    const std::string question =
        ListSection(text::TaxabilityDependsOn, dependsOn) + ListSection(text::TaxabilityChanges, changes) +
        ResourceText(text::TaxabilityQuestion).str();
    return MessageContextContainer({HERE}).YesNoMsgO(
               textlist::ItemsAndDownloads.module, textlist::ItemsAndDownloads.number, text::TaxabilityCaption,
               question) == 1;
}

void CVfyWizBase::SetTaxTrackDescription(FormMgrTag* form) const {
    const CTaxTable* const table = VerifState::TaxTable();
    const std::optional<std::int32_t> entry = table ? table->GetTrackingEntry(m_taxTrack.tracking) : std::nullopt;
    const auto info = entry ? table->cc_GetTaxTrackInfo(*entry, GetToday().AsTaxDate()) : nullptr;
    const bool described = info && !info->description.IsEmpty();
    ObjSetText({form, form::Checkup::TrackingDescription},
               (described ? info->description : ResourceText(text::NoTrackingDescription)).str());
}
