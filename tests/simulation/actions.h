#pragma once
// The actions of a simulated user. A command is a verb and a random seed, which selects the records and values.
// Windows may stay open between commands, with their unsaved changes and their locks.
#include "app/host/edits.h"
#include "app/host/efiling.h"
#include "tests/fixture/scripteddesk.h"

#include <cstdint>
#include <functional>
#include <istream>
#include <random>
#include <string>
#include <vector>

inline constexpr char vendorPath[] = "/vxdtws/services/BillPaymentWebServices";
inline constexpr char vendorsConfirmed[] = " [vendor payments confirmed]"; // all of them, in the outcome of a send

class Actions {
public:
    Actions();
    // Runs "VERB SEED", which any number of failures may precede: "fail write 12 void 4711". Returns the outcome.
    std::string Do(std::istream& command);

private:
    struct Window {
        bool locked;
        std::function<std::string()> close; // performs the window's pending action
    };
    std::int64_t Pick(std::int64_t count) {
        return static_cast<std::int64_t>(m_random() % static_cast<std::uint64_t>(count));
    }
    std::uint32_t PickRecord(const std::string& sql); // returns 0 if the query has no rows

    std::string Pay();
    std::string PayAgency();
    std::string ChangePayment();
    std::string Change();
    std::string ChangeAllButPay();
    std::string ChangeAllButPay(CPaycheck& paycheck);
    std::string Void();
    std::string Delete();
    std::string DeleteOrVoidPending();
    std::string VoidOne(std::uint32_t record);
    std::string DeleteOne(std::uint32_t record);
    std::string Postpone();
    std::string Hire();
    std::string EditPerson();
    std::string EditDeduction();
    std::string Dismiss();
    std::string EditItem();
    std::string MakeItem();
    std::string DropItem();
    std::string Open();
    std::string Close();
    std::string Send();
    std::string Update();
    std::string Verify();
    std::string CheckIdle();

    // These are defined in paymentactions.cpp.
    void AnswerPaymentForms();
    void WatchRequests();
    std::string PayVendor();
    std::string VoidVendorPayment();
    std::string VoidWaitingPayment();
    std::string VoidTooOld();
    std::string Hold();
    std::string WithEFiling(const std::function<host::EFileResult(host::EFiling&)>& work);
    std::string PayTax();
    std::string FileForm();
    std::string Synchronise();
    std::string SetTokenBack();

    ScriptedDesk m_desk;
    std::mt19937_64 m_random;
    std::vector<Window> m_windows;
    std::size_t m_requestsSeen = 0; // of the present command
};
