#include "webservices/cloudpreference.h"

#include "host/filingbridge/blobs.h"

#include <memory>
#include <string>

namespace {

constexpr std::uint64_t maxRecordKeyLength = 39;

const char* TextOf(bool yes) { return yes ? "TRUE" : "FALSE"; }

} // namespace

CloudPreference* CloudPreference::Load(Util::TString key) {
    const Util::TString text = FetchData(GetRecordKey(key));
    if (text.IsEmpty()) return nullptr;
    auto setting = std::make_unique<CloudPreference>();
    setting->SetKey(key);
    if (text == TextOf(true)) setting->SetBooleanValue(true);
    else if (text == TextOf(false)) setting->SetBooleanValue(false);
    else setting->SetStringValue(text);
    return setting.release();
}

void CloudPreference::SetBooleanValue(std::uint8_t value) {
    m_boolean = value;
    SetType(CloudPreferenceBoolean);
}

void CloudPreference::SetStringValue(Util::TString value) {
    m_text = value;
    SetType(CloudPreferenceText);
}

std::uint8_t CloudPreference::Save() {
    if (!Validate()) return false;
    std::string content;
    if (m_type == CloudPreferenceBoolean) content = TextOf(m_boolean);
    if (m_type == CloudPreferenceText) content = m_text.str();
    const auto size = static_cast<std::int32_t>(content.size());
    return BlobUnprotectedStorage::Save(GetRecordKey(m_key), size, content.data()) >= 0;
}

std::uint8_t CloudPreference::IsDirty() const {
    if (m_key.IsEmpty()) return false;
    const Util::TString stored = FetchData(GetRecordKey(m_key));
    if (m_type == CloudPreferenceBoolean) return stored == TextOf(!m_boolean);
    return m_type != CloudPreferenceText || stored != m_text;
}

std::uint8_t CloudPreference::Validate() const {
    return !m_key.IsEmpty() && GetRecordKey(m_key).GetLength() <= maxRecordKeyLength && m_type != CloudPreferenceNone;
}

Util::TString CloudPreference::FetchData(Util::TString blobName) {
    std::uint64_t size = 0;
    if (BlobUnprotectedStorage::GetSize(blobName, size) < 0 || size == 0) return {};
    std::string text(size, '\0');
    if (BlobUnprotectedStorage::GetData(blobName, size, text.data()) < 0) return {};
    return text.c_str();
}

Util::TString CloudPreference::GetRecordKey(Util::TString key) { return "Cloud_Pref_" + key.str(); }
