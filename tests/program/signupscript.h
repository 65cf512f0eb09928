#pragma once
// The piped answers that take the cafe through the sign-up wizard.
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <sstream>
#include <string>

struct SignUpScript {
    static std::string Next(std::initializer_list<std::int32_t> panes) {
        std::string lines;
        for (const std::int32_t pane : panes) lines += On(pane, "");
        return lines;
    }
    static std::string On(std::int32_t pane, const std::string& lines) {
        return "pane " + std::to_string(pane) + "\n" + lines + "next\n";
    }

    static std::string Enrolment() {
        return On(19906, "") + "box 10175/136\nno\n" + Next({19905, 19962, 19908, 20016, 19913}) +
               On(19974, "tick 18355\n") + On(19910, "choose 18309\n") + On(19911, "choose 18220\n") + Next({19988}) +
               "box 10175/333\nno\n" + Next({19915}) + "pane 19916\npress 18302\nbox 0\n";
    }

    static std::string Application() {
        return Enrolment() + Next({19917, 19905, 19934}) + On(20014, "press 18422\nbox 10175/372\npane 20014\n") +
               "box 10175/356\nyes\n" + Next({19937, 19939, 19940, 19905, 19945});
    }

    static std::string Employees() {
        return Next({19978, 19948, 19950, 19977, 19932, 19949}) + On(20012, "choose 18417\n") +
               Next({19971, 20007, 19928, 19912, 19923, 19953, 19954, 19953}) + "box 10175/140\nyes\n" +
               Next({19954, 19953, 19954, 19953, 19954, 19953, 19954, 19955}) + "box 10175/110\nyes\n";
    }

    // Types the amount that `field` asks for. `totals` is what that step prints for the quarter; a row that it lacks
    // stands for 0.
    static std::string Type(std::int32_t field, std::string totals, const std::string& row) {
        totals.resize(std::min(totals.find("\nTax payments for this period"), totals.size())); // has rows of that name
        std::string wages = "0";
        std::string tax = "0";
        if (const std::size_t found = totals.find(row); found != totals.npos)
            std::istringstream(totals.substr(found + row.size())) >> wages >> tax;
        const bool asksForWages = field == 18244 || field == 18245 || field == 18373;
        return "type " + std::to_string(field) + " " + (asksForWages ? wages : tax) + "\n";
    }

    static std::string FederalAmounts(const std::string& totals) {
        return On(19927, Type(18253, totals, "Federal income tax") + Type(18244, totals, "Social Security, withheld") +
                             Type(18245, totals, "Medicare, withheld"));
    }

    static std::string QuarterFrom(const std::string& totals) {
        return FederalAmounts(totals) + On(19985, Type(18390, totals, "NY - Withholding")) +
               On(19985, Type(18373, totals, "NY - Disability")) +
               On(19985, Type(18373, totals, "NY - Unemployment Company")) +
               On(19985, Type(18390, totals, "NY - City Resident")) +
               On(19985, Type(18391, totals, "NY - Commuter District"));
    }

    static std::string TaxesDue(std::int32_t stateTaxes) {
        std::string lines = Next({19967});
        for (std::int32_t i = 0; i < stateTaxes; ++i) lines += Next({19987});
        return lines + On(20000, "choose 18414\n");
    }

    static std::string Upload() {
        return Next({19905, 19956}) + On(19991, "choose 182\n") + Next({19984}) +
               "pane 19957\npress 18303\nbox 0\nbox 10175/0\npane 19960\nfinish\nbox 10175/236\nyes\n";
    }

    // `listAnswer` follows the pane of the employees.
    static std::string Whole(const std::string& entries, const std::string& results,
                             const std::string& listAnswer = "") {
        return Application() + Next({19921, 19926, 19946}) + listAnswer + Employees() +
               Next({19963, 19990, 19922, 19905, 19941, 19970, 20027}) + entries + Next({19944}) + results +
               Next({19929}) + Upload();
    }
};
