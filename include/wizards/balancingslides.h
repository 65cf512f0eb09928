#pragma once
// The panes of the sign-up wizard that show the result of the balancing: the differences in wages and withholding,
// those in the payments, and the taxes that are still due. Only panes that have something to show are visited. A
// difference in wages or withholding ends the walk at the pane "Differences Found", any other walk at "Your Quarters
// Match".
#include "host/dialogkit/form.h"

#include <cstdint>

class BalancingData;

class BalancingSlides {
public:
    explicit BalancingSlides(const BalancingData& data) : m_data(data) {} // the data must outlive this object

    // The walk starts with the pane that follows "Compare". An unknown pane is reported and returned unchanged.
    std::int16_t GetNextBalancingResultSlide(std::int16_t pane);
    std::int16_t GetPrevBalancingResultSlide(std::int16_t pane);
    bool ShouldBeDisplayed(std::int16_t pane) const;

    // Fills the pane that one of the two walks has just returned. Does nothing for other panes of the wizard.
    void SetUpSlide(FormMgrTag* form, std::int16_t pane) const;

    std::int32_t CurrentTax() const { return m_tax; } // of a pane that shows one tax; an index in the tax list

private:
    std::int16_t Walk(std::int16_t pane, std::int16_t (BalancingSlides::*step)(std::int16_t));
    // These return the neighbour, whether it has something to show or not; 0 for an unknown pane.
    std::int16_t After(std::int16_t pane);
    std::int16_t Before(std::int16_t pane);
    // Returns `ofTax` and makes that tax the current one if it exists, else `otherwise`.
    std::int16_t GoToTax(std::int32_t tax, std::int16_t ofTax, std::int16_t otherwise);

    const BalancingData& m_data;
    std::int32_t m_tax = 0;
    bool m_showSlides = true; // no difference in wages or withholding has been shown
};
