#include "foundation/targiterator.h"

bool CFilteredTargIteratorBase::Iterate() {
    m_actionFailed = false;
    m_readEveryLine = false;
    const TCritHolder criteria(GetTCrit());
    if (!criteria) return false;
    SetCriteria(*criteria);
    const TxListHolder list(CreateTxList(TxList::readLater, *criteria, OnLine, this));
    if (!list) return false;
    m_readEveryLine = true;
    if (!TxListRead(list.get())) m_readEveryLine = false;
    return m_readEveryLine && !m_actionFailed;
}

void CFilteredTargIteratorBase::OnLine(TxList* list, std::int32_t message) {
    if (message != TxList::lineMessage) return;
    auto& self = *static_cast<CFilteredTargIteratorBase*>(list->refValue);
    TargType line;
    if (!TxListTargReadNeeds(list) || !line.SetThisTarg(*list)) self.m_readEveryLine = false;
    else if (!self.Action(&line)) self.m_actionFailed = true;
}
