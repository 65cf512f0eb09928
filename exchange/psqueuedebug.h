#pragma once
// Developer switches that depend on the queue of the current exchange.

// Whether the service's next IDs are to be ignored. Only while replies are read from a local file.
bool DebugIgnoreServerIDs();
