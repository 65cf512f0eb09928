#pragma once
// For developers: file copies of requests and replies, and a form in which they can be read and edited in transit.
// PINs, tax IDs and bank accounts are masked in both.
#include <string>

class OEBuffer;

// "Ofx_rq_12345_17_042.txt": the company's user ID, its sync token and the time.
std::string RequestCopyName();
std::string ReplyCopyName();

// Shows the text, writes what was shown to the file, and puts an edited text into the buffer.
void ShowOfxText(OEBuffer& text, const char* title, const std::string& copyName);
