// payroll-service FOLDER: the payroll service on this computer. It tells its port and the file with its authority,
// then obeys the lines that come in. It ends with its input, so also when its starter is gone.
#include "app/service/certificate.h"
#include "app/service/exchange.h"
#include "app/service/fields.h"
#include "app/service/orders.h"
#include "app/service/webserver.h"

#include <sys/stat.h>
#include <unistd.h>
#include <csignal>
#include <exception>
#include <filesystem>
#include <iostream>
#include <string>

namespace fs = std::filesystem;

namespace {

// The certificate of this run's authority, for as long as it runs.
class AuthorityFile {
public:
    AuthorityFile(const fs::path& folder, const Certificate& authority)
        : m_path(fs::absolute(folder / ("authority-" + std::to_string(getpid()) + ".pem"))) {
        authority.Write(m_path);
    }
    ~AuthorityFile() {
        std::error_code ignored;
        fs::remove(m_path, ignored);
    }
    AuthorityFile(const AuthorityFile&) = delete;
    AuthorityFile& operator=(const AuthorityFile&) = delete;
    const std::string& Path() const { return m_path.native(); }

private:
    fs::path m_path;
};

int Run(const std::string& folder) {
    fs::create_directories(folder);
    fs::permissions(folder, fs::perms::owner_all);
    // Authorities with one name would be taken for each other.
    const Certificate authority("Local Payroll Service " + std::to_string(getpid()));
    const Certificate certificate("localhost", &authority);
    const AuthorityFile file(folder, authority);
    Exchange exchange(folder);
    const WebServer server(certificate, [&](const WebRequest& request) { return exchange.Answer(request); });
    std::cout << fields::Join({"ready", std::to_string(server.Port()), file.Path()}) << std::endl;
    for (std::string order; std::getline(std::cin, order);)
        std::cout << Obey(exchange, order) << fields::End << std::endl;
    return 0;
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2) {
        std::cerr << "usage: payroll-service FOLDER\n";
        return 2;
    }
    umask(S_IRWXG | S_IRWXO);
    std::signal(SIGPIPE, SIG_IGN);
    std::signal(SIGINT, SIG_IGN); // Ctrl-C is for the program that started this one
    try {
        return Run(arguments[1]);
    } catch (const std::exception& error) {
        std::cerr << "payroll-service: " << error.what() << '\n';
        return 1;
    }
}
