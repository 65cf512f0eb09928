#pragma once
// Caches which elements an upload sends.
#include "host/ofxmodel/object.h"

#include <any>
#include <memory>
#include <typeindex>

class CPayrollLevelHandler;

// The payroll level of the current exchange. All objects written while an instance lives share it. Code that creates
// many objects holds one, so that the level and the company's service are read once and not for each element.
class UploadLevel {
public:
    UploadLevel();
    explicit UploadLevel(const CPayrollLevelHandler& level); // uses the given level while it lives
    bool Lists(OETagID aggregate, OETagID element) const;
    // Company-wide data, created and read the first time that this upload needs it.
    template <class Settings>
    const Settings& Shared() const {
        std::any& place = PlaceOf(typeid(Settings));
        if (!place.has_value()) place.emplace<Settings>();
        return *std::any_cast<Settings>(&place);
    }

private:
    struct Cache;
    std::any& PlaceOf(std::type_index settings) const;
    static std::weak_ptr<Cache>& InForce();

    std::shared_ptr<Cache> m_cache;
};
