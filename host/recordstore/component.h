#pragma once
// What the application's data dictionary knows about the fields of list records. A component describes a group of
// fields; once registered it stays.
#include "host/desk/types.h"
#include "host/hostbase/locks.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

struct ElEntry {
    std::int32_t entry = 0;
    std::int32_t dataType = 0; // 2 choice, 4 text, 5 amount, 6 date, 8 record
    std::int32_t source = 0;   // 2: at that position of the component's data block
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
    CElComponent(std::int32_t dictionary, std::int32_t type, std::int32_t count, Module texts, EdListTag* list,
                 std::int32_t)
        : m_dictionary(dictionary), m_type(type), m_count(count), m_texts(texts), m_list(list) {}
    CElComponent(const CElComponent&) = delete;

    // In this order. Those that answer nothing are for components of the application itself.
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

    // Refused: a number that the component has not, or has described already.
    bool InitEntry(std::int32_t entry, std::int32_t dataType, std::int32_t source, std::int16_t sourceField,
                   std::int32_t position, std::int32_t size, std::int32_t presentation, std::int32_t dictionary,
                   std::int16_t choiceList, std::int32_t, std::int32_t, Util::TextView name, Util::TextView name2);

    std::int32_t Dictionary() const { return m_dictionary; }
    std::int32_t Type() const { return m_type; }
    Module Texts() const { return m_texts; }
    EdListTag* List() const { return m_list; }
    std::span<const ElEntry> Entries() const { return m_entries; }

private:
    std::int32_t m_dictionary;
    std::int32_t m_type;
    std::int32_t m_count; // the highest entry number
    Module m_texts;
    EdListTag* m_list;
    std::vector<ElEntry> m_entries;
};

void ElDictRegisterComponent(CElComponent* component); // keeps it and has it describe its fields
std::span<const std::unique_ptr<CElComponent>> ElDictComponents();

#pragma GCC visibility pop
