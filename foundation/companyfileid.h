#pragma once
#include "host/storehost/filemgr.h"

#include <string>

// The ID that the open company file was given when it was created; "" if no file is open.
inline std::string CompanyFileId() {
    char id[256] = {};
    if (DBMgr::IDBFileMgr* const file = DBMgr::DBManager::GetActiveFileMgr())
        file->GetProperty(DBMgr::FileIdProperty, id, sizeof id);
    return id;
}
