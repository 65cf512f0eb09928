// Message queue, run-time libraries, identifiers, sealed texts, wide text, XML.
#include "host/windows/alertstore.h"
#include "host/windows/crypto.h"
#include "host/windows/html.h"
#include "host/windows/identifiers.h"
#include "host/windows/libraries.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"
#include "host/windows/results.h"
#include "host/windows/xml.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <openssl/evp.h>
#include <set>

namespace fs = std::filesystem;

namespace {

TEST(MessageQueueTest, RunsInOrderAndInsideInnerLoops) {
    std::string order;
    std::int32_t polls = 0;
    MessageQueue::BeforeEach([&] { ++polls; });
    EXPECT_EQ(MessageQueue::GetMessageA(), -1);
    MessageQueue::Post([&] {
        order += 'a';
        MessageQueue::Post([&] { order += 'd'; });
        MessageQueue::RunWaiting();
        order += 'b';
    });
    MessageQueue::Post([&] { order += 'c'; });
    EXPECT_TRUE(MessageQueue::RunWaiting());
    EXPECT_EQ(order, "acdb");
    EXPECT_EQ(polls, 3);
    // The quit request takes effect after the pending messages, and stays in effect.
    MessageQueue::PostQuit();
    MessageQueue::Post([&] { order += 'e'; });
    EXPECT_FALSE(MessageQueue::RunWaiting());
    EXPECT_EQ(order, "acdbe");
    EXPECT_EQ(MessageQueue::GetMessageA(), 0);
    MessageQueue::BeforeEach({});
    MessageQueue::Reset();
    EXPECT_FALSE(MessageQueue::PeekMessageA());
}

TEST(Libraries, ComeFromTheTableByNameAndSignature) {
    LibraryTable::Set<std::int32_t(const char*)>(
        "CloudGate.dll", "Count", [](const char* text) { return static_cast<std::int32_t>(std::strlen(text)); });
    EXPECT_EQ(LoadLibraryA("tenancy.DLL"), nullptr);
    {
        const LoadedLibrary library("cloudgate.DLL");
        ASSERT_TRUE(library);
        EXPECT_EQ(library.Entry<std::int32_t(const char*)>("Count")("four"), 4);
        EXPECT_FALSE(library.Entry<std::int32_t(const char*)>("count"));
        EXPECT_FALSE(library.Entry<bool(const char*)>("Count"));
        EXPECT_FALSE(GetProcAddress<bool()>(nullptr, "Count"));
        EXPECT_EQ(LibraryTable::Loads() - LibraryTable::Releases(), 1);
    }
    EXPECT_EQ(LibraryTable::Loads("cloudgate.dll"), 1);
    EXPECT_EQ(LibraryTable::Releases("cloudgate.dll"), 1);
    LibraryTable::Remove("cloudgate.dll");
    EXPECT_EQ(LoadLibraryA("cloudgate.dll"), nullptr);
    LibraryTable::Reset();
}

// The host layer's own shared object serves as a library under another name.
TEST(Libraries, ComeFromTheApplicationsFolderOnly) {
    Dl_info hostLayer{};
    ASSERT_TRUE(dladdr(reinterpret_cast<void*>(&GetLastError), &hostLayer));
    std::string name = (fs::temp_directory_path() / "libraries-XXXXXX").string();
    const fs::path folder = mkdtemp(name.data());
    fs::create_directories(folder / "app/Components");
    const fs::path own = fs::absolute(hostLayer.dli_fname);
    fs::create_symlink(own, folder / "app/Components/Extra.so");
    fs::create_symlink(own, folder / "outside.so");
    SetAppFolder((folder / "app").string());
    {
        const LoadedLibrary library("components\\extra.dll");
        ASSERT_TRUE(library);
        EXPECT_EQ(library.Entry<std::uint32_t()>(hostLayer.dli_sname)(), GetLastError());
        EXPECT_FALSE(library.Entry<std::uint32_t()>("NoSuchEntry"));
    }
    for (const std::string& outside :
         {std::string("..\\outside.dll"), std::string("Components\\..\\..\\outside.dll"),
          (folder / "outside.so").string(), std::string("C:\\Components\\Extra.dll"), std::string()})
        EXPECT_EQ(LoadLibraryA(outside.c_str()), nullptr) << outside;
    ResetPaths();
    LibraryTable::Reset();
    fs::remove_all(folder);
}

// Replaces every digit with '0', so that only the pattern is left.
std::string Form(std::string text, const char* digits) {
    for (char& character : text)
        if (character != '-' && std::strchr(digits, character)) character = '0';
    return text;
}

TEST(Identifiers, AreRandomAndWellFormed) {
    std::set<std::string> all;
    for (int count = 0; count < 100; ++count) all.insert(NewUuidText());
    EXPECT_EQ(all.size(), 100u);
    const std::string form = "00000000-0000-0000-0000-000000000000";
    EXPECT_EQ(Form(*all.begin(), "0123456789abcdef"), form);
    Guid guid;
    EXPECT_EQ(CoCreateGuid(guid), S_OK);
    EXPECT_EQ(Form(StringFromGUID2(guid), "0123456789ABCDEF"), '{' + form + '}');
    RefuseGuids(true);
    EXPECT_TRUE(FAILED(CoCreateGuid(guid)));
    RefuseGuids(false);
}

TEST(SealedTexts, OpenOnlyWithTheirKeyAndUnchanged) {
    for (const std::string& plain : {std::string(), std::string("1234"), std::string(70000, '\0')}) {
        const std::string sealed = Seal("key", plain);
        EXPECT_EQ(Unseal("key", sealed), plain);
        EXPECT_NE(Seal("key", plain), sealed);
        EXPECT_FALSE(Unseal("other", sealed));
        for (const std::size_t at : {std::size_t(0), sealed.size() / 2, sealed.size() - 1}) {
            std::string changed = sealed;
            changed[at] ^= 1;
            EXPECT_FALSE(Unseal("key", changed));
        }
        EXPECT_FALSE(Unseal("key", sealed.substr(0, 20)));
    }
}

TEST(Signatures, AreValidOnlyForTheirKeyAndContent) {
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"), EVP_PKEY_free);
    std::string open(32, '\0'), signature(64, '\0');
    std::size_t size = open.size();
    EVP_PKEY_get_raw_public_key(key.get(), reinterpret_cast<unsigned char*>(open.data()), &size);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    ASSERT_EQ(EVP_DigestSignInit(digest.get(), nullptr, nullptr, nullptr, key.get()), 1);
    size = signature.size();
    const std::string content = "channel=Payroll\n";
    ASSERT_EQ(EVP_DigestSign(digest.get(), reinterpret_cast<unsigned char*>(signature.data()), &size,
                             reinterpret_cast<const unsigned char*>(content.data()), content.size()),
              1);
    EXPECT_TRUE(SignatureGood(open, content, signature));
    EXPECT_FALSE(SignatureGood(open, content + "x", signature));
    EXPECT_FALSE(SignatureGood(open, content, signature.substr(1)));
    EXPECT_FALSE(SignatureGood(open, content, ""));
    EXPECT_FALSE(SignatureGood(std::string(32, 'k'), content, signature));
    EXPECT_FALSE(SignatureGood("", content, signature));
}

TEST(WideText, KeepsEveryCharacterAndMarksBrokenOnes) {
    const std::string text = "a\u00e9\u20ac\U0001F600z";
    EXPECT_EQ(WideText(text), u"a\u00e9\u20ac\U0001F600z");
    EXPECT_EQ(NarrowText(WideText(text)), text);
    for (const char* broken : {"\xff", "\xc0\x80", "\xed\xa0\x80", "\xe2\x82", "\xf5\x80\x80\x80", "\x80"})
        EXPECT_EQ(WideText(broken).substr(0, 1), u"\ufffd") << broken;
    EXPECT_EQ(WideText("\xe2\x82z"), u"\ufffd\ufffdz");
    const char16_t alone[] = {0xD800, u'a', 0};
    EXPECT_EQ(NarrowText(alone), "\ufffda");
    const std::int64_t before = OpenStrings();
    const BSTR copy = _bstr_t("\u20ac").copy();
    EXPECT_EQ(OpenStrings(), before + 1);
    EXPECT_EQ(std::u16string(copy), u"\u20ac");
    SysFreeString(copy);
    SysFreeString(nullptr);
    EXPECT_EQ(OpenStrings(), before);
}

TEST(Xml, FindsTheFirstNodeOfAPath) {
    XmlDocument document;
    ASSERT_EQ(document.loadXML("<?xml version='1.0' encoding='UTF-16'?><S:E b='2' ns:a='1'><S:B><x/><r>no</r></S:B>"
                               "<S:B><r><v>o</v>&amp;<v><![CDATA[k]]></v></r></S:B></S:E>"),
              S_OK);
    EXPECT_EQ(document.selectSingleNode("//S:B/r/v").text(), "o");
    EXPECT_EQ(document.selectSingleNode("//S:B/r").text(), "no");
    EXPECT_EQ(document.selectSingleNode("S:E/S:B/r/v").text(), "o");
    EXPECT_FALSE(document.selectSingleNode("//B/r"));
    EXPECT_FALSE(document.selectSingleNode("//r/x"));
    EXPECT_FALSE(document.selectSingleNode(""));
    const XmlNode root = document.documentElement();
    EXPECT_EQ(root.baseName(), "E");
    ASSERT_EQ(root.attributes().size(), 2u);
    EXPECT_EQ(root.attributes()[0].name, "b");
    EXPECT_EQ(root.children()[1].text(), "o&k");
}

TEST(Xml, RefusesMalformedDocuments) {
    std::string deep;
    for (int level = 0; level < 100000; ++level) deep += "<a>";
    for (int level = 0; level < 100000; ++level) deep += "</a>";
    for (const std::string& text : {std::string(), std::string("text"), std::string("<a>"), std::string("<a/><b/>"),
                                    std::string("<a/>text"), std::string("<a></b>"), deep}) {
        XmlDocument document;
        EXPECT_EQ(document.loadXML(text.c_str()), S_FALSE) << text.substr(0, 20);
        EXPECT_FALSE(document.documentElement());
    }
    XmlDocument document; // external entities are not expanded
    EXPECT_EQ(document.loadXML("<!DOCTYPE a [<!ENTITY x SYSTEM 'file:///etc/passwd'>]><a>&x;</a>"), S_OK);
    EXPECT_EQ(document.documentElement().text(), "&x;");
}

TEST(Html, ReadsElementsAsABrowserWould) {
    HtmlDocument document;
    ASSERT_EQ(
        document.write("<!DOCTYPE html><!-- <b id=no> --><HTML><body class=main><script>if (a<b) '</b>'</script>"
                       "<p>one<br/>two <b EFTPSack='1 &lt; 2'>27&#48;&euro;</b><img src=\"a>b\" hidden><p>three</p>"),
        S_OK);
    ASSERT_EQ(document.write(" a < b</body>"), S_OK);
    const auto elements = document.Elements();
    std::string names;
    for (const HtmlElement& element : elements) names += element.Name() + ' ';
    EXPECT_EQ(names, "html body script p br b img p ");
    EXPECT_EQ(elements[1].InnerText(), "onetwo 270&euro;three a < b");
    EXPECT_EQ(elements[1].Attribute("CLASS"), "main");
    EXPECT_EQ(elements[5].Attribute("EFTPSACK"), "1 < 2");
    EXPECT_EQ(elements[5].InnerText(), "270&euro;");
    EXPECT_EQ(elements[6].Attribute("src"), "a>b");
    EXPECT_EQ(elements[6].Attribute("hidden"), "");
    EXPECT_FALSE(elements[6].Attribute("class"));
    for (const char* broken :
         {"<", "<a", "<a b", "<a b=", "<a b='", "</", "</a", "<!--", "<script>", "&", "&;", "&#;"}) {
        HtmlDocument page;
        page.write(broken);
        EXPECT_LE(page.Elements().size(), 1u) << broken;
    }
}

// Copying the text of each element, or looking through all open ones at each end tag, would take gigabytes or minutes.
TEST(Html, ReadsLargePagesWhoseElementsAreNotClosed) {
    for (const std::string part : {"<p>text", "<a href=x>text", "<b></i>"}) {
        std::string html;
        for (std::int32_t i = 0; i < 100'000; ++i) html += part;
        HtmlDocument page;
        page.write(html.c_str());
        std::size_t linkTexts = 0;
        for (const HtmlElement& element : page.Elements()) {
            if (element.Name() == "a") linkTexts += element.InnerText().size();
        }
        EXPECT_LE(linkTexts, html.size()) << part;
    }
}

TEST(Html, DecodesEntitiesBesideStrayAmpersands) {
    EXPECT_EQ(HtmlToPlainText("R&D &amp; Co&nbsp;&#233;&#x1F600;&#0;"), "R&D & Co \xC3\xA9\xF0\x9F\x98\x80&#0;");
}

TEST(Alerts, AreFoundInTheirProfile) {
    AlertStore::AddAlert("", "late", {{"origin", "payroll"}});
    EXPECT_TRUE(AlertStore::AlertExists(payrollAlertProfile, "late"));
    EXPECT_FALSE(AlertStore::AlertExists("{other}", "late"));
    AlertStore::Fail(E_FAIL);
    EXPECT_THROW(AlertStore::AlertExists(payrollAlertProfile, "late"), _com_error);
    AlertStore::Reset();
    EXPECT_FALSE(AlertStore::AlertExists(payrollAlertProfile, "late"));
}

} // namespace
