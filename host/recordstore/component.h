#pragma once
// The application's data dictionary for the fields of list records. A component describes a group of fields and is
// never unregistered.
#include "host/desk/types.h"
#include "host/hostbase/locks.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum ElDataType : std::int32_t { ElChoice = 2, ElText = 4, ElAmount = 5, ElDate = 6, ElRecord = 8 };
enum ElSource : std::int32_t { ElFromDataBlock = 2 }; // the value is at `position` in the component's data block

struct ElEntry {
    std::int32_t entry = 0;
    std::int32_t dataType = 0; // an ElDataType
    std::int32_t source = 0;   // an ElSource
    std::int16_t sourceField = 0;
    std::int32_t position = 0;
    std::int32_t size = 0;
    std::int32_t presentation = 0;
    std::int32_t dictionary = 0;
    std::int16_t choiceList = 0;
    std::string name;
};

class CElComponent {
public:
    CElComponent(std::int32_t dictionary, std::int32_t type, std::int32_t count, Module /*texts*/, EdListTag* list,
                 std::int32_t)
        : m_dictionary(dictionary), m_type(type), m_count(count), m_list(list) {}
    CElComponent(const CElComponent&) = delete;

    // The order of the virtual functions is fixed. Those with empty defaults are for the application's own components.
    virtual ~CElComponent() = default;
    virtual void* GetCompDataFromElement(CAbstractEdListElement*) { return nullptr; }
    virtual void* GetDataBlock(CAbstractEdListElement*) { return nullptr; }
    virtual std::int32_t GetFormat(std::int32_t) { return 0; }
    virtual std::int32_t GetPickList(std::int32_t) { return 0; }
    virtual Util::TString GetString(std::int32_t, const void*) { return {}; }
    virtual Util::TString GetString(std::int32_t) { return {}; }
    virtual bool InitEntries() { return true; }
    virtual bool InitCustomFieldsComponent() { return false; }
    virtual bool FieldIsUsedRuntime(std::int32_t) { return false; }
    virtual void* GetDictionaryCacheForElement(CAbstractEdListElement*) { return nullptr; }
    virtual bool FieldShouldBeCached(std::int32_t) { return false; }
    virtual bool IWantToBulkLoadMyDictionaryCache() { return false; }
    virtual bool RecordNeedsToBeCached_Parallel(std::int32_t) { return false; }
    virtual bool CacheRecord(std::int32_t) { return false; }

    // Returns false if the entry number is out of range or is already described.
    bool InitEntry(std::int32_t entry, std::int32_t dataType, std::int32_t source, std::int16_t sourceField,
                   std::int32_t position, std::int32_t size, std::int32_t presentation, std::int32_t dictionary,
                   std::int16_t choiceList, std::int32_t, std::int32_t, Util::TextView name, Util::TextView name2);

    std::int32_t Dictionary() const { return m_dictionary; }
    std::int32_t Type() const { return m_type; }
    EdListTag* List() const { return m_list; }
    std::span<const ElEntry> Entries() const { return m_entries; }

private:
    std::int32_t m_dictionary;
    std::int32_t m_type;
    std::int32_t m_count; // the highest entry number
    EdListTag* m_list;
    std::vector<ElEntry> m_entries;
};

void ElDictRegisterComponent(CElComponent* component); // takes ownership and calls InitEntries
std::span<const std::unique_ptr<CElComponent>> ElDictComponents();

#pragma GCC visibility pop
