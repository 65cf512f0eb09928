"""Writes the version script of libpayroll: make_exports.py NM OUTPUT OBJECT...

Hidden visibility alone would still export thousands of inline and template functions, because the standard headers and
those of the host layer ask for default visibility. The script lists all symbols except these weak functions. Symbols
that the compiler has hidden stay hidden.

Weak data stays exported, so that it is one object in the process: the handler lists of notifications, other static
members of templates, virtual tables and type information.
"""
import subprocess
import sys

WEAK_FUNCTION = "W"


def main(nm, output, *objects):
    listing = subprocess.check_output([nm, "--portability", "--no-sort", "--defined-only", "--extern-only", *objects],
                                      text=True)
    rows = (line.split() for line in listing.splitlines() if not line.endswith(":"))
    names = {row[0] for row in rows if row and row[1] != WEAK_FUNCTION}
    with open(output, "w", encoding="ascii") as script:
        script.write("{\n  global:\n")
        script.writelines(f"    {name};\n" for name in sorted(names))
        script.write("  local: *;\n};\n")


if __name__ == "__main__":
    main(*sys.argv[1:])
