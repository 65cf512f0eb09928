#include "app/state.h"

#include "app/commands.h"
#include "app/example/example.h"
#include "app/host/host.h"

#include <cstdlib>
#include <filesystem>
#include <iostream>

namespace fs = std::filesystem;

namespace state {

std::string Folder() {
    const char* set = std::getenv("PAYROLL_STATE");
    const fs::path folder = set && *set != '\0' ? fs::path(set) : fs::current_path() / "state";
    if (fs::create_directories(folder)) fs::permissions(folder, fs::perms::owner_all);
    return folder.string();
}

std::string AppFolder() {
    return Folder() + "/application";
}

bool IsOwn(const std::string& name) {
    for (const char* own : {"application", "pin", "service", "service.lock", "SharedInfo"}) {
        if (name == own) return true;
    }
    return name.starts_with("bakery.company") || name.starts_with("garage.company");
}

std::string CompanyPath(const std::string& name) {
    if (name != "bakery" && name != "garage") {
        throw UsageError("There is no example company \"" + name + "\". There are: bakery, garage.");
    }
    return Folder() + "/" + name + ".company";
}

namespace {

// Made beside its place, so that a company that could not be finished is never taken for one.
void Make(const std::string& name, const std::string& path) {
    std::cerr << "Making the example company ...\n";
    const std::string draft = path + ".new";
    for (const char* tail : {"", "-wal", "-shm", ".lock"}) fs::remove(draft + tail);
    name == "garage" ? example::MakeGarage(draft) : example::MakeBakery(draft);
    example::GiveServices();
    host::CloseCompany();
    fs::remove(draft + ".lock");
    fs::rename(draft, path);
}

}

Session::Session(const std::string& company) {
    const std::string path = CompanyPath(company);
    host::Start({.folder = AppFolder()});
    if (!fs::exists(path)) Make(company, path);
    host::OpenCompany(path, "Rosa");
    host::RunMessages();
}

Session::~Session() {
    host::Stop();
}

}
