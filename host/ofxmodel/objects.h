#pragma once
// The objects of the payroll messages, their accessors and their factory.
#include "host/ofxmodel/object.h"

#pragma GCC visibility push(default)

class OEFileRq;
class OEFileRs;

#include "ofxmodel/objects.inc"

#pragma GCC visibility pop
