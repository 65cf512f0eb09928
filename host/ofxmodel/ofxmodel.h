#pragma once
// Everything of this folder but the switches for tests.
#include "host/ofxmodel/amount.h"
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/builder.h"
#include "host/ofxmodel/codes.h"
#include "host/ofxmodel/datetime.h"
#include "host/ofxmodel/file.h"
#include "host/ofxmodel/network.h"
#include "host/ofxmodel/object.h"
#include "host/ofxmodel/objects.h"
#include "host/ofxmodel/parser.h"
#include "host/ofxmodel/string.h"
#include "host/ofxmodel/utility.h"
