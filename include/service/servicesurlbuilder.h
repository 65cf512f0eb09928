#pragma once
// The parameters of the service's pages. The catalogue lists them by short names; each becomes any number of pairs that
// carry the company's data under the names that the page expects. Pairs can hold personal data: never log them.
#include "api.h"
#include "host/corekit/tstring.h"
#include "service/servicesguide.h"

#include <cstddef>
#include <cstdint>
#include <list>
#include <string>

namespace EmployeeManagement {

class UrlBuilder {
public:
    struct NVPair {
        Util::TString name;
        Util::TString value;
    };
    using NVPairs = std::list<NVPair>;

    // Appends the pairs of one catalogue parameter; an unknown one has none. `value` holds the catalogue's default on
    // entry. Both buffers need 1,000 bytes and receive the request name and its value. Returns 1 for a null argument.
    PAYROLL_API static std::int32_t GetRequestValueFromParam(
        const ServiceLevel& level, FSRequest request, NVPairs* pairs, const char* param, char* name, char* value);
    // The pairs of a whole list, in its order.
    static NVPairs GetRequestPairs(const ServiceLevel& level, FSRequest request, const CatalogueParams& params);

    // Whether the pair with this request name belongs in the body instead of the address. An unknown name does.
    PAYROLL_API static bool IsPersonalIdentifiableInfo(const char* name);
};

} // namespace EmployeeManagement

inline constexpr std::size_t maxRequestParamsLength = 2047;

// Appends an encoded pair, after a "&" unless `index` is 0. A pair that would make the text longer than
// maxRequestParamsLength is left out. Always returns 0.
PAYROLL_API std::int32_t AppendRequestParam(char* text, const char* name, const char* value, std::int32_t index);
// The same for a text of any length, with a "&" unless the text is empty.
void AppendRequestParam(std::string& text, const char* name, const char* value);
