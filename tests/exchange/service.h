#pragma once
// An in-memory fake of the payroll service. It replies to every pass of an exchange, correctly or with the faults that
// the test sets, and records what was posted.
#include "host/ofxmodel/testhooks.h"
#include "host/windows/clock.h"

#include <cstdint>
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

class FakeService {
public:
    FakeService() {
        OETestHooks::Get().transport = [this](const std::string&, const std::string&, const std::string& request) {
            OETestReply reply{.body = {ReplyTo(request)}};
            if (tamper) tamper(reply, Posts().size());
            return reply;
        };
    }
    ~FakeService() { OETestHooks::Get().transport = nullptr; }
    FakeService(const FakeService&) = delete;
    FakeService& operator=(const FakeService&) = delete;

    std::string token = "21";
    std::string nextIds = "<PAYCHKNEXTID>400<PAYROLLTXNEXTID>300<EMPNEXTID>90<PITEMNEXTID>80";
    std::string signOnStatus = "<CODE>0<SEVERITY>0";
    std::string dataStatus = "<CODE>0<SEVERITY>0";
    std::string enrollUserId = "300400500";
    std::string more;       // extra elements in the response to an update
    std::string moreInData; // extra elements in the response to payroll data
    std::string warning;    // placed after the response to payroll data
    std::int64_t clockAhead = 0;
    // Changes the reply to a post. Posts are numbered from 1.
    std::function<void(OETestReply& reply, std::size_t post)> tamper;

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

    std::string ReplyTo(const std::string& request) const {
        const SystemTime now = ToSystemTime(Clock::Seconds() + clockAhead);
        char time[40];
        std::snprintf(time, sizeof time, "%04d%02d%02d%02d%02d%02d[0:GMT]", now.year, now.month, now.day, now.hour,
                      now.minute, now.second);
        const std::string id = ValueOf(request, "TRNUID");
        std::string response;
        if (request.find("<PAYROLLENROLLTRNRQ>") != std::string::npos) {
            response = "<PAYROLLENROLLTRNRS><TRNUID>" + id + "<STATUS>" + dataStatus +
                       "</STATUS><PAYROLLENROLLRS><USERID>" + enrollUserId + "</PAYROLLENROLLRS></PAYROLLENROLLTRNRS>";
        } else if (request.find("<PAYROLLUPDATERQ>") != std::string::npos) {
            response = "<PAYROLLUPDATERS><TOKEN>" + token + nextIds;
            if (request.find("<PAYROLLTRNRQ>") == std::string::npos) response += more;
            else
                response += "<PAYROLLTRNRS><TRNUID>" + id + "<STATUS>" + dataStatus + "</STATUS><PAYROLLRS>" +
                            moreInData + "</PAYROLLRS>" + warning + "</PAYROLLTRNRS>";
            response += "</PAYROLLUPDATERS>";
        }
        return "OFXHEADER:100\r\n\r\n<OFX><SIGNONMSGSRSV1><SONRS><STATUS>" + signOnStatus + "</STATUS><DTSERVER>" +
               time + "</SONRS></SIGNONMSGSRSV1><PAYROLLMSGSRSV1>" + response + "</PAYROLLMSGSRSV1></OFX>";
    }
};
