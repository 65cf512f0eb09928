#pragma once
// The steps that pay taxes and file forms electronically. Their company is the bookshop unless another is named.
#include "app/commands.h"

int PayTaxes(const Arguments& arguments);
int FileForm(const Arguments& arguments);
int SynchroniseEFile(const Arguments& arguments);
int ResetEFileToken(const Arguments& arguments);
