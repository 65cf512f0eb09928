"""Makes the tables of texts and forms into C++ data: make_resources.py TEXTS FORMS OUTPUT"""
import re
import sys

MODULES = {"P": "Module::Payroll", "M": "Module::Main", "L": "Module::Lists"}
KINDS = {"label": "Label", "edit": "Edit", "button": "Button", "check": "CheckBox", "radio": "RadioButton",
         "list": "List", "pick": "PickList", "choice": "Choice", "table": "Table", "progress": "Progress",
         "picture": "Picture", "area": "Area"}


def rows(path, columns):
    """The rows of a table below its head; bold rows open groups."""
    for number, line in enumerate(open(path, encoding="utf-8"), 1):
        if not line.startswith("| ") or line.startswith("| No."):
            continue
        cells = [cell.strip() for cell in line.strip()[1:-1].split(" |")]
        if len(cells) != columns:
            sys.exit(f"{path}:{number}: {columns} columns expected")
        yield f"{path}:{number}", cells


def literal(cell, place):
    text = cell.strip("`")
    if text and not re.fullmatch(r'"([^"\\]|\\.)*"', text):
        sys.exit(f"{place}: not a text: {cell}")
    return text or '""'


def read_texts(path):
    texts, messages, picks = [], [], []
    for place, (number, use, text) in rows(path, 3):
        if number.startswith("**"):
            group = number.strip("*").split()
            module = MODULES[group[0]]
            continue
        text = literal(text, place)
        if group[1] == "message":
            answers = re.findall(r'(\d+) "([^"]*)"', use.split("answers")[1]) if "answers" in use else []
            messages.append((module, int(number), text, answers))
        elif group[1] == "pick":
            picks.append((module, int(group[2]), int(number), text))
        else:
            texts.append((module, int(group[1]), int(number), text))
    return texts, messages, picks


class Objects:
    """Objects of one form or pane, in their order."""

    def __init__(self, shared=()):
        self.items = list(shared)

    def add(self, number, what, text, place):
        words = what.split()
        if not words or words[0] not in KINDS:
            sys.exit(f"{place}: unknown kind of object: {what}")
        item = {"number": number, "kind": KINDS[words[0]], "text": text, "value": 0, "room": 0,
                "closes": "closes" in words, "needs": "needs choice" in what, "hidden": "hidden" in words,
                "disabled": "disabled" in words}
        if match := re.search(r"= (-?\d+)", what):
            item["value"] = int(match[1])
        if match := re.search(r"up to (\d+)", what):
            item["room"] = int(match[1])
        self.items = [known for known in self.items if known["number"] != number] + [item]


def read_forms(path):
    forms, panes = [], {}
    target = None
    for place, (number, what, _use, text) in rows(path, 4):
        if number.startswith("**"):
            module, _, form = number.strip("*").split()
            current = {"module": MODULES[module], "number": int(form), "title": literal(text, place),
                       "objects": Objects(), "panes": [], "closeBox": "no close box" not in what}
            forms.append(current)
            target = current["objects"]
            if match := re.match(r"panes of (\d+)", what):
                current["panes"] = next(f["panes"] for f in forms if f["number"] == int(match[1]))
            continue
        text = literal(text, place)
        if not what.startswith("pane"):
            for position, one in enumerate(number.split(", ")):
                target.add(int(one), what, text if position == 0 else '""', place)
            continue
        for one in number.split(", "):
            shared = current["objects"].items
            if match := re.search(r"as in (\d+)", what):
                others = panes[int(match[1]), int(one)]["objects"].items
                numbers = [item["number"] for item in others]
                shared = [item for item in shared if item["number"] not in numbers] + others
            pane = {"number": int(one), "title": text, "prev": 0, "next": 0, "help": '""',
                    "objects": Objects(shared)}
            if text == '""' and "as in" in what:
                pane["title"] = panes[int(match[1]), int(one)]["title"]
            for key in ("prev", "next"):
                if match := re.search(key + r" (\d+)", what):
                    pane[key] = int(match[1])
            current["panes"].append(pane)
            panes[current["number"], int(one)] = pane
            target = pane["objects"]
    return forms


def flag(value):
    return "true" if value else "false"


def write_forms(forms, out):
    objects, panes, lines = [], [], []

    def place_objects(items):
        start = len(objects)
        for item in items:
            objects.append("    {%d, ObjectKind::%s, %s, %d, %d, %s, %s, %s, %s},\n" % (
                item["number"], item["kind"], item["text"], item["value"], item["room"], flag(item["closes"]),
                flag(item["needs"]), flag(item["hidden"]), flag(item["disabled"])))
        return "%d, %d" % (start, len(objects) - start)

    placed = {}
    for form in forms:
        own = place_objects(form["objects"].items if not form["panes"] else [])
        if id(form["panes"]) not in placed:
            start = len(panes)
            for pane in form["panes"]:
                panes.append("    {%d, %d, %d, %s, %s},\n" % (
                    pane["number"], pane["prev"], pane["next"], pane["title"],
                    place_objects(pane["objects"].items)))
            placed[id(form["panes"])] = "%d, %d" % (start, len(panes) - start)
        lines.append("    {%s, %d, %s, %s, %s, %s},\n" % (
            form["module"], form["number"], form["title"], own, placed[id(form["panes"])], flag(form["closeBox"])))
    out.write("constexpr ObjectDef objects[] = {\n%s};\n\n" % "".join(objects))
    out.write("constexpr PaneRow panes[] = {\n%s};\n\n" % "".join(panes))
    out.write("constexpr FormRow forms[] = {\n%s};\n" % "".join(lines))


def main():
    texts, messages, picks = read_texts(sys.argv[1])
    forms = read_forms(sys.argv[2])
    order = list(MODULES.values())
    for name, table in (("texts", texts), ("messages", messages), ("pick lists", picks)):
        keys = [row[:-1] if name != "messages" else row[:2] for row in table]
        if len(set(keys)) != len(keys):
            sys.exit(f"{sys.argv[1]}: two {name} with one number")
    with open(sys.argv[3], "w", encoding="utf-8") as out:
        out.write("constexpr TextRow texts[] = {\n")
        for module, group, entry, text in sorted(texts, key=lambda row: (order.index(row[0]), row[1], row[2])):
            out.write("    {%s, %d, %d, %s},\n" % (module, group, entry, text))
        out.write("};\n\nconstexpr MessageRow messages[] = {\n")
        for module, number, text, answers in messages:
            labels = ", ".join('{%s, "%s"}' % answer for answer in answers)
            out.write("    {%s, %d, %s, {{%s}}, %d},\n" % (module, number, text, labels, len(answers)))
        out.write("};\n\nconstexpr PickRow picks[] = {\n")
        for module, group, entry, text in picks:
            out.write("    {%s, %d, %d, %s},\n" % (module, group, entry, text))
        out.write("};\n\n")
        write_forms(forms, out)


main()
