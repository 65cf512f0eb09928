// payroll-service FOLDER: the local payroll service. It prints its port and the path of its authority's certificate,
// then runs the commands on its input. It exits at the end of the input, so also when its parent process is gone.
#include "app/service/accountservice.h"
#include "app/service/billpayments.h"
#include "app/service/certificate.h"
#include "app/service/channels.h"
#include "app/service/efileengine.h"
#include "app/service/exchange.h"
#include "app/service/fields.h"
#include "app/service/orders.h"
#include "app/service/pages.h"
#include "app/service/webserver.h"
#include "host/filingbridge/efexml.h"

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
    // Authorities with the same name would be confused.
    const Certificate authority("Local Payroll Service " + std::to_string(getpid()));
    const Certificate certificate("localhost", &authority);
    const AuthorityFile file(folder, authority);
    Exchange exchange(folder);
    Pages pages(exchange);
    Channels channels(folder);
    const WebServer server(certificate, [&](const WebRequest& request) {
        if (request.path.starts_with("/pages/")) return pages.Respond(request);
        if (request.path == accountServicePath) return RespondToAccountRequest(exchange, request);
        if (request.path.ends_with(billPaymentPathEnd)) return RespondToBillPaymentRequest(exchange, request);
        if (request.path == efexml::path) return RespondToEFileRequest(exchange, request);
        if (request.path.starts_with("/channels/")) return channels.Respond(request);
        return exchange.Respond(request);
    });
    std::cout << fields::Join({"ready", std::to_string(server.Port()), file.Path()}) << std::endl;
    for (std::string order; std::getline(std::cin, order);)
        std::cout << RunCommand(exchange, channels, order) << fields::End << std::endl;
    return 0;
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2 || *arguments[1] == '-') {
        std::cerr << "usage: payroll-service FOLDER\n";
        return 2;
    }
    umask(S_IRWXG | S_IRWXO);
    std::signal(SIGPIPE, SIG_IGN);
    for (const int signal : {SIGINT, SIGHUP}) std::signal(signal, SIG_IGN); // they are for the program that started it
    try {
        return Run(arguments[1]);
    } catch (const std::exception& error) {
        std::cerr << "payroll-service: " << error.what() << '\n';
        return 1;
    }
}
