#pragma once
// Creates OFX objects with the factory. When an object cannot be created, a failed check is reported at the caller's
// place and the result is null.
//
//     auto wage = NEW_OFX(Wage); // a std::unique_ptr<OEWage>, from OEFactory::NewWage
//     if (!wage) return nullptr;
#include "host/corekit/log.h"
#include "host/ofxmodel/objects.h"

#include <memory>

// Call this directly only where the failed check has a text of its own.
template <class Object>
std::unique_ptr<Object> NewOfx(Object* (OEFactory::*create)(), const char* check, Log::Place place = {}) {
    OEFactory* const factory = OEDataObj::GetFactory();
    std::unique_ptr<Object> object(factory ? (factory->*create)() : nullptr);
    if (!object) Log::CheckFailed(check, place);
    return object;
}

// The text of the failed check calls the object "pOfx" followed by Name.
#define NEW_OFX_NAMED(Kind, Name)                                                                           \
    NewOfx(&OEFactory::New##Kind,                                                                           \
           OEDataObj::GetFactory() ? "((pOfxFactory) && ((pOfx" #Name "=pOfxFactory->New" #Kind "()) !=0))" \
                                   : "((pOfxFactory = OEDataObj::GetFactory())!=0)")
#define NEW_OFX(Kind) NEW_OFX_NAMED(Kind, Kind)
