#pragma once
// The bakery with its services and the shipped tax table, on a fixed day.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/wagecalc/taxtablefile.h"
#include "tests/fixture/fixture.h"

#include <string>

class UpdateTest : public PayrollTest {
public:
    static constexpr std::uint32_t shipped = 22450;
    static constexpr std::uint32_t newer = 22451;

    UpdateTest() {
        StopClockAt({3, 4, 2025});
        EXPECT_TRUE(LoadTaxTable());
        example::MakeBakery(":memory:");
        example::GiveServices();
        host::CompanyIsOpen();
        host::RunMessages();
    }

    static std::uint32_t TableVersion() {
        return CTaxTable::GetTaxTable() ? CTaxTable::GetTaxTable()->GetVersion() : 0;
    }

    static void SetSetting(const std::string& file, const char* section, const char* key, const char* value) {
        ASSERT_TRUE(_UtilWritePrivateProfileString(section, key, value, file.c_str(), __FILE__, __LINE__));
    }
    static void SetDataSetting(const char* section, const char* key, const char* value) {
        SetSetting(GetVXDataIniFileName(), section, key, value);
    }
    void SetStatusFile(const char* section, const char* key, const char* value) const {
        SetSetting(Folder() / "Components/Payroll/PAYSTAT.DAT", section, key, value);
    }
};
