#pragma once
// For developers: copies of requests and replies in files, and a view in which a text can be read and edited on its
// way. PIN, tax IDs and bank accounts are neither shown nor written; a mask stands for each.
#include <string>

class OEBuffer;

// "Ofx_rq_12345_17_042.txt": the company's user ID, its sync token and the time.
std::string RequestCopyName();
std::string ReplyCopyName();

// Shows the text, writes what was shown to the file, and puts an edited text into the buffer.
void ShowOfxText(OEBuffer& text, const char* title, const std::string& copyName);
