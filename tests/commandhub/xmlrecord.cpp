#include "host/commandhub/xmlrecord.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <filesystem>
#include <fstream>

namespace {

struct Channel : AnXMLRecord {
    explicit Channel(std::string& log) : AnXMLRecord("Channel"), log(log) {
        Add(&name);
        Add(&value);
    }
    AnXMLHelpError Begin() override {
        log += "(";
        return 0;
    }
    AnXMLHelpError End() override {
        log += name.Value(0).str() + "=" + value.Value(0).str() + ")";
        return name.Value() == "stop" ? 16 : 0;
    }
    AnXMLField name{"Name", true, true, 1};
    AnXMLField value{"Value", true, false, 1};
    std::string& log;
};

struct Disk : AnXMLRecord {
    explicit Disk(const std::string& file) : AnXMLRecord("Disk") {
        m_path = file;
        Add(&channel);
    }
    std::string log;
    Channel channel{log};
};

TEST(XmlRecord, EveryOccurrenceHasItsOwnValues) {
    const std::filesystem::path file = std::filesystem::temp_directory_path() / ("xml" + std::to_string(getpid()));
    const struct {
        const char* text;
        AnXMLHelpError result;
        const char* log;
    } cases[] = {
        {"<Disk><Channel><Name> a </Name><Value>1</Value></Channel><Other/><Channel><Name>b</Name></Channel></Disk>", 0,
         "(a=1)(b=)"},
        {"<Disk><Channel><Name>stop</Name></Channel><Channel><Name>b</Name></Channel></Disk>", 16, "(stop=)"},
        {"<Disk><Channel><Value>1</Value></Channel></Disk>", XmlRecordError::FieldMissing, "("},
        {"<Disk><Channel>", XmlRecordError::Malformed, ""},
        {"<Other/>", XmlRecordError::FieldMissing, ""},
    };
    for (const auto& one : cases) {
        std::ofstream(file) << one.text;
        Disk disk(file.string());
        EXPECT_EQ(disk.ReadXMLFile(), one.result) << one.text;
        EXPECT_EQ(disk.log, one.log) << one.text;
        EXPECT_EQ(disk.LastError(), one.result);
    }
    std::filesystem::remove(file);
    EXPECT_EQ(Disk(file.string()).ReadXMLFile(), XmlRecordError::Unreadable);
}

} // namespace
