#pragma once

class EventReceiver;

// Returns the tracking library's receiver of lines, or null if it has none. Throws a standard exception if that library
// is not available.
EventReceiver* GetTrackingReceiver();
