#pragma once
// The description of an update disk, "update3.dat": the products on the disk and, for each, the channels to update.
//
//     <LundaDiskUpdate> Format, Hash, Id
//       <ChannelUpdates> Date
//         <Product> Release, Path
//           <Channel> Name, Alias, File, Version, Desc, Value
//
// The file is not signed, so every value in it is untrusted.
#include <cstdint>
#include <string>
#include <vector>

inline constexpr char updateDescriptionName[] = "update3.dat";
inline constexpr char payrollAlias[] = "_PAYROLL";

struct CChannel {
    std::string name;
    std::string alias;
    std::string file;
    std::string version;
    std::string desc;
    std::string value; // the file's weight in the progress display
    bool isPayroll = false;
};

struct CProduct {
    std::string release;
    std::string path; // relative to the description's folder, with a trailing backslash
    std::vector<CChannel> channels;
};

enum class InstallChoice : std::int16_t { Cancel = 0, OtherDisk = 1, Install = 2 };

struct CUpdateDataType {
    std::string path; // of the description; set before reading
    std::string format;
    std::string hash;
    std::string id;
    std::string date;
    std::vector<CProduct> products;
    InstallChoice choice = InstallChoice::Cancel;
};

// Fills an empty description from the file at its path. After a failure its content must not be used.
bool ReadLundaDiskUpdateFile(CUpdateDataType& update);

// Returns the channel of the delivery service; "" for an unknown alias, which is reported.
std::string Alias2SMChannel(const std::string& alias, bool* isPayroll = nullptr);

std::string FolderOfFile(const std::string& path); // with drive and trailing backslash
inline std::string ProductFolder(const CUpdateDataType& update, const CProduct& product) {
    return FolderOfFile(update.path) + product.path;
}
