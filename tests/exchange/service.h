#pragma once
// The payroll service, played in memory: it answers every pass of an exchange, as well or as badly as the test wants,
// and keeps what was posted.
#include "host/ofxmodel/testhooks.h"
#include "host/windows/clock.h"

#include <cstdint>
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

class PlayedService {
public:
    PlayedService() {
        OETestHooks::Get().transport = [this](const std::string&, const std::string&, const std::string& request) {
            OETestReply reply{.body = {Answer(request)}};
            if (spoil) spoil(reply, Posts().size());
            return reply;
        };
    }
    ~PlayedService() { OETestHooks::Get().transport = nullptr; }
    PlayedService(const PlayedService&) = delete;
    PlayedService& operator=(const PlayedService&) = delete;

    std::string token = "21";
    std::string nextIds = "<PAYCHKNEXTID>400<PAYROLLTXNEXTID>300<EMPNEXTID>90<PITEMNEXTID>80";
    std::string signOnStatus = "<CODE>0<SEVERITY>0";
    std::string dataStatus = "<CODE>0<SEVERITY>0";
    std::string enrollUserId = "300400500";
    std::string more;       // besides, in the answer to an update
    std::string moreInData; // besides, in the answer to payroll data
    std::string warning;    // beside the answer to payroll data
    std::int64_t clockAhead = 0;
    // Changes the answer to post n, from 1.
    std::function<void(OETestReply& reply, std::size_t post)> spoil;

    static const std::vector<OETestPost>& Posts() { return OETestHooks::Get().posts; }
    static bool Has(const OETestPost& post, const char* element) {
        return post.body.find(element) != std::string::npos;
    }

    static std::string ValueOf(const std::string& text, const std::string& element) {
        const std::size_t tag = text.find("<" + element + ">");
        if (tag == std::string::npos) return "";
        const std::size_t start = tag + element.size() + 2;
        return text.substr(start, text.find_first_of("<\r\n", start) - start);
    }

    std::string Answer(const std::string& request) const {
        const SystemTime now = ToSystemTime(Clock::Seconds() + clockAhead);
        char time[40];
        std::snprintf(time, sizeof time, "%04d%02d%02d%02d%02d%02d[0:GMT]", now.year, now.month, now.day, now.hour,
                      now.minute, now.second);
        const std::string id = ValueOf(request, "TRNUID");
        std::string answer;
        if (request.find("<PAYROLLENROLLTRNRQ>") != std::string::npos) {
            answer = "<PAYROLLENROLLTRNRS><TRNUID>" + id + "<STATUS>" + dataStatus +
                     "</STATUS><PAYROLLENROLLRS><USERID>" + enrollUserId + "</PAYROLLENROLLRS></PAYROLLENROLLTRNRS>";
        } else if (request.find("<PAYROLLUPDATERQ>") != std::string::npos) {
            answer = "<PAYROLLUPDATERS><TOKEN>" + token + nextIds;
            if (request.find("<PAYROLLTRNRQ>") == std::string::npos) answer += more;
            else
                answer += "<PAYROLLTRNRS><TRNUID>" + id + "<STATUS>" + dataStatus + "</STATUS><PAYROLLRS>" +
                          moreInData + "</PAYROLLRS>" + warning + "</PAYROLLTRNRS>";
            answer += "</PAYROLLUPDATERS>";
        }
        return "OFXHEADER:100\r\n\r\n<OFX><SIGNONMSGSRSV1><SONRS><STATUS>" + signOnStatus + "</STATUS><DTSERVER>" +
               time + "</SONRS></SIGNONMSGSRSV1><PAYROLLMSGSRSV1>" + answer + "</PAYROLLMSGSRSV1></OFX>";
    }
};
