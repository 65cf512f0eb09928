// Tests of list records, using a kind of record that is defined here and spans two tables.
#include "host/recordstore/lists.h"
#include "host/corekit/status.h"
#include "host/desk/desk.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/payloads.h"
#include "host/hostbase/writelockguard.h"
#include "host/hostshell/messages.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/testing.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/transactionguards.h"
#include "host/windows/clock.h"

#include <gtest/gtest.h>

#include <vector>

namespace {
// The number ties the pieces together: the registration, the lock keys, the notifications and the
// edit dialog all carry it. The last test of lists therefore expects the literal 900 in a dialog's
// text.
constexpr std::int32_t thingList = 900;

// The row that plain things and tools both have. Its type field decides the kind: Tool accepts a
// record only if type is 2, while Thing accepts any value.
struct ThingRecord : ListRecord {
    std::int16_t type = 0;
    std::string color;
    static const RecordTable<ThingRecord>& Table() {
        static const RecordTable<ThingRecord> table(
            "thing", ListFields({FieldOf("type", &ThingRecord::type), FieldOf("color", &ThingRecord::color)}),
            {"name"});
        return table;
    }
};

// The default of 7 is visible behaviour: a tool whose number has no row in this table reads 7
// until something is written, and one test depends on it.
struct ToolRecord {
    std::int32_t weight = 7;
    static const RecordTable<ToolRecord>& Table() {
        static const RecordTable<ToolRecord> table("tool", {FieldOf("weight", &ToolRecord::weight)});
        return table;
    }
};

// A minimal element stored in one table. It owns its part and lends the base class a pointer
// through Part, so that pointer is good only as long as the element lives.
class Thing : public CAbstractEdListElement {
public:
    // Start belongs in the constructor of the most derived class. While Thing is being
    // constructed, virtual calls reach only Thing's overrides, so a Tool started here would lack
    // its second part and its condition.
    explicit Thing(std::int32_t record = 0) { Start(record); }
    std::int32_t GetListType() const override { return thingList; }
    std::string Color() const { return m_thing->color; }
    // Set is told which field is assigned. FieldSetToTheValueOnceReadIsWritten expects even an
    // assignment of the value that was already there to be stored.
    void SetColor(const char* color) { m_thing.Set(&ThingRecord::color, color); }
    std::int16_t Type() const { return m_thing->type; }

protected:
    // A tag that selects the constructor without Start, for derived classes that have to start
    // themselves once their own members exist.
    struct NotStarted {};
    explicit Thing(NotStarted) {}
    // Parts are numbered from 0, and a null pointer says that there is no such part. A derived
    // class answers for its own index and passes the others on, as Tool does with 1.
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &m_thing : nullptr; }
    // Names are cut at this width: "free and too long" becomes "free and t", which is ten
    // characters.
    std::int32_t NameWidth() const override { return 10; }
    // The only place here that writes type. Saving with SaveQualifiedName("saw", 2) leads to a
    // record that Tool's condition accepts.
    void SetItemType(std::int16_t type) override { m_thing.Edit().type = type; }
    Stored<ThingRecord> m_thing;
};

// A thing of type 2 with a table of its own.
class Tool : public Thing {
public:
    // Thing's Start is skipped and called here instead, after m_tool has been constructed and with
    // Tool's overrides in force.
    explicit Tool(std::int32_t record = 0) : Thing(NotStarted{}) { Start(record); }
    std::int32_t Weight() const { return m_tool->weight; }
    void SetWeight(std::int32_t weight) { m_tool.Edit().weight = weight; }

protected:
    RecordPart* Part(std::int32_t index) override { return index == 1 ? &m_tool : Thing::Part(index); }
    // The same rule as MatchesCondition, once as SQL and once as a test of the loaded fields.
    // Change both together, or a query and a loaded object would disagree about which records are
    // tools.
    const char* Condition() const override { return "type = 2"; }
    bool MatchesCondition() const override { return Type() == 2; }
    Stored<ToolRecord> m_tool;
};

// The initializer runs for its side effects during static initialization, so the list is also
// known to the test that opens no company file. Calling ToolRecord::Table() constructs that
// table's description as well, which the registration does not mention.
[[maybe_unused]] const bool known = [] {
    ToolRecord::Table();
    // The factory makes a Thing for any number, also for a record of type 2; code that needs the
    // second table has to use Tool itself.
    RegisterList({thingList, "thing list", [] { return &ThingRecord::Table().Core(); },
                  [](std::int32_t record) -> std::unique_ptr<CAbstractEdListElement> {
                      return std::make_unique<Thing>(record);
                  }});
    return true;
}();

class Lists : public testing::Test {
protected:
    // Stopping the clock before the file is created makes the creation stamps predictable. The
    // database in memory starts empty for each test, so the first record is number 1, and many
    // tests use such literal numbers.
    Lists() {
        Clock::Stop(1'600'000'000);
        CompanyFile::Create(":memory:");
    }
    // Objects and guards local to a test are gone by now, so a lock still held here was leaked.
    // Unused refusals and test hooks are cleared so that they cannot reach the next test.
    ~Lists() override {
        EXPECT_TRUE(HeldLocks().empty());
        ClearRefusals();
        ListTests::Reset();
        CompanyFile::Close();
        Clock::Reset();
    }

    // Returns the new record's number; the object, and with it any lock, ends here. The helper
    // uses EXPECT_TRUE because the ASSERT macros work only in functions that return void.
    static std::int32_t Make(const char* name, bool hidden = false) {
        Thing thing(Thing::newRecord);
        thing.SetName(name);
        thing.SetIsHidden(hidden);
        EXPECT_TRUE(thing.Save());
        return thing.GetRecNum();
    }
    static std::int32_t MakeTool(const char* name, std::int32_t weight) {
        Tool tool(Tool::newRecord);
        tool.SetWeight(weight);
        EXPECT_TRUE(tool.SaveQualifiedName(name, 2));
        return tool.GetRecNum();
    }
    // The list is the same for both classes, and the element loaded into decides what is visited:
    // Walk<Tool>() passes over things of other types. A finished walk leaves the element invalid
    // with number 0.
    template <class Element = Thing>
    static std::vector<std::string> Walk(EdListHideType hide = ShowInactive) {
        std::vector<std::string> names;
        Element element;
        EdListViewIter list(EdListTypeToList(thingList), AllRecordsView, hide);
        for (list.First(element); element.IsValid(); list.Next(element)) names.push_back(element.GetName());
        EXPECT_EQ(element.GetRecNum(), 0);
        return names;
    }
};

using Names = std::vector<std::string>;
} // namespace

TEST_F(Lists, WalkInOrderOfNumbersAndLeaveOutHiddenAndDeletedOnes) {
    // The records get the numbers 1 to 4: c, the hidden b, the deleted x, and a. The walk follows
    // these numbers and not the names.
    Make("c");
    Make("b", true);
    const std::int32_t gone = Make("x");
    Make("a");
    ASSERT_TRUE(Thing(gone).DeleteElement());
    EXPECT_EQ(Walk(), (Names{"c", "b", "a"}));
    EXPECT_EQ(Walk(HideInactive), (Names{"c", "a"}));
    EdListTag* list = EdListTypeToList(thingList);
    // Three ways to count the same four records: 3 leaves out the deleted x, 2 also leaves out the
    // hidden b, and 4 includes both.
    EXPECT_EQ(EdListViewIter(list, AllRecordsView, ShowInactive).GetTotal(), 3);
    EXPECT_EQ(EdListGetTot(list, AllRecordsView), 2);
    EXPECT_EQ(EdListGetFileCount(list), 4);
    EXPECT_EQ(EdListTypeToList(12345), nullptr);
}

TEST_F(Lists, RecordsCanBeWrittenAndDeletedDuringAWalk) {
    for (const char* name : {"a", "b", "c", "d"}) Make(name);
    Thing thing;
    Names seen;
    EdListViewIter list(EdListTypeToList(thingList), AllRecordsView, ShowInactive);
    for (list.First(thing); thing.IsValid(); list.Next(thing)) {
        seen.push_back(thing.GetName());
        ASSERT_TRUE(thing.AcquireWriteLock());
        thing.SetColor("red");
        ASSERT_TRUE(thing.WriteToDisk(WriteChanged));
        // At a, number 1, the record ahead is deleted, so b is never seen. At c, number 3, the
        // current record deletes itself, and Next must still get from there to d.
        if (thing.GetRecNum() == 1) Thing(2).DeleteElement();
        if (thing.GetRecNum() == 3) thing.DeleteElement();
    }
    EXPECT_EQ(seen, (Names{"a", "c", "d"}));
    EXPECT_EQ(Thing(4).Color(), "red");
}

TEST_F(Lists, DeletedRecordKeepsItsNameButIsNoLongerFound) {
    const std::int32_t record = Make("old");
    // The clock stands still, so the later comparison shows that deletion raises the stamp by
    // itself, without time passing.
    const std::int64_t modified = Thing(record).GetModTimeStamp();
    ASSERT_TRUE(Thing(record).DeleteElement());
    Thing thing(record);
    EXPECT_GT(thing.GetModTimeStamp(), modified);
    EXPECT_FALSE(thing.IsValid());
    // The row is still readable by its number. Validity, locking, writing and the search by name
    // are what deletion takes away.
    EXPECT_EQ(thing.GetName(), "old");
    EXPECT_FALSE(thing.AcquireWriteLock());
    EXPECT_FALSE(thing.WriteToDisk(WriteChanged));
    EXPECT_FALSE(Thing().StringToItem("old"));
    EXPECT_GT(Make("old"), record); // the name is free, the number is not
}

// Two users change one record: each write stores only that user's changes.
TEST_F(Lists, ConcurrentChangesToDifferentFieldsAreAllKept) {
    const std::int32_t record = Make("a");
    // All three are loaded before any of them writes, so each starts from the same old values and
    // knows nothing of the others' changes.
    Thing mine(record), theirs(record), locked(record);
    mine.SetColor("red");
    theirs.SetName("b");
    locked.SetIsHidden(true);
    ASSERT_TRUE(mine.WriteToDisk(WriteChanged));
    ASSERT_TRUE(theirs.WriteToDisk(WriteChanged));
    // Taking the lock reads the record again and puts this object's own unsaved change on top:
    // name b and colour red come from the file, the hidden flag from memory.
    ASSERT_TRUE(locked.AcquireWriteLock());
    EXPECT_EQ(locked.GetName(), "b");
    EXPECT_EQ(locked.Color(), "red");
    EXPECT_TRUE(locked.GetIsHidden());
    ASSERT_TRUE(locked.Save());
    const Thing now(record);
    EXPECT_EQ(now.GetName(), "b");
    EXPECT_EQ(now.Color(), "red");
    EXPECT_TRUE(now.GetIsHidden());
}

TEST_F(Lists, ReleasingOrClearingWritesNothing) {
    const std::int32_t record = Make("a");
    Thing thing(record);
    ASSERT_TRUE(thing.AcquireWriteLock());
    thing.SetColor("red");
    EXPECT_TRUE(thing.NeedsToBeWritten());
    // Giving up the lock stores nothing, and the object keeps "red" as an unsaved change. Only
    // ClearNeedsToBeWritten brings back the stored value.
    thing.ReleaseWriteLock();
    EXPECT_EQ(Thing(record).Color(), "");
    thing.ClearNeedsToBeWritten();
    EXPECT_EQ(thing.Color(), "");
    EXPECT_FALSE(thing.NeedsToBeWritten());
}

TEST_F(Lists, FieldSetToTheValueOnceReadIsWritten) {
    // One pass takes the lock, which reads "red" from the file before saving, and the other saves
    // without it. The result must be the same.
    for (const bool locks : {true, false}) {
        const std::int32_t record = Make(locks ? "a" : "b");
        Thing mine(record), theirs(record);
        theirs.SetColor("red");
        theirs.SetIsHidden(true);
        ASSERT_TRUE(theirs.Save());
        // The file holds "red" now, but mine had read "". A comparison with the value once read
        // would find no change and leave "red"; the assignment itself has to count. The hidden
        // flag, which mine never set, must survive.
        mine.SetColor("");
        ASSERT_TRUE(!locks || mine.AcquireWriteLock());
        ASSERT_TRUE(mine.Save());
        EXPECT_EQ(Thing(record).Color(), "");
        EXPECT_TRUE(Thing(record).GetIsHidden());

        theirs.SetColor("blue"); // a field that was written no longer counts as set
        ASSERT_TRUE(theirs.Save());
        // Nothing has been set on mine since its last save, so this must not put "" over "blue".
        ASSERT_TRUE(mine.Save());
        EXPECT_EQ(Thing(record).Color(), "blue");
    }
}

TEST_F(Lists, RollbackLeavesObjectsAsAFailedWriteDoes) {
    Tool changed(MakeTool("saw", 3)), created(Tool::newRecord);
    Thing deleted(Make("nail")), moved(Make("bolt"));
    {
        // This guard is never committed, so the closing brace undoes all that happens inside,
        // including what the inner guard committed.
        RollbackOnExit outer;
        {
            RollbackOnExit inner;
            changed.SetWeight(4);
            ASSERT_TRUE(changed.Save() && inner.Commit());
        }
        changed.SetColor("red");
        ASSERT_TRUE(changed.Save());
        ASSERT_TRUE(created.AcquireWriteLock() && created.SaveQualifiedName("drill", 2));
        ASSERT_TRUE(deleted.DeleteElement());
        Make("gone"); // an object that is destroyed before the rollback
        moved.SetColor("green");
        ASSERT_TRUE(moved.Save());
        // The object now stands for another record. Undoing its write of bolt must not turn the
        // colour into an unsaved change of nail, which is why NeedsToBeWritten is expected to be
        // false below.
        moved.SetRecNum(deleted.GetRecNum());
    }
    EXPECT_EQ(created.GetRecNum(), Tool::newRecord);
    EXPECT_FALSE(created.IsValid());
    EXPECT_TRUE(HeldLocks().empty());
    EXPECT_FALSE(moved.NeedsToBeWritten());
    // The numbers were saw 1, nail 2, bolt 3 and drill 4. The rollback frees 4, screw takes it,
    // and the drill saved afterwards comes last in the walk.
    Make("screw"); // takes the number that the drill had
    ASSERT_TRUE(changed.AcquireWriteLock());
    // The undone changes went back to being unsaved, so a plain Save stores weight 4 and the
    // colour again, and creates the drill anew.
    ASSERT_TRUE(changed.Save() && created.Save() && deleted.Save());
    EXPECT_EQ(Tool(changed.GetRecNum()).Weight(), 4);
    EXPECT_EQ(Tool(changed.GetRecNum()).Color(), "red");
    EXPECT_EQ(Walk(), (std::vector<std::string>{"saw", "nail", "bolt", "screw", "drill"}));
}

TEST_F(Lists, WriteLockGuardReleasesOnlyALockThatItAcquired) {
    Thing thing(Make("Anvil"));
    {
        const WriteLockGuard outer(thing);
        ASSERT_TRUE(outer);
        EXPECT_TRUE(WriteLockGuard(thing)); // this guard ends at once
        EXPECT_TRUE(thing.HoldsWriteLock());
        EXPECT_EQ(HeldLocks().size(), 1u);
    }
    EXPECT_FALSE(thing.HoldsWriteLock());
    EXPECT_TRUE(HeldLocks().empty());

    // The refusal makes the next lock attempt fail. The guard then converts to false and passes
    // the reason on through its second argument.
    Refuse(StoreOperation::Lock);
    LockReturnInfoType refusal;
    EXPECT_FALSE(WriteLockGuard(thing, &refusal));
    EXPECT_EQ(refusal.lockStatus, RECORD_IN_USE);
}

TEST_F(Lists, RollbackAffectsOnlyItsOwnTransaction) {
    Thing committed(Thing::newRecord), outside(Thing::newRecord), inside(Thing::newRecord);
    {
        RollbackOnExit transaction;
        ASSERT_TRUE(committed.SaveQualifiedName("a", 0) && transaction.Commit());
    }
    // This guard lasts to the end of the test. The transaction before it is already complete, so
    // its record must stay valid whatever happens to this one.
    RollbackOnExit outer;
    ASSERT_TRUE(outside.SaveQualifiedName("b", 0));
    {
        RollbackOnExit inner;
        ASSERT_TRUE(inside.SaveQualifiedName("c", 0));
    }
    EXPECT_TRUE(outside.IsValid());
    EXPECT_FALSE(inside.IsValid());
    // A commit that fails counts as a rollback: the object saved under it becomes invalid, while
    // the one committed earlier is untouched.
    Refuse(StoreOperation::End);
    EXPECT_FALSE(outer.Commit());
    EXPECT_FALSE(outside.IsValid());
    EXPECT_TRUE(committed.IsValid());
}

TEST_F(Lists, StampsFollowCreationAndWrites) {
    const std::int32_t record = Make("a");
    Thing thing(record);
    EXPECT_EQ(thing.GetTimeStamp(), 1'600'000'000);
    // The ID joins the record's number and its creation time. An object that is not saved yet has
    // neither, so its ID is empty.
    EXPECT_EQ(thing.GetListID(), "1-1600000000");
    const std::int64_t first = thing.GetModTimeStamp();
    // Nothing was set, yet the write raises the modification stamp.
    ASSERT_TRUE(thing.WriteToDisk(WriteChanged));
    EXPECT_GT(Thing(record).GetModTimeStamp(), first); // within one second too
    EXPECT_EQ(Thing(record).GetTimeStamp(), 1'600'000'000);
    EXPECT_EQ(Thing(Thing::newRecord).GetListID(), "");
}

TEST_F(Lists, RecordInTwoTablesIsStoredAtomically) {
    const std::int32_t record = MakeTool("saw", 3);
    Tool tool(record);
    ASSERT_TRUE(tool.IsValid());
    EXPECT_EQ(tool.Weight(), 3);
    tool.SetWeight(4);
    tool.SetColor("red");
    // A refusal is used up by one operation, so the first write fails and the repeated one
    // succeeds. After the failure the colour must be missing from the thing table too, although
    // only the tool table was refused.
    Refuse(StoreOperation::Write, {.table = "tool"});
    EXPECT_FALSE(tool.WriteToDisk(WriteChanged));
    EXPECT_EQ(Thing(record).Color(), "");
    EXPECT_TRUE(tool.WriteToDisk(WriteChanged)); // the failed changes are still unsaved
    EXPECT_EQ(Thing(record).Color(), "red");
    EXPECT_EQ(Tool(record).Weight(), 4);

    Refuse(StoreOperation::Write, {.table = "tool"});
    Tool fresh(Tool::newRecord);
    EXPECT_FALSE(fresh.SaveQualifiedName("axe", 2));
    EXPECT_FALSE(Thing().StringToItem("axe"));
}

TEST_F(Lists, DerivedClassLoadsOnlyRecordsOfItsKind) {
    // This gives stone 1 with type 0, saw 2 with a row in both tables, and axe 3 with type 2 but
    // no tool row.
    Make("stone");
    MakeTool("saw", 3);
    Thing plain(Thing::newRecord);
    ASSERT_TRUE(plain.SaveQualifiedName("axe", 2)); // created as a thing, without a row in the tool table
    EXPECT_EQ(Walk<Tool>(), (Names{"saw", "axe"}));
    EXPECT_FALSE(Tool(1).IsValid());
    EXPECT_FALSE(Tool().StringToItem("stone"));
    Tool axe(3);
    EXPECT_EQ(axe.Weight(), 7);
    // Writing creates the row that was missing, so a fresh object reads 9 instead of the default
    // 7.
    axe.SetWeight(9);
    ASSERT_TRUE(axe.WriteToDisk(WriteChanged));
    EXPECT_EQ(Tool(3).Weight(), 9);
    // Equality goes by the record, not by the class of the object.
    EXPECT_TRUE(Tool(2) == Thing(2));
    EXPECT_FALSE(Tool(2) == Thing(3));
}

TEST_F(Lists, LocksAreSharedInOneProcessAndRefusalsAreReported) {
    const std::int32_t record = Make("a");
    Thing first(record), second(record);
    EXPECT_TRUE(first.AcquireWriteLock());
    EXPECT_TRUE(second.AcquireWriteLock());
    // A copy does not take over the lock, and assignment gives up the one that the target held.
    // The key stays in HeldLocks until second, the last holder, moves to another number.
    Thing copy = first;
    EXPECT_FALSE(copy.HoldsWriteLock());
    first = Thing(record);
    EXPECT_FALSE(first.HoldsWriteLock());
    EXPECT_EQ(HeldLocks().size(), 1u);
    second.SetRecNum(0);
    EXPECT_TRUE(HeldLocks().empty());

    LockReturnInfoType info;
    Refuse(StoreOperation::Lock, {.record = static_cast<std::uint32_t>(record), .lock = LockKind::ListElement});
    EXPECT_FALSE(copy.AcquireWriteLock(&info));
    EXPECT_EQ(info.lockStatus, RECORD_IN_USE);
    Refuse(StoreOperation::Lock, {.lock = LockKind::List});
    EXPECT_EQ(EdListLockList(EdListTypeToList(thingList), &info), nullptr);
    const ListLockHolder list(EdListLockList(EdListTypeToList(thingList)));
    EXPECT_NE(list, nullptr);
}

TEST_F(Lists, ANewRecordIsLockedUnderTheNumberItGets) {
    Thing thing(Thing::newRecord);
    // Without a number there is nothing to lock yet, so the call succeeds and HeldLocks stays
    // empty. The write that assigns number 1 also takes the lock for it.
    ASSERT_TRUE(thing.AcquireWriteLock());
    EXPECT_TRUE(HeldLocks().empty());
    EXPECT_FALSE(thing.IsValid());
    // An arbitrary starting value, to show that the failed call leaves its output alone.
    std::int32_t id = 77;
    EXPECT_FALSE(thing.GetExportableID(id).Succeeded());
    EXPECT_EQ(id, 77);
    thing.SetName("a");
    ASSERT_TRUE(thing.WriteToDisk(WriteNew));
    ASSERT_EQ(HeldLocks().size(), 1u);
    EXPECT_EQ(HeldLocks()[0], (LockKey{LockKind::ListElement, thingList, 1}));
    EXPECT_TRUE(thing.IsValid());
    EXPECT_EQ(thing.IsNotNew(), 1);
    EXPECT_TRUE(CAbstractEdListElement::ExportableIDToRecNum(EdListTypeToList(thingList), 1, id));
    EXPECT_EQ(id, 1);
    EXPECT_FALSE(CAbstractEdListElement::ExportableIDToRecNum(EdListTypeToList(thingList), 2, id));
}

TEST_F(Lists, SavingAQualifiedNameCreatesMissingParents) {
    Thing deep(Thing::newRecord);
    ASSERT_TRUE(deep.SaveQualifiedName("a:b:c", 5));
    EXPECT_EQ(deep.GetName(), "c");
    EXPECT_EQ(deep.GetQualifiedName(), "a:b:c");
    EXPECT_EQ(EdListGetUnqualifiedName("a:b:c"), "c");
    Thing other(Thing::newRecord);
    ASSERT_TRUE(other.SaveQualifiedName("a:c", 5)); // the same name below another parent
    // The four are a, a:b, a:b:c and a:c; the second save reuses the existing a.
    EXPECT_EQ(Walk().size(), 4u);

    // The qualified name expected after the search, or an empty one if nothing may be found. A
    // bare "c" is not found although two records end in it, and "A" shows that case matters.
    struct Case {
        const char* name;
        const char* found;
    };
    for (const Case& c :
         {Case{"a:b:c", "a:b:c"},
          {"a:c", "a:c"},
          {"a", "a"},
          {"c", ""},
          {"A", ""},
          {"a:", ""},
          {":a", ""},
          {"", ""},
          {"a:b:c:d", ""}}) {
        Thing thing;
        EXPECT_EQ(thing.StringToItem(c.name), *c.found != '\0') << c.name;
        EXPECT_EQ(thing.GetQualifiedName(), c.found);
    }
}

TEST_F(Lists, ValidateRequiresAUniqueName) {
    Make("taken");
    Thing thing(Thing::newRecord);
    // A negative result is an error: here the name is empty, then it is a duplicate. A record's
    // own stored name is no duplicate, as Thing(1) shows.
    EXPECT_LT(thing.Validate(), 0);
    thing.SetName("taken");
    EXPECT_LT(thing.Validate(), 0);
    thing.SetName("free and too long");
    EXPECT_EQ(thing.GetName(), "free and t");
    EXPECT_EQ(thing.Validate(), 0);
    EXPECT_EQ(Thing(1).Validate(), 0); // its own name
    ListTests::SetFault([](const CAbstractEdListElement&) { return -9; });
    EXPECT_EQ(thing.Validate(), -9);
}

TEST_F(Lists, EveryWriteNotifiesListeners) {
    // Constructing the listener is enough to receive notifications. Three are expected: for the
    // creation, for a write that changes nothing, and for the deletion.
    struct Listener : CNotify<CNotifyDataEdListElement> {
        std::vector<std::int32_t> types;
        void OnNotify(const CNotifyDataEdListElement* data) override { types.push_back(data->listType); }
    } listener;
    ListTests::CountWrites();
    Thing thing(Make("a"));
    thing.WriteToDisk(WriteChanged);
    thing.DeleteElement();
    EXPECT_EQ(listener.types, (std::vector{thingList, thingList, thingList}));
    EXPECT_EQ(ListTests::Writes(thingList, 1), 3);
}

// Uses no fixture, so no company file is open. The list handle still exists, but nothing can be
// loaded, counted, saved or locked, and the failed list lock reports no lock status.
TEST(ListsWithoutFile, AreEmpty) {
    EdListTag* list = EdListTypeToList(thingList);
    ASSERT_NE(list, nullptr);
    Thing thing(4);
    EXPECT_FALSE(thing.IsValid());
    EdListViewIter walk(list, AllRecordsView, ShowInactive);
    walk.First(thing);
    EXPECT_FALSE(thing.IsValid());
    EXPECT_EQ(walk.GetTotal(), 0);
    Thing fresh(Thing::newRecord);
    fresh.SetName("a");
    EXPECT_FALSE(fresh.Save());
    EXPECT_FALSE(fresh.StringToItem("a"));
    LockReturnInfoType info;
    EXPECT_EQ(EdListLockList(list, &info), nullptr);
    EXPECT_EQ(info.lockStatus, 0);
}

TEST(ListTexts, AreCutByCharacters) {
    // The width counts characters, not bytes: "Zoë Å" has five characters but seven bytes in
    // UTF-8. A width of 0 means no limit.
    EXPECT_EQ(CutToWidth("Zoë Ångström", 5), "Zoë Å");
    EXPECT_EQ(CutToWidth("abc", 5), "abc");
    EXPECT_EQ(CutToWidth("abc", 0), "abc");
}

namespace {
// Records what would be shown, so that the tests can check when a message appears and which list a
// dialog was given.
struct BoxDesk : Desk {
    std::vector<std::string> texts;
    std::string edited;
    std::int32_t Message(const Box& box) override {
        texts.push_back(box.text);
        return 0;
    }
    void Form(FormDriver&) override {}
    void Wizard(WizardDriver&) override {}
    void Page(PageDriver&) override {}
    bool Dialog(const std::string& name, Values& values) override {
        edited = name + ' ' + values["list"];
        return true;
    }
};
} // namespace

TEST_F(Lists, MergingMovesReferencesAndDeletes) {
    Thing child(Thing::newRecord);
    // Saving the child creates its parent first, so old is number 1 and the child number 2.
    ASSERT_TRUE(child.SaveQualifiedName("old:child", 0));
    const Thing old(1), kept(Make("kept"));
    EXPECT_LT(EdListDoMerge(old, kept), 0); // the list is not locked
    EXPECT_TRUE(old.IsValid());
    const ListLockHolder list(EdListLockList(EdListTypeToList(thingList)));
    EXPECT_LT(EdListDoMerge(old, old), 0);
    EXPECT_LT(EdListDoMerge(old, Thing(99)), 0);
    // The child has been moved by the time the deletion fails, so the merge must undo that move.
    // The refusal is then used up, and the same call succeeds.
    Refuse(StoreOperation::Write, {.table = "thing"}); // the deletion
    EXPECT_LT(EdListDoMerge(old, kept), 0);
    EXPECT_EQ(Thing(child.GetRecNum()).GetQualifiedName(), "old:child");
    EXPECT_EQ(EdListDoMerge(old, kept), 0);
    EXPECT_EQ(Thing(child.GetRecNum()).GetQualifiedName(), "kept:child");
    EXPECT_FALSE(Thing(1).IsValid());
}

TEST_F(Lists, ListLockMessagesAreQueued) {
    BoxDesk desk;
    const DeskInUse use(desk);
    // The name contains %2 to show that text filled into a message is not itself searched for
    // placeholders.
    DelayedEdListInUseMsg("Ada %2", EdListTypeToList(thingList));
    DelayedEdListErrorMsg(EdListTypeToList(thingList));
    EXPECT_TRUE(desk.texts.empty());
    // Nothing is shown until the queue runs; this runs it until it is empty.
    while (RunNextSequenced()) {
    }
    ASSERT_EQ(desk.texts.size(), 2u);
    EXPECT_NE(desk.texts[0].find("Ada %2"), std::string::npos);
    EXPECT_NE(desk.texts[0].find("thing list"), std::string::npos);
    EdListDoEdit(EdListTypeToList(thingList), 3);
    EXPECT_EQ(desk.edited, "list editor 900");
}
