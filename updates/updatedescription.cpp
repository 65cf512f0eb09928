#include "updates/updatedescription.h"

#include "host/commandhub/xmlrecord.h"
#include "host/hostbase/files.h"
#include "host/hostshell/delivery.h"
#include "updates/disksettings.h"
#include "updates/updatedigest.h"

#include <algorithm>
#include <charconv>

namespace {

enum : AnXMLHelpError { InvalidContent = 16, UnknownChannel = 17 };
constexpr bool mandatory = true, optional = false;

constexpr char patchAlias[] = "_PATCH";
constexpr char stratumPatchAlias[] = "_EPATCH"; // replaces it in installations of the stratum below
constexpr char stratumWithOwnPatches[] = "bel_stratum";

struct ChannelAlias {
    const char* alias;
    const char* channel; // null for the installation's patch channel
    bool isAllowedOnDisk = true;
};
constexpr ChannelAlias aliases[] = {
    {payrollAlias, "Payroll"},   {"_FVIEWER", "fviewer"},    {"_FEDFORM", "fedforms"},
    {"_STATEFO", "stateforms"},  {patchAlias, nullptr},      {stratumPatchAlias, nullptr},
    {"_NEWFEAT", "NewFeatures"}, {"_GUIDE", "Guide"},        {"_MESSAGE", "Message"},
    {"_PROFILE", "Profile"},     {"_HELP1", "Help1"},        {"_SUMARA", "Sumara", false},
    {"_LUNDA", "Lunda", false},  {"_KESH", "Kesh00", false}, {"_QUENDA", "Vantor", false},
};

const ChannelAlias* FindAlias(const std::string& alias) {
    const auto* const found = std::ranges::find(aliases, alias, &ChannelAlias::alias);
    return found == std::end(aliases) ? nullptr : found;
}

bool IsPatchOfOtherInstallation(const std::string& alias) {
    const CAppParameters* const parameters = CAppParameters::Instance();
    const bool hasOwnPatches = parameters && parameters->GetStratumName() == stratumWithOwnPatches;
    return alias == (hasOwnPatches ? patchAlias : stratumPatchAlias);
}

// The state that the records share while one file is read.
struct Reading {
    CUpdateDataType& target;
    std::uint32_t checksum = 0;
};

// --- fields

class AnXMLFormatField : public AnXMLField {
public:
    AnXMLFormatField() : AnXMLField("Format", true, mandatory) {}
    AnXMLHelpError Begin(const Util::TString& value) override {
        if (value == "1.0") return AnXMLField::Begin(value);
        Log::Trace("\nLunda Disk Update: The format of the Vexley Lunda Disk Install file is not compatible with this "
                   "version of Vexley.\n");
        return InvalidContent;
    }
};

class AnXMLAliasField : public AnXMLField {
public:
    AnXMLAliasField() : AnXMLField("Alias", true, mandatory) {}
    AnXMLHelpError Begin(const Util::TString& value) override {
        const ChannelAlias* const known = FindAlias(value);
        if (known && known->isAllowedOnDisk) return AnXMLField::Begin(value);
        Log::Trace("\nLunda Disk Update: The Vexley Lunda Disk Install file references the '%s' channel,\nwhich cannot "
                   "be processed by this version of Vexley.\n",
                   value);
        return UnknownChannel;
    }
};

// --- records; each stores the values of its fields at its end

class AnXMLChannelRecord : public AnXMLRecord {
public:
    explicit AnXMLChannelRecord(Reading& reading) : AnXMLRecord("Channel"), m_reading(reading) {
        for (AnXMLField* field : Fields()) Add(field);
    }

    AnXMLHelpError End() override {
        for (const AnXMLField* field : Fields()) m_reading.checksum += ComputeUpdateTextDigest(field->Value());
        if (IsPatchOfOtherInstallation(m_alias.Value())) return XmlRecordError::None;
        CChannel& channel = m_reading.target.products.back().channels.emplace_back();
        channel.name = m_name.Value().str();
        channel.alias = m_alias.Value().str();
        channel.file = m_file.Value().str();
        channel.version = m_version.Value().IsEmpty() ? "N/A" : m_version.Value().str();
        channel.desc = m_desc.Value().str();
        channel.value = m_value.Value().IsEmpty() ? "1" : m_value.Value().str();
        return XmlRecordError::None;
    }

private:
    std::vector<AnXMLField*> Fields() { return {&m_name, &m_alias, &m_file, &m_version, &m_desc, &m_value}; }

    Reading& m_reading;
    AnXMLField m_name{"Name", true, mandatory};
    AnXMLAliasField m_alias;
    AnXMLField m_file{"File", true, mandatory};
    AnXMLField m_version{"Version", true, optional};
    AnXMLField m_desc{"Desc", true, optional};
    AnXMLField m_value{"Value", true, optional};
};

class AnXMLProductRecord : public AnXMLRecord {
public:
    explicit AnXMLProductRecord(Reading& reading)
        : AnXMLRecord("Product"), m_products(reading.target.products), m_channel(reading) {
        Add(&m_release);
        Add(&m_folder);
        Add(&m_channel);
    }

    AnXMLHelpError Begin() override {
        m_products.emplace_back();
        return XmlRecordError::None;
    }
    AnXMLHelpError End() override {
        m_products.back().release = m_release.Value().str();
        m_products.back().path = m_folder.Value().str();
        return XmlRecordError::None;
    }

private:
    std::vector<CProduct>& m_products;
    AnXMLField m_release{"Release", true, mandatory};
    AnXMLField m_folder{"Path", true, mandatory};
    AnXMLChannelRecord m_channel;
};

class AnXMLChannelUpdatesRecord : public AnXMLRecord {
public:
    explicit AnXMLChannelUpdatesRecord(Reading& reading)
        : AnXMLRecord("ChannelUpdates"), m_target(reading.target), m_product(reading) {
        Add(&m_date);
        Add(&m_product);
    }

    AnXMLHelpError End() override {
        m_target.date = m_date.Value().str();
        return XmlRecordError::None;
    }

private:
    CUpdateDataType& m_target;
    AnXMLField m_date{"Date", true, mandatory};
    AnXMLProductRecord m_product;
};

class ALundaDiskUpdateXMLRecord : public AnXMLRecord {
public:
    explicit ALundaDiskUpdateXMLRecord(CUpdateDataType& target) : AnXMLRecord("LundaDiskUpdate"), m_reading{target} {
        Add(&m_format);
        Add(&m_hash);
        Add(&m_id);
        Add(&m_updates);
    }

    AnXMLHelpError ReadXMLFiles() {
        m_path = m_reading.target.path;
        const AnXMLHelpError error = ReadXMLFile();
        if (error != XmlRecordError::None) Log::Plain(Util::LogError, "Vexley Payroll Disk Update: " + Describe());
        return error;
    }

    AnXMLHelpError End() override {
        CUpdateDataType& target = m_reading.target;
        target.format = m_format.Value().str();
        target.hash = m_hash.Value().str();
        target.id = m_id.Value().str();
        if (target.hash.empty() || IsChecksum(target.hash)) return XmlRecordError::None;
        Log::Trace("\nLunda Disk Update: The content of the Vexley Lunda Disk Install file appears to have been "
                   "tampered with.\n");
        target.choice = InstallChoice::Cancel;
        return InvalidContent;
    }

private:
    // The file holds the checksum as a signed number.
    bool IsChecksum(const std::string& text) const {
        std::int32_t number = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        return error == std::errc() && *end == '\0' && static_cast<std::uint32_t>(number) == m_reading.checksum;
    }

    Reading m_reading;
    AnXMLFormatField m_format;
    AnXMLField m_hash{"Hash", true, optional};
    AnXMLField m_id{"Id", true, optional};
    AnXMLChannelUpdatesRecord m_updates{m_reading};
};

} // namespace

bool ReadLundaDiskUpdateFile(CUpdateDataType& update) {
    return ALundaDiskUpdateXMLRecord(update).ReadXMLFiles() == XmlRecordError::None;
}

std::string Alias2SMChannel(const std::string& alias, bool* isPayroll) {
    if (isPayroll) *isPayroll = alias == payrollAlias;
    if (const ChannelAlias* const known = FindAlias(alias))
        return known->channel ? known->channel : DeliverySystemChannelMap::Instance().GetPatchChannelName().str();
    Log::Error("\nLunda Disk Update: Error occurred when converting unknown alias %s to channel\n", alias);
    ReportDiskUpdateError();
    return "";
}

std::string FolderOfFile(const std::string& path) {
    Util::TString drive, folder, name, extension;
    GlueSplit(path.c_str(), drive, folder, name, extension);
    return drive + folder;
}
