#include "exchange/payrolldatawarningformatter.h"

#include "exchange/onlinesendmanager.h"
#include "exchange/payrolldatawarningsummary.h"
#include "foundation/ofxtext.h"
#include "host/corekit/text.h"
#include "host/ofxmodel/objects.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"

namespace {

std::string TextOr(const OEString& text, TextId fallback) {
    if (text.IsEmpty() || IsOfxMarker(text)) return ResourceText(fallback).str();
    return std::string(text.View());
}

} // namespace

const OEWarning* PayrollDataWarningResponseFormatter::WarningOf(std::int32_t item, std::int32_t index) const {
    if (!m_summary || item != COnlineSendManager::ServerWarning || index != 0) return nullptr;
    return static_cast<const PayrollDataWarningResponseSummary&>(*m_summary).GetWarning();
}

std::string PayrollDataWarningResponseFormatter::GetResponseDetail(std::int32_t item, std::int32_t index) {
    const OEWarning* const warning = WarningOf(item, index);
    return warning ? Util::XMLDecode(TextOr(warning->GetMsgBody(), text::DefaultWarningBody)).str() : "";
}

std::string PayrollDataWarningResponseFormatter::GetResponseSummary(std::int32_t item, std::int32_t index) {
    const OEWarning* const warning = WarningOf(item, index);
    return warning ? TextOr(ReadOfxText(warning->GetMsgTitle()), text::DefaultWarningTitle) : "";
}
