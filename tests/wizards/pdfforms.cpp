/*
 * Checks how the PDF forms and guides are opened, without starting a reader or a browser. The
 * fixture supplies a printer, a registered reader and a browser command that records the pages it
 * is asked for, while the started programs are read from StartedCommands. Each test makes its
 * calls in a row and compares both lists at the end, so their order matters.
 */
#include "wizards/pdfforms.h"

#include "host/commandhub/runner.h"
#include "host/windows/machine.h"
#include "resources/texts/service.h"
#include "service/payrollstatus.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class PdfForms : public PayrollTest {
public:
    PdfForms() {
        SetPrinters("PrinterPorts", {"Office"});
        SetWinExecResult(ExecStarted);
        WriteFile("reader.exe", "");
        SetRegistryValue("HKEY_CLASSES_ROOT\\AcroExch.Document\\shell\\open\\command", '"' + reader + "\" \"%1\"");
        // SetHostCommand hands back the former handler, which the destructor must restore because
        // this one refers to the fixture.
        m_browser = SetHostCommand("vxw:vxbrowser", [this](const CArguments& arguments, const VXCommandMap*) {
            pages.push_back(arguments.GetString("URL").str());
            return browserResult;
        });
    }
    ~PdfForms() override { SetHostCommand("vxw:vxbrowser", m_browser); }

    static std::string Command(const std::string& program, const char* document) {
        // Nothing is put between path and document, so the path has to end with a separator.
        return '"' + program + "\" \"" + GetPayrollChannelPath().str() + document + '"';
    }

    const std::string reader = Folder() / "reader.exe", landing = "components/PdfDownload/pdf_landpg.html";
    std::vector<std::string> pages;
    std::int32_t browserResult = 1;

private:
    CommandHandler m_browser;
};

TEST_F(PdfForms, AWelcomePacketNeedsAPrinterAndAReaderThatIsNotKnownToBeOld) {
    // The reader has no version yet, which is accepted here. Version 4 is refused and leads to the
    // landing page; the missing printer later leads to a message instead.
    EXPECT_TRUE(StartWelcomePacketDDForms());
    SetProductMajorVersion(reader, 4);
    EXPECT_FALSE(StartWelcomePacketForms());
    SetProductMajorVersion(reader, 5);
    SetPrinters("PrinterPorts", {});
    desk.Answer(text::NoPrinter);
    EXPECT_FALSE(StartWelcomePacketForms());
    EXPECT_THAT(StartedCommands(), ElementsAre(Command(reader, "WelcomePacketDirectDeposit.pdf")));
    EXPECT_THAT(pages, ElementsAre(landing));
}

TEST_F(PdfForms, TheSignUpTakesTheFirstSuitableVersion) {
    const auto install = [](const std::string& version, const char* folder) {
        SetRegistryValue("HKEY_CURRENT_USER\\Software\\Adobe\\Acrobat Reader\\" + version + "\\InstallPath", folder);
    };
    install("4.0", "C:\\Old");
    install("9.0", " ");
    install("10.0", "");
    // None of the three will do: 4.0 is too old, and the other two have a blank or empty folder.
    EXPECT_FALSE(StartSignUpPDF(false));
    install("11.0", "C:\\New");
    EXPECT_TRUE(StartSignUpPDF(false));
    EXPECT_THAT(StartedCommands(), ElementsAre(Command("C:\\New\\acroRd32.exe", "WelcomePacket.pdf")));
    EXPECT_THAT(pages, ElementsAre(landing));
}

TEST_F(PdfForms, APageGetsItsArgumentsWithoutTheirSeparators) {
    CArguments arguments;
    EXPECT_TRUE(StartEmploymentGuidePDF(arguments)); // the reader's version is unknown
    SetProductMajorVersion(reader, 11);
    // Fails without a page because FrameSrc is missing.
    EXPECT_FALSE(StartEmploymentGuidePDF(arguments));
    arguments.PutString("FrameSrc", "a/b.pdf");
    EXPECT_TRUE(StartEmploymentGuidePDF(arguments));
    // The characters &, # and % would break up the address, so they arrive as %26, %23 and %25,
    // while blanks and the comma stay.
    arguments.PutString("ScreenTitle", "Q&A #1, 5%");
    // Negative as a 32-bit number, which counts as a failure. The page is still in the list, since
    // the handler records it before it returns.
    browserResult = static_cast<std::int32_t>(0x80004005);
    EXPECT_FALSE(StartHrOrganizerPDF(arguments));
    EXPECT_THAT(
        pages,
        ElementsAre(
            landing, "components/HrForms/EmploymentGuide/showPdf.html?&FrameSrc=a/b.pdf&ScreenTitle=Employment Guide",
            "components/HrForms/showPdf.html?&FrameSrc=a/b.pdf&ScreenTitle=Q%26A %231, 5%25"));
    EXPECT_THAT(StartedCommands(), IsEmpty());
}

} // namespace
