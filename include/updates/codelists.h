#pragma once
// Workflow messages: the company's payroll items, and the lists that name the numbers in all messages. Each message is
// one line of XML.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>

class CCPayItem;

PAYROLL_API Util::TString SvcMsgGetPayrollItemList(); // also the inactive items
// Returns the name of the paystub section that lists the item, such as "EarningItem"; "" for an unknown type.
PAYROLL_API Util::TString SvcMsgGetPayrollItemCategory(const CCPayItem& item);

PAYROLL_API Util::TString SvcMsgGetFilingStatusCodeList();
PAYROLL_API Util::TString SvcMsgGetPITypeList();
PAYROLL_API Util::TString SvcMsgGetSpecialPITypeList();
PAYROLL_API Util::TString SvcMsgGetPIDetailTypeList();
PAYROLL_API Util::TString SvcMsgGetTTTList(); // the tax tracking types, in the order of the host's pick list

struct IdNameRow {
    std::int32_t id;
    const char* name; // null ends the table
};
PAYROLL_API Util::TString SvcMsgBuildIdNameListXML(const IdNameRow* rows, Util::TString listTag, Util::TString itemTag);
