#include "mapping/fieldwriter.h"

#include "exchange/payrolllevelhandler.h"
#include "exchange/psqueue.h"
#include "host/corekit/log.h"

#include <array>
#include <map>
#include <string>

// The answers so far, each in one place that others may take over.
struct UploadLevel::Answers {
    explicit Answers(const CPayrollLevelHandler& level) : handler(level) {}

    struct Answer {
        std::uint32_t field = 0;
        bool listed = false;
    };
    CPayrollLevelHandler handler;
    std::array<Answer, 1024> known;
    std::map<std::type_index, std::any> shared;
};

UploadLevel::UploadLevel() {
    m_answers = InForce().lock();
    if (m_answers) return;
    *this = UploadLevel(
        CPayrollLevelHandler(COfxPayrollQueue::GetCurrentActiveQueueType(), COfxPayrollQueue::GetTransferType()));
}

UploadLevel::UploadLevel(const CPayrollLevelHandler& level) : m_answers(std::make_shared<Answers>(level)) {
    InForce() = m_answers;
}

std::weak_ptr<UploadLevel::Answers>& UploadLevel::InForce() {
    static std::weak_ptr<Answers> inForce;
    return inForce;
}

bool UploadLevel::Lists(OETagID aggregate, OETagID element) const {
    const std::uint32_t field = aggregate << 16 | element;
    Answers::Answer& answer = m_answers->known[(aggregate * 41 + element) % m_answers->known.size()];
    if (answer.field != field)
        answer = {field, m_answers->handler.FindPayrollField(aggregate, element, true) != nullptr};
    return answer.listed;
}

std::any& UploadLevel::PlaceOf(std::type_index settings) const { return m_answers->shared[settings]; }

namespace {

// The levels know records that are new; one that was changed has the same elements.
OETagID AggregateOf(const OEDataObj& object) {
    switch (object.GetType()) {
    case OE_ID_HALVPS_EMPMOD: return OE_ID_HALVPS_EMP;
    case OE_ID_HALVPS_PITEMMOD: return OE_ID_HALVPS_PITEM;
    case OE_ID_HALVPS_PAYROLLTXMOD: return OE_ID_HALVPS_PAYROLLTX;
    case OE_ID_HALVPS_PAYCHKMOD: return OE_ID_HALVPS_PAYCHK;
    default: return object.GetType();
    }
}

} // namespace

FieldRule::FieldRule(const OEDataObj& object) : m_object(object), m_aggregate(AggregateOf(object)) {}

FieldUse FieldRule::UseOf(OETagID element) const {
    if (Sends(element)) return FieldUse::Value;
    return m_object.IsTagRequired(element) ? FieldUse::None : FieldUse::LeftOut;
}
