#pragma once
// Applies one response of the e-file engine to the company file. The engine repeats every response above the stored
// token, so the token passes a response only once it has been applied or has no record to apply to.
#include "api.h"
#include "host/filingbridge/eferecords.h"

#include <cstdint>
#include <initializer_list>
#include <memory>

namespace EFP {

class EFPTransaction;

class PAYROLL_API EFPTransactionResponse {
public:
    explicit EFPTransactionResponse(EFPTransaction* transaction) : m_transaction(transaction) {}
    virtual ~EFPTransactionResponse() = default;

    // Returns Unresolved if the company file has no record with the response's filing ID.
    virtual HRESULT UpdateTransaction(const IEFPTransactionResponseAdapter& response);

    Util::TString GetAgencyAckNumber() const; // the first one, or ""
    EFPTransaction* GetEFPTransaction() const { return m_transaction; }
    std::uint32_t GetTransactionId() const { return m_transactionId; }

protected:
    virtual void UpdateToken();
    void SetTransactionId(std::uint32_t id) { m_transactionId = id; }

    const IEFPTransactionResponseAdapter& Response() const { return m_response; }
    void BeginResponse(const IEFPTransactionResponseAdapter& response); // stores it and its filing ID
    // Takes the result of each record that the response concerns. Raises the token or holds it back, and returns the
    // first failure.
    HRESULT FinishResponse(std::initializer_list<HRESULT> results);
    HRESULT WriteHistory(LiabilityPayment::EFPHistoryType type, std::uint32_t record, const Util::TString& submitMethod,
                         const Util::TString& rulesIdentifier) const;
    Util::TString TrackingNumber() const;
    // Gives the tracking number to the transaction if this is its own response, not one to an earlier submission.
    void SetConfirmationCode() const;

private:
    void HoldToken();

    IEFPTransactionResponseAdapter m_response;
    std::uint32_t m_transactionId = 0;
    EFPTransaction* m_transaction;
};

// Only raises the token: W-2 forms have no record in the company file.
class PAYROLL_API W2WarehousingResponse : public EFPTransactionResponse {
public:
    using EFPTransactionResponse::EFPTransactionResponse;

    HRESULT UpdateTransaction(const IEFPTransactionResponseAdapter& response) override;
};

class PAYROLL_API EFPTransactionResponseFactory {
public:
    static EFPTransactionResponseFactory* GetEFPTransactionResponseFactory();
    virtual ~EFPTransactionResponseFactory() = default;

    // Returns null for a type of response that is not supported.
    std::unique_ptr<EFPTransactionResponse> GetTransactionResponse(
        EFPTransaction* transaction, const IEFPTransactionResponseAdapter& response) const;
};

} // namespace EFP
