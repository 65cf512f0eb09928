#pragma once
// Searches the sales reps by the name that they belong to.

class CName;

#pragma GCC visibility push(default)

bool HasSalesRep(const CName& name); // throws StoreError if the file cannot be read

#pragma GCC visibility pop
