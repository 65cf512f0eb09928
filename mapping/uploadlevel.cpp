#include "mapping/uploadlevel.h"

#include "exchange/payrolllevelhandler.h"
#include "exchange/psqueue.h"

#include <array>
#include <map>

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
