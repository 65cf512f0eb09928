#include "host/postings/check.h"

#include "host/entryeditor/paylines.h"
#include "host/journalengine/faults.h"

std::int32_t CCheck::Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm, std::unique_ptr<CCheck>& out,
                            std::int32_t) {
    return Make<CCheck>(trans, std::move(confirm), out);
}

CCheck::CCheck(std::unique_ptr<TXNConfirm> confirm) : CTransaction(std::move(confirm)) {
    Head().recordKind = RECKIND_CHECK;
}

bool CCheck::Accepts(const TransRecord& head) const {
    return head.view == TVIEW_NONE && head.recordKind == RECKIND_CHECK;
}

TargType* CCheck::AddLine() { return TakeRefusal("AddLine") == 0 ? &m_edit->Current().AddTarget() : nullptr; }

bool CCheck::Prepare() {
    if (m_edit->Current().GetNumTargets() > 0) Own().SetAllAmounts(BalancingAmount(m_edit->Current()));
    return true;
}
