#pragma once
// Caches which elements an upload sends.
#include "host/ofxmodel/object.h"

#include <any>
#include <memory>
#include <typeindex>

class CPayrollLevelHandler;

// The payroll level of the exchange under way. All that is written while one lives shares it: whoever makes many
// objects holds one, so that the level and the company's service are asked once and not for each element.
class UploadLevel {
public:
    UploadLevel();
    explicit UploadLevel(const CPayrollLevelHandler& level); // this one instead, as long as it lives
    bool Lists(OETagID aggregate, OETagID element) const;
    // What holds for the whole company, made and read the first time that this upload asks for it.
    template <class Settings>
    const Settings& Shared() const {
        std::any& place = PlaceOf(typeid(Settings));
        if (!place.has_value()) place.emplace<Settings>();
        return *std::any_cast<Settings>(&place);
    }

private:
    struct Answers;
    std::any& PlaceOf(std::type_index settings) const;
    static std::weak_ptr<Answers>& InForce();

    std::shared_ptr<Answers> m_answers;
};
