#pragma once
// The base of everything that is sent to the e-file engine. A host constructs a transaction, calls Submit, and then
// reads the result and the response list. The engine also responds to earlier transactions; all responses above the
// company's stored token are applied to the company file.
//
// A host deletes the check or form of a submission only if WasNotTaken says so; after any other result the tax may be
// paid. It may call Submit of the same payment or filing again, which the engine takes once. Before another object
// submits the same check, or a new check is written for the same tax, the host synchronises: it submits an
// EFPSynchRequest and calls HandleLimboTransactions, which deletes what the engine never got. While that fails, it
// submits nothing. An earlier process may have sent the check, and a failed Submit would not show it.
//
// The host holds a VXPLock all the while, or another user's exchange deletes a check that is still on its way.
#include "api.h"
#include "host/filingbridge/efeengine.h"

#include <cstdint>
#include <optional>
#include <utility>

namespace EFP {

class EFPCommunicationManager;

// Results of Submit, besides 0, EfeOutcomeUnknown and the general failures.
inline constexpr HRESULT NotTaken = static_cast<HRESULT>(0x8004100Cu); // the engine does not have the transaction
// A response was not matched or not applied. After restoring a backup, the engine has a payment that the company file
// lacks: the host enters it, or the tax would be paid again. HttpsEfeEngine::onReceipts has its amounts.
inline constexpr HRESULT Unresolved = static_cast<HRESULT>(0x80043330u);

// Whether the result of a Submit says that the engine does not have the transaction, not even from an earlier Submit of
// this process.
inline bool WasNotTaken(HRESULT result) { return result == NotTaken || result == E_POINTER || result == E_FAIL; }

// Returns an ID under which a new payment or filing can be submitted: the system time, counted up past the last ID
// of this process and the IDs of all liability checks and tax forms. Returns nullopt if they cannot be read.
PAYROLL_API std::optional<std::uint32_t> NewFilingId();

class PAYROLL_API IEFPSubmitTransaction {
public:
    virtual HRESULT Submit() = 0;
    virtual HRESULT Initialize() = 0;
    virtual HRESULT Preprocess() = 0;
    virtual HRESULT SubmitRequest() = 0;
    virtual HRESULT ProcessResults() = 0;

protected:
    ~IEFPSubmitTransaction() = default;
};

class PAYROLL_API EFPTransaction : public IEFPSubmitTransaction {
public:
    using ConfirmationCode = char[17];

    EFPTransaction() = default;
    EFPTransaction(const EFPTransaction&) = default;
    EFPTransaction& operator=(const EFPTransaction&) = default;
    virtual ~EFPTransaction() = default;

    // Runs the four steps until one fails. A rejection is an ordinary response, so the result is then 0.
    HRESULT Submit() override;

    const ConfirmationCode* GetConfirmationCode() const { return &m_confirmationCode; }
    void SetConfirmationCode(const char* code);
    std::int32_t GetEFPToken() const { return m_token; }
    void SetEFPToken(std::int32_t token) { m_token = token; }
    std::uint32_t GetTransactionID() const { return m_transactionId; }
    std::uint32_t GetTransactionId() const { return m_transactionId; }
    bool IsSubmittedTransactionHandled() const { return m_handled; }      // its own response was applied
    bool IsUnresolvedTransactionResponse() const { return m_unresolved; } // some response was not

    IEFPServiceCredentialsAdapter GetServiceCredentials() const { return m_serviceCredentials; }
    IEFPTransactionProcessorAdapter* GetTransactionProcessor() const { return m_processor; }
    IEFPTransactionProcessor3Adapter* GetTransactionProcessor3() const { return m_processor3; }
    EFPCommunicationManager* GetCommunicationManager() const { return m_manager; }
    IEFPTransactionResponseListAdapter& GetTransactionResponseList() { return m_responses; }
    void SetTransactionResponseList(IEFPTransactionResponseListAdapter list) { m_responses = std::move(list); }

protected:
    HRESULT Initialize() override;
    HRESULT Preprocess() override;
    HRESULT SubmitRequest() override { return S_OK; }
    HRESULT ProcessResults() override;

    void SetLocalTransactionId(std::uint32_t id) { m_transactionId = id; }
    void ResetTokenIfRequested(); // by the debug setting ResetEFEToken

    struct Applied {
        bool allFetched = true;
        bool ownResponseCame = false;
        bool anyUnmatched = false; // a response has no record in the company file
        HRESULT firstFailure = S_OK;
    };
    Applied ApplyResponses();
    virtual void LogFailedResponse(HRESULT result) const;
    // Prepares the window of the transactions that are still unanswered. Call it only after a complete response list.
    void NotifyOfUnanswered(HRESULT result);

private:
    friend class EFPTransactionResponse;

    HRESULT Prepare();
    HRESULT Send();

    bool m_handled = false;
    bool m_unresolved = false;
    bool m_tokenHeld = false; // a response must come again, so the stored token may not rise
    EFPCommunicationManager* m_manager = nullptr;
    IEFPTransactionProcessorAdapter* m_processor = nullptr;
    IEFPTransactionProcessor3Adapter* m_processor3 = nullptr;
    std::int32_t m_token = 0;
    std::uint32_t m_transactionId = 0;
    ConfirmationCode m_confirmationCode = {};
    IEFPServiceCredentialsAdapter m_serviceCredentials;
    IEFPTransactionResponseListAdapter m_responses;
};

} // namespace EFP
