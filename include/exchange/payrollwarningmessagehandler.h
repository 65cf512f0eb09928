#pragma once
// Shows a warning of the payroll service in a browser window, from which it can be printed. The warning comes from
// outside, so its links lead only to web pages and never run a command of the host.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/windows/results.h"

#include <string>

class VXWebBrowser;

class PAYROLL_API PayrollWarningMessageHandler {
public:
    // The content is XML-encoded HTML. Returns at once; the window is shown from the message queue.
    static void ShowMessage(const Util::TString& content);
    static HRESULT EmbedContentInBrowser(VXWebBrowser* browser); // the content of the latest warning
    static void WarnUserOfError();

private:
    // The window opens an empty file, and the content is written into its document.
    static std::string GetLocationOrCreateTempFile(); // "" if it cannot be created
    static bool CreateWarningMsgFile(const std::string& path);
    static bool FileExists(const std::string& path);
    static std::string GetWarningMsgFileLocation(); // the folder
};
