"""Generates C++ data from the table of payroll levels: make_levels.py LEVELS OUTPUT"""
import os
import sys


def read_levels(path):
    """Returns the aggregates of each level, with their elements."""
    levels, current = {}, None
    for number, line in enumerate(open(path, encoding="utf-8"), 1):
        tokens = line.split("#")[0].split()
        if not tokens:
            continue
        if tokens[0] == "level":
            current = levels[tokens[1]] = dict(levels[tokens[3]]) if len(tokens) == 4 else {}
            continue
        aggregate, *elements = map(int, tokens)
        if len(set(elements)) != len(elements):
            sys.exit(f"{path}:{number}: an element is listed twice")
        current[aggregate] = elements
    return levels


def main():
    levels = read_levels(sys.argv[1])
    os.makedirs(os.path.dirname(sys.argv[2]) or ".", exist_ok=True)
    with open(sys.argv[2], "w", encoding="utf-8") as out:
        for name, aggregates in levels.items():
            pairs = sorted((aggregate, element) for aggregate, elements in aggregates.items() for element in elements)
            out.write(f"constexpr Field fieldsOf{name}[] = {{\n")
            for start in range(0, len(pairs), 8):
                out.write("    " + " ".join("{%d, %d}," % pair for pair in pairs[start:start + 8]) + "\n")
            out.write("};\n")


main()
