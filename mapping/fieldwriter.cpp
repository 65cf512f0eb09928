#include "mapping/fieldwriter.h"

#include <string>

namespace {

// The level tables list only new records; a modification has the same elements.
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
