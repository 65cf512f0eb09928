#pragma once
// The application's online services: connection, PIN prompt, downloads of update channels, and the few pages and
// dialogs around them.
#include "host/corekit/tstring.h"
#include "host/desk/types.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum DialMode : std::int32_t { CheckConnectionOnly = 0, ConnectIfOffline = 1 };

// Returns whether there is a connection. ConnectIfOffline also tries to connect, and shows a message if that fails.
bool OLPayrollCheckICConnection(std::int32_t dial);
bool WarnIfNotConnected(); // shows a message if there is no connection
bool IsHttpUrl(const Util::TString& url, std::int32_t);

// Prompts for the PIN: up to 25 characters and the terminator. Returns false if the user cancels. No copy is kept.
bool OLPayrollGetPin(char* pin, std::int32_t);
Util::TString GetPINSignature(); // a secret
void SetPINSignature(const std::string& signature);

// Downloads and installs the updates of these channels (separated by "~") while the user waits. A failure is
// ResultFromError of a SystemErrorCode or of a file error.
std::int32_t DoForegroundDownload(const Util::TString& channels, const Util::TString& label1,
                                  const Util::TString& label2, const Util::TString& label3);

bool OLPChangeDebugSettingOk(const Util::TString& what); // the user confirms test settings
void OLUpdateConfigure();
void OLPayrollService(bool, bool); // starts an online payroll send: opens the Send Center
void OLPayrollLundaMsgs();
void LaunchBrowser(Window parent, const Util::TString& page, bool, bool, bool);

// The program sets these handlers for OLPayrollService and LaunchBrowser.
void OnOpenSendCenter(std::function<void()> open);
void OnLaunchBrowser(std::function<void(const std::string& page)> show);

// For tests: whether dialling succeeds; a forced result for each download, which then fetches nothing; and the channels
// that were requested.
void SetDialling(bool connects);
void SetDownloadResult(std::optional<std::int32_t> result);
std::vector<std::string> RequestedDownloads();
void ResetRemoteSession();

#pragma GCC visibility pop
