#include "host/commandhub/print.h"

PrintGeneric::~PrintGeneric() = default;
