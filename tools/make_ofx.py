"""Generates the OFX objects from their table: make_ofx.py OFXTAGS [PAYSTUBTAGS SGML | PAYROLLLEVELS] OUTPUT

The name of OUTPUT says what is written: tags.h, objects.inc (classes), settertags.inc (the element of each setter),
creators.inc (constructors and factory), dictionary.inc (the tables of writer, parser and required checks),
payroll.dtd (the texts' grammar), payrolllevels.inc (the elements that an upload may write).
"""
import os
import sys

TYPES = {"amount": ("const OEPayrollAmount&", "OEPayrollAmount", "PutAmount", "AmountOf"),
         "quantity": ("const OEPayrollAmount&", "OEPayrollAmount", "PutAmount", "QuantityOf"),
         "text": ("const OEString&", "OEString", "PutText", "TextOf"),
         "raw": ("const OEString&", "OEString", "PutText", "RawOf"),
         "flag": ("bool", "bool", "PutFlag", "FlagOf"),
         "enum": ("std::uint16_t", "std::uint16_t", "PutNumber", "NumberOf"),
         "count": ("std::int32_t", "std::int32_t", "PutNumber", "NumberOf")}
KINDS = [*TYPES, "texts", "date", "aggregate", "list", "switch"]
OFX = 2001
# The payroll service's own elements. The tags between them belong to the OFX standard.
PAYROLL_TAGS = (range(933, 2001), range(2021, 2043))
NAME_SLOTS = 1024  # the size of the hash table of element names
# The accessors of these classes use plain OEDataObj pointers, as the queue's items do.
UNTYPED_CHILDREN = {"OEMessageSetRq"}


def split(cell):
    return [] if cell == "-" else cell.split(",")


class Row:
    def __init__(self, cells):
        tag, self.name, parents, self.kind, classes, setters, getters, self.required, secret = cells
        self.tag = int(tag)
        self.parents = [int(parent) for parent in split(parents)]
        self.classes, self.setters, self.getters = split(classes), split(setters), split(getters)
        self.secret = secret == "secret"
        if self.kind not in KINDS:
            raise ValueError("unknown kind " + self.kind)


class Table:
    def __init__(self, path):
        self.rows, self.bases, self.own_tags, self.news = [], {}, {}, []
        self.members, self.from_text = {}, set()
        self.leading, self.words = {}, {}
        for number, line in enumerate(open(path, encoding="utf-8"), 1):
            tokens = line.split("#")[0].split()
            try:
                if not tokens:
                    continue
                if tokens[0] == "class":
                    self.bases[tokens[1]] = "OEDataObj" if tokens[2] == "-" else tokens[2]
                    self.own_tags[tokens[1]] = int(tokens[3])
                elif tokens[0] == "new":
                    self.news.append((tokens[1], tokens[2], int(tokens[3])))
                elif tokens[0] == "member":
                    self.members.setdefault(tokens[1], []).append(" ".join(tokens[2:]))
                elif tokens[0] == "text":
                    self.from_text.add(tokens[1])
                elif tokens[0] == "order":
                    for aggregate in split(tokens[1]):
                        self.leading[int(aggregate)] = [int(tag) for tag in split(tokens[2])]
                elif tokens[0] == "words":
                    self.words[int(tokens[1])] = list(enumerate(split(tokens[3]), int(tokens[2])))
                else:
                    self.rows.append(Row(tokens))
            except (ValueError, IndexError) as error:
                sys.exit(f"{path}:{number}: {error}")
        self.elements = {row.tag: row for row in self.rows}
        if len({row.name for row in self.elements.values()}) != len(self.elements):
            sys.exit(f"{path}: two elements with one name")
        self.read_classes()
        for aggregate, tags in self.leading.items():
            if not set(tags) <= set(self.held.get(aggregate, {})):
                sys.exit(f"{path}: the order of {aggregate} names an element that it does not hold")

    def read_classes(self):
        """Tags of each class, and the rows of each aggregate."""
        self.tags = {}
        for row in self.rows:
            for name in row.classes:
                if row.tag not in self.tags.setdefault(name, []):
                    self.tags[name].append(row.tag)
        for name in self.bases:
            self.tags.setdefault(name, [])
        self.class_of = {tag: name for name, tags in self.tags.items() for tag in tags}
        self.held = {}
        for row in self.rows:
            for parent in row.parents:
                if row.tag in self.held.setdefault(parent, {}):
                    sys.exit(f"element {row.tag} is listed twice in {parent}")
                self.held[parent][row.tag] = row

    def own_tag(self, name):
        tags = self.tags[name]
        return self.own_tags.get(name, tags[0] if len(tags) == 1 else 0)

    def base(self, name):
        return self.bases.get(name, "OEDataObj")

    def rows_of(self, name):
        """The rows that a class has accessors for, by tag; a base has those that all its subclasses share."""
        derived = [other for other, base in self.bases.items() if base == name]
        if not self.tags[name]:
            shared = [self.rows_of(other) for other in derived]
            return {tag: row for tag, row in shared[0].items()
                    if all(accessors(other.get(tag)) == accessors(row) for other in shared)}
        found = {}
        for tag in self.tags[name]:
            for element, row in self.held.get(tag, {}).items():
                if tag == OFX and (row.classes[0] == "OEMessageSetRq") != (name == "OERequest"):
                    continue
                found[element] = row
        return found

    def inherited(self, name):
        base = self.base(name)
        return {} if base == "OEDataObj" else self.rows_of(base)

    def in_order(self):
        """Orders the classes so that each comes after its base and the classes of its elements."""
        done = ["OEDataObj"]

        def place(name):
            if name in done:
                return
            place(self.base(name))
            for row in self.rows_of(name).values():
                for other in row.classes:
                    place(other)
            if name in done:
                sys.exit(f"{name} holds itself")
            done.append(name)

        for name in sorted(self.tags):
            place(name)
        return done[1:]


def accessors(row):
    return row and (row.setters, row.getters)


def tag_name(row):
    ours = any(row.tag in tags for tags in PAYROLL_TAGS)
    return "OE_ID_" + ("HALVPS_" if ours else "") + row.name.replace("I.", "")


def write_tags(table, out):
    out.write("#pragma once\n// The numbers of the exchange's elements.\n#include <cstdint>\n\n"
              "enum : std::uint32_t {\n    OE_ID_UNKNOWN = 0,\n")
    for tag, row in sorted(table.elements.items()):
        out.write(f"    {tag_name(row)} = {tag},\n")
    out.write("};\n")


def value_accessors(table, row):
    if row.kind == "texts":
        yield f"void {row.setters[0]}(const OEString& text) {{ AddText({row.tag}, text); }}"
        yield f"std::uint32_t {row.getters[0]}() const {{ return NumOf({row.tag}); }}"
        yield f"OEString {row.getters[1]}(std::uint32_t index) const {{ return TextOf({row.tag}, index); }}"
        return
    if row.kind == "date":
        kind = "OEDateTime" if row.name == "DTSERVER" else "OEPayrollDateTime"
        argument, result, put, get = "const OEDateTimeBase&", kind, "PutDate", "DateOf"
    else:
        argument, result, put, get = TYPES[row.kind]
    value = f"{get}({row.tag})"
    if row.kind in ("enum", "date"):
        value = f"{result}({value})"
    yield f"void {row.setters[0]}({argument} value) {{ {put}({row.tag}, value); }}"
    if row.setters[0] in table.from_text:
        yield f"void {row.setters[0]}(const OEString& text) {{ PutAmountText({row.tag}, text); }}"
        yield f"void {row.setters[0]}(const char* text) {{ PutAmountText({row.tag}, text); }}"
    yield f"{result} {row.getters[0]}() const {{ return {value}; }}"


def child_accessors(name, rows):
    """Rows with the same accessors: one element, or one slot shared by several."""
    row, tags = rows[0], [str(row.tag) for row in rows]
    child = row.classes[0]
    if name in UNTYPED_CHILDREN or any(other.classes != row.classes for other in rows):
        child = "OEDataObj"
    give, getters, setters = ", ".join(tags), row.getters, row.setters

    def typed(call):
        return call if child == "OEDataObj" else f"static_cast<{child}*>({call})"

    if row.kind == "aggregate":
        put, get = ("GiveEither", "EitherOf") if len(rows) > 1 else ("Give", "ChildOf")
        yield f"void {setters[0]}({child}* child) {{ {put}({give}, child); }}"
        yield f"{child}* {getters[0]}() const {{ return {typed(f'{get}({give})')}; }}"
        if len(setters) > 1:
            yield f"{child}* {setters[1]}() {{ return {typed(f'Take({give})')}; }}"
        return
    index = "std::uint32_t index"
    if len(rows) > 1:
        yield f"void {setters[0]}({child}* child) {{ AddAny(child); }}"
        yield f"std::uint32_t {getters[0]}() const {{ return NumAny(); }}"
        yield f"{child}* {getters[1]}({index}) const {{ return {typed('AnyOf(index)')}; }}"
        if len(getters) > 2:
            yield f"{child}* {getters[2]}(OETagID tag) const {{ return {typed('AnyOfType(tag)')}; }}"
        return
    yield f"void {setters[0]}({child}* child) {{ Add({give}, child); }}"
    yield f"std::uint32_t {getters[0]}() const {{ return NumChildrenOf({give}); }}"
    yield f"{child}* {getters[1]}({index}) const {{ return {typed(f'ChildOf({give}, index)')}; }}"
    if len(setters) > 1:
        yield f"{child}* {setters[1]}({index}) {{ return {typed(f'Take({give}, index)')}; }}"


def own_accessors(table, name):
    """The rows of each accessor that the class adds to its base, by setter."""
    inherited = table.inherited(name)
    groups = {}
    for tag, row in sorted(table.rows_of(name).items()):
        if row.setters and accessors(inherited.get(tag)) != accessors(row):
            groups.setdefault(row.setters[0], []).append(row)
    return groups


def write_classes(table, out):
    order = table.in_order()
    for name in order:
        out.write(f"\nclass {name} : public {table.base(name)} {{\npublic:\n"
                  f"    explicit {name}(OETagID type = {table.own_tag(name)});\n    ~{name}() override;\n")
        for rows in own_accessors(table, name).values():
            out.write("\n")
            child = rows[0].kind in ("aggregate", "list")
            for line in child_accessors(name, rows) if child else value_accessors(table, rows[0]):
                out.write(f"    {line}\n")
        for line in table.members.get(name, []):
            out.write(f"\n    {line};\n")
        out.write("};\n")
    out.write("\n// Creates objects; each creator may return null. The caller owns an object until a parent takes it.\n"
              "class OEFactory {\npublic:\n    OEFileRq* NewFileRq();\n    OEFileRs* NewFileRs();\n")
    for creator, name, _ in creators(table, order):
        out.write(f"    {name}* {creator}();\n")
    out.write("};\n")


def write_setter_tags(table, out):
    for name in table.in_order():
        for setter, rows in own_accessors(table, name).items():
            if len(rows) > 1:
                continue  # one slot shared by several elements
            pointer = f"&{name}::{setter}"
            if setter in table.from_text:  # it has overloads
                pointer = f"static_cast<void ({name}::*)({TYPES[rows[0].kind][0]})>({pointer})"
            out.write(f"template <> inline constexpr OETagID OETagOf<{pointer}> = {rows[0].tag};\n")


def creators(table, order):
    for name in order:
        yield "New" + name.removeprefix("OE"), name, None
    yield from table.news


def write_creators(table, out):
    order = table.in_order()
    for name in order:
        out.write(f"{name}::{name}(OETagID type) : {table.base(name)}(type) {{}}\n{name}::~{name}() = default;\n")
    out.write("\n")
    for creator, name, tag in creators(table, order):
        creation = f"new {name}({tag})" if tag else f"new {name}"
        out.write(f'{name}* OEFactory::{creator}() {{ return Refused("{creator}") ? nullptr : {creation}; }}\n')


def name_hash(name, factor):
    """The first slot to probe for a name; must match NameHash in host/ofxmodel/dictionary.cpp."""
    size, value = len(name), len(name)
    for at in (0, size // 3, size // 2, size * 2 // 3, size - 1):
        value = (value * factor + ord(name[at])) & 0xFFFFFFFF
    return (value ^ value >> 15) % NAME_SLOTS


def place_names(names):
    """Returns the hash factor with the fewest collisions, and its hash table."""
    best = None
    for factor in range(3, 4001, 2):
        places, steps = [0] * NAME_SLOTS, 0
        for index, name in names:
            at = name_hash(name, factor)
            while places[at]:
                at, steps = (at + 1) % NAME_SLOTS, steps + 1
            places[at] = index + 1
        if best is None or steps < best[0]:
            best = steps, factor, places
    return best[1], best[2]


def write_dictionary(table, out):
    tags = sorted(table.elements)
    index = {tag: number for number, tag in enumerate(tags)}
    words = (len(tags) + 63) // 64

    def mask(rows, test):
        bits = sum(1 << index[row.tag] for row in rows if test(row))
        return "{{" + ", ".join(f"{bits >> 64 * word & (1 << 64) - 1:#x}" for word in range(words)) + "}}"

    for tag, pairs in table.words.items():
        entries = ", ".join(f'{{"{number}", "{word}"}}' for number, word in pairs)
        out.write(f"constexpr Word words{tag}[] = {{{entries}}};\n")
    for tag, leading in table.leading.items():
        out.write(f"constexpr std::uint16_t leading{tag}[] = {{{', '.join(map(str, leading))}}};\n")
    out.write("\nconstexpr Element elements[] = {\n")
    for tag in tags:
        row = table.elements[tag]
        kind = "Aggregate" if row.kind == "list" else row.kind.capitalize()
        secret = str(row.secret).lower()
        spelled = f"words{tag}" if tag in table.words else "{}"
        out.write(f'    {{{tag}, Kind::{kind}, {secret}, {len(row.name)}, "{row.name}", "</{row.name}>", '
                  f'{spelled}}},\n')
    out.write("};\n\nconstexpr Aggregate aggregates[] = {\n")
    places = [0] * (tags[-1] + 1)
    classes = sorted(table.tags)
    aggregates = [tag for tag in tags if table.elements[tag].kind in ("aggregate", "list")]
    for number, tag in enumerate(aggregates):
        places[tag] = number + 1
        rows = table.held.get(tag, {}).values()
        name = table.class_of[tag]
        creation = "nullptr" if tag == OFX else f"[]() -> OEDataObj* {{ return new {name}({tag}); }}"
        leading = f"leading{tag}" if tag in table.leading else "{}"
        out.write(f"    {{{tag}, {classes.index(name)}, {mask(rows, lambda row: True)},\n"
                  f"     {mask(rows, lambda row: row.kind == 'list')},\n"
                  f"     {mask(rows, lambda row: row.required != '-')},\n"
                  f"     {mask(rows, lambda row: row.required == 'file')}, {creation}, {leading}}},\n")
    out.write("};\n\n")
    of_tag = [0] * len(places)
    for tag, number in index.items():
        of_tag[tag] = number + 1
    factor, names = place_names([(index[tag], table.elements[tag].name) for tag in tags
                                 if table.elements[tag].kind != "switch"])
    out.write(f"constexpr std::uint32_t nameFactor = {factor};\n")
    for array, values in (("names", names), ("elementOfTag", of_tag), ("aggregateOfTag", places)):
        out.write(f"constexpr std::uint16_t {array}[] = {{{', '.join(map(str, values))}}};\n")


def write_grammar(table, stub_path, declaration, out):
    """Aggregates hold their leading elements, then their values, their aggregates and their lists, each by tag."""
    rank = {"aggregate": 1, "list": 2}
    out.write(open(declaration, encoding="utf-8").read() + "<!DOCTYPE OFX [\n")
    for entity, number in (("lt", 60), ("gt", 62), ("amp", 38)):
        out.write(f'<!ENTITY {entity} CDATA "&#{number};">\n')
    for tag, first in sorted(table.elements.items()):
        if first.kind == "switch":
            continue
        if first.kind not in rank:
            if first.kind != "raw":
                out.write(f"<!ELEMENT {first.name} - O (#PCDATA)>\n")
            continue
        rows = sorted(table.held.get(tag, {}).values(), key=lambda row: (rank.get(row.kind, 0), row.tag))
        leading = [table.held[tag][element] for element in table.leading.get(tag, [])]
        rows = leading + [row for row in rows if row not in leading]
        marks = [("*" if row.kind in ("list", "texts") else "" if row.required == "file" else "?") for row in rows]
        content = ", ".join(row.name + mark for row, mark in zip(rows, marks))
        out.write(f"<!ELEMENT {first.name} - - ({content})>\n")
    stub = [line.split() for line in open(stub_path, encoding="utf-8") if not line.startswith("#")]
    heads = {tokens[0] for tokens in stub}
    for name, *content in stub:
        parts = ", ".join(part if part.endswith("*") else part + "?" for part in content)
        out.write(f"<!ELEMENT {name} - - ({parts})>\n")
    for name in sorted({part.strip("*") for _, *content in stub for part in content} - heads):
        out.write(f"<!ELEMENT {name} - O (#PCDATA)>\n")
    out.write("]>\n")


def read_levels(table, path):
    """Returns the fields of each payroll level: pairs of an aggregate and an element, both by tag."""
    known = {(table.elements[aggregate].name, row.name): (aggregate, tag)
             for aggregate, rows in table.held.items() for tag, row in rows.items()}
    levels = {}
    for number, line in enumerate(open(path, encoding="utf-8"), 1):
        tokens = line.split("#")[0].split()
        if not tokens:
            continue
        if tokens[0] == "level":
            level = levels[tokens[1]] = dict(levels[tokens[3]]) if len(tokens) == 4 else {}
            aggregate = None
            continue
        if tokens[0].endswith(":"):
            aggregate = tokens.pop(0)[:-1]
            level[aggregate] = []
        for element in tokens:
            if (aggregate, element) not in known:
                sys.exit(f"{path}:{number}: {aggregate} has no element {element}")
            field = known[aggregate, element]
            if field in level[aggregate]:
                sys.exit(f"{path}:{number}: {element} is listed twice in {aggregate}")
            level[aggregate].append(field)
    return {name: sorted(sum(level.values(), [])) for name, level in levels.items()}


def write_levels(levels, out):
    for name, fields in levels.items():
        out.write(f"constexpr Field fieldsOf{name}[] = {{\n")
        for start in range(0, len(fields), 8):
            out.write("    " + " ".join("{%d, %d}," % field for field in fields[start:start + 8]) + "\n")
        out.write("};\n")


def main():
    table, path = Table(sys.argv[1]), sys.argv[-1]
    writers = {"tags.h": write_tags, "objects.inc": write_classes, "settertags.inc": write_setter_tags,
               "creators.inc": write_creators, "dictionary.inc": write_dictionary,
               "payroll.dtd": lambda table, out: write_grammar(table, *sys.argv[2:4], out),
               "payrolllevels.inc": lambda table, out: write_levels(read_levels(table, sys.argv[2]), out)}
    os.makedirs(os.path.dirname(path) or ".", exist_ok=True)
    with open(path, "w", encoding="utf-8") as out:
        writers[os.path.basename(path)](table, out)


main()
