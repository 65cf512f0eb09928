#include "host/journalengine/targtype.h"

#include "host/corekit/tstring.h"
#include "host/journalengine/lists.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"

namespace {
constexpr std::int32_t documentWidth = 23;

template <class Element>
Element ElementOf(std::uint32_t record) {
    return Element(static_cast<std::int32_t>(record));
}

std::uint32_t NumberOf(const CAbstractEdListElement& element) {
    return static_cast<std::uint32_t>(element.GetRecNum());
}

// Returns the record number of a transaction's own line, or 0 if there is none.
std::uint32_t OwnLineOf(std::uint32_t trans) {
    if (trans == 0 || !CompanyFile::Active()) return 0;
    Statement statement("SELECT rec FROM line WHERE trans = ? AND position = 0");
    return statement.Bind(1, trans).Step() ? static_cast<std::uint32_t>(statement.Int(0)) : 0;
}
} // namespace

bool MasterType::Read(std::uint32_t trans, std::int32_t recordKind) try {
    TransRecord found;
    if (!TransTable().Load(trans, found) || found.recordKind != recordKind) return false;
    m_fields = std::move(found);
    m_assigned.Clear();
    m_recNum = trans;
    m_stored = true;
    return true;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}

TargType::TargType(std::int32_t, std::int32_t, TViewType view)
    : m_own(std::make_unique<MasterType>()), m_master(m_own.get()) {
    Head().view = view;
}

TargType::TargType(std::uint32_t line, std::int32_t feature, std::int32_t option, TViewType view)
    : TargType(feature, option, view) {
    Read(line, option, view);
}

TargType::TargType(const TargType& other)
    : m_own(std::make_unique<MasterType>(*other.m_master)),
      m_master(m_own.get()),
      m_recNum(other.m_recNum),
      m_key(other.m_key),
      m_readUnderLock(other.m_readUnderLock),
      m_line(other.m_line),
      m_assigned(other.m_assigned) {}

TargType& TargType::operator=(const TargType& other) {
    if (this == &other) return *this;
    m_recNum = other.m_recNum;
    m_assigned = other.m_assigned;
    if (m_own) {
        *m_own = *other.m_master;
        m_readUnderLock = other.m_readUnderLock;
        m_line = other.m_line;
    } else {
        const std::int32_t position = m_line.position;
        m_line = other.m_line;
        m_line.position = position;
    }
    return *this;
}

TargType::~TargType() = default;

bool TargType::Read(std::uint32_t line, std::int32_t, TViewType view, std::int32_t) try {
    TargType found(1, 0, view);
    const bool read = LineTable().Load(line, found.m_line) && TransTable().Load(found.m_line.trans, found.Head());
    if (read) {
        found.m_recNum = line;
        found.m_master->m_recNum = found.m_line.trans;
        found.m_master->m_stored = true;
    }
    if (read) *this = found;
    else *this = TargType(1, 0, view);
    return read;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    *this = TargType(1, 0, view);
    return false;
}

bool TargType::ReadFromMaster(std::uint32_t trans, TViewType view) try {
    return Read(OwnLineOf(trans), 0, view);
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return Read(0, 0, view);
}

bool TargType::SetThisTarg(TxList& list) {
    if (!TxListTargReadNeeds(&list)) return false;
    *this = *list.line;
    return true;
}

std::uint32_t TargType::GetSourceTargNum() const try {
    return m_line.position == 0 ? m_recNum : OwnLineOf(m_master->m_recNum);
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return 0;
}

Util::TString TargType::GetDocument() const { return Head().document; }

std::int32_t TargType::SetDocument(const char* number) {
    return SetField(&TransRecord::document, CutToWidth(number ? number : "", documentWidth));
}

CName TargType::GetName() const { return ElementOf<CName>(m_line.name); }

std::int32_t TargType::SetName(const CName& name) {
    SetField(&LineRecord::name, NumberOf(name));
    if (m_line.position == 0) SetField(&TransRecord::payee, m_line.name);
    return 0;
}

CName TargType::GetSiblingName() const {
    CName name = GetName();
    if (name.GetRecNum() != 0 && name.GetType() == EmployeeName) return name;
    CName payee = ElementOf<CName>(Head().payee);
    return payee.GetRecNum() != 0 && payee.GetType() == EmployeeName ? payee : CName();
}

CAccnt TargType::GetAccount() const { return ElementOf<CAccnt>(m_line.account); }

std::int32_t TargType::SetAccount(const CAccnt& account) { return SetField(&LineRecord::account, NumberOf(account)); }

CCPayItem TargType::GetPayItem() const { return ElementOf<CCPayItem>(m_line.payItem); }

std::int32_t TargType::SetPayItem(const CCPayItem& item) { return SetField(&LineRecord::payItem, NumberOf(item)); }

CClass TargType::GetClass() const { return ElementOf<CClass>(m_line.payClass); }

std::int32_t TargType::SetClass(const CClass& payClass) { return SetField(&LineRecord::payClass, NumberOf(payClass)); }

Util::TString TargType::GetStrMemo() const { return m_line.memo; }

std::int32_t TargType::SetStrMemo(const char* memo) { return SetField(&LineRecord::memo, memo ? memo : ""); }

std::uint32_t TargNumToMasterNum(std::uint32_t line, TViewType) try {
    std::uint32_t trans = 0;
    return LineTable().LoadMember(line, &LineRecord::trans, trans) ? trans : 0;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return 0;
}

bool SourceTargIsVoid(const TargType& line) { return line.Head().isVoid; }
