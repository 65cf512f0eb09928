#pragma once
// Sends what waits in the open company and tells how it went; the result is that of the program.
class Connection;

int SendWaiting(const Connection& connection);
