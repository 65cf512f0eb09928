#pragma once
// The warning for a bank change that needs the internet when there is no connection.

inline constexpr char offlineWarning[] =
    "You are not connected to the internet. Please check \n your internet connection and try again.";
