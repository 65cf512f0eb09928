#include "app/service/records.h"

#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/builder.h"
#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/file.h"
#include "host/ofxmodel/parser.h"
#include "host/ofxmodel/utility.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdio>

namespace {

// `deep` also completes the aggregates that both have.
void Complete(OEDataObj& changed, OEDataObj& before, bool deep) {
    OEContent& now = changed.GetContent();
    OEContent& old = before.GetContent();
    std::vector<OEValue> missing;
    for (const OEValue value : old.values) {
        if (!now.values.Has(value.tag)) missing.push_back(value);
    }
    for (const OEValue& value : missing) now.values.Add(value);

    OEContent::Children children = now.children;
    for (OEContent::Child& child : old.children) {
        const auto mine = std::ranges::find(now.children, child.key, &OEContent::Child::key);
        if (mine == now.children.end()) {
            children.push_back(child);
            child.object = nullptr;
        } else if (deep && child.key < OEContent::List) {
            Complete(*mine->object, *child.object, true);
        }
    }
    std::erase_if(old.children, [](const OEContent::Child& child) { return !child.object; });
    std::ranges::stable_sort(children, {}, &OEContent::Child::key);
    now.children = std::move(children);
}

} // namespace

std::string_view ValueOf(const OEDataObj& object, OETagID element) {
    const std::string_view text = object.GetContent().values.Find(element).text;
    return text == ofx::NoValue || text == ofx::EmptyText ? std::string_view() : text;
}

std::optional<std::int64_t> NumberOf(const OEDataObj& object, OETagID element) {
    const std::string_view text = ValueOf(object, element);
    std::int64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (text.empty() || error != std::errc() || end != text.data() + text.size()) return {};
    return number;
}

std::optional<std::int64_t> CentsOf(const OEDataObj& object, OETagID element) {
    constexpr std::int64_t tooManyCents = 1'000'000'000'00;
    const auto amount = OEPayrollAmount::Read(ValueOf(object, element));
    if (!amount || amount->IsEmpty()) return {};
    std::int64_t cents = amount->GetDigits();
    std::int16_t decimals = amount->GetDecimals();
    for (; decimals < 2 && cents < tooManyCents; ++decimals) cents *= 10;
    for (; decimals > 2; --decimals) cents = cents / 10 + (decimals == 3 && cents % 10 >= 5 ? 1 : 0);
    if (cents >= tooManyCents) return {};
    return cents * amount->GetSign();
}

std::string DayOf(const OEDataObj& object, OETagID element) {
    const auto date = OEDateTimeBase::Read(ValueOf(object, element));
    if (!date || date->IsEmpty()) return {};
    char text[40];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d", date->GetFullYear(), date->GetMonth(), date->GetDay());
    return text;
}

const OEDataObj* ChildOf(const OEDataObj& object, OETagID element) {
    const OEDataObj* found = nullptr;
    EachChild(object, element, [&](const OEDataObj& child) { found = &child; });
    return found;
}

std::string Named(Kind kind, const OEDataObj& record) {
    std::string text(Of(kind).label);
    if (const auto id = NumberOf(record, Of(kind).id)) text += " " + std::to_string(*id);
    std::string name(ValueOf(record, kind == Kind::Item ? OE_ID_HALVPS_PITEMNAME : OE_ID_HALVPS_EMPNAME));
    std::erase_if(name, [](unsigned char character) { return std::iscntrl(character); }); // messages also go to the log
    return name.empty() ? text : text + " (" + name + ")";
}

void DropValues(OEDataObj& object, std::initializer_list<OETagID> elements) {
    object.GetContent().values.EraseIf([&](const OEValue& value) {
        return std::ranges::count(elements, value.tag) != 0;
    });
}

void DropLists(OEDataObj& object, OETagID butThese) {
    object.RemoveChildren([&](const OEContent::Child& child) {
        return child.key >= OEContent::List && child.object->GetType() != butThese;
    });
}

void KeepIdentityOnly(OEDataObj& record) {
    static constexpr OETagID identity[] = {
        OE_ID_HALVPS_VXUNIQUEID,  OE_ID_HALVPS_EMPID, OE_ID_HALVPS_PITEMID,    OE_ID_HALVPS_PAYCHKID,
        OE_ID_HALVPS_PAYROLLTXID, OE_ID_HALVPS_DTTX,  OE_ID_HALVPS_PAYCHKTYPE, OE_ID_HALVPS_PAYROLLTXTYPE};
    record.GetContent().values.EraseIf([](const OEValue& value) {
        return std::ranges::count(identity, value.tag) == 0;
    });
    record.RemoveChildren([](const OEContent::Child&) { return true; });
}

void KeepRest(Kind kind, OEDataObj& changed, OEDataObj& before, bool isExcerpt) {
    const bool wasVoid = kind == Kind::Paycheck && ValueOf(before, OE_ID_HALVPS_VOID) == "Y";
    const bool isVoid = wasVoid || ValueOf(changed, OE_ID_HALVPS_VOID) == "Y";
    if (wasVoid) DropValues(changed, {OE_ID_HALVPS_VOID});
    // This flag comes with all of a person's custom fields, of which there may be none left.
    if (changed.ValidateTag(OE_ID_HALVPS_HASCUSTOMFIELD)) DropLists(before);
    // A paycheck with its amount brings all lines. Only the deposits may be left out, and a void ends those too.
    const bool wholePaycheck = kind == Kind::Paycheck && changed.ValidateTag(OE_ID_HALVPS_AMT);
    if (wholePaycheck) DropLists(before, isVoid ? OE_ID_UNKNOWN : OE_ID_HALVPS_DIRDEPLINE);
    // For a person that a paycheck refers to, only the balances are sent.
    const bool balancesOnly = kind == Kind::Person && !changed.ValidateTag(OE_ID_HALVPS_INACTIVE);
    Complete(changed, before, isExcerpt || balancesOnly || kind == Kind::Company);
}

std::set<std::int64_t> IdsIn(std::string_view texts, Kind kind) {
    const std::string tag = std::string("<") + OETagDictionary::GetName(Of(kind).id) + ">"; // values hold no "<"
    std::set<std::int64_t> ids;
    for (std::size_t at = 0; (at = texts.find(tag, at)) != std::string_view::npos;) {
        at += tag.size();
        std::int64_t id = 0;
        if (std::from_chars(texts.data() + at, texts.data() + texts.size(), id).ec == std::errc()) ids.insert(id);
    }
    return ids;
}

std::string WriteRecord(OEDataObj& record, Kind kind) {
    record.SetType(Of(kind).changed);
    constexpr std::uint32_t usualSize = 4096;
    OEBuffer text(usualSize, usualSize);
    WriteObject(record, text, OENoLineEnds, false);
    return std::string(text.View());
}

std::unique_ptr<OEPayrollUpdateData> ReadRecords(std::string_view texts) {
    constexpr std::string_view before = "<OFX><PAYROLLMSGSRSV1><PAYROLLUPDATERS><PAYROLLUPDATEDATA>";
    constexpr std::string_view behind = "</PAYROLLUPDATEDATA></PAYROLLUPDATERS></PAYROLLMSGSRSV1></OFX>";
    OEBuffer text(static_cast<std::uint32_t>(before.size() + texts.size() + behind.size()));
    for (const std::string_view part : {before, texts, behind})
        text.Append(part.data(), static_cast<std::uint32_t>(part.size()));
    OEFileRs file;
    const OEParseStatus status = OESimpleParser().Parse(&text, &file);
    if (status != OEParseGood && status != OEParseUnknownSkipped) return nullptr;
    OEPayrollUpdateRs* const update = file.GetResponse(0)->GetMessageSet(0)->GetSync(0);
    std::unique_ptr<OEPayrollUpdateData> data(update->GetPayrollUpdateData());
    update->GetContent().children.clear();
    return data;
}
