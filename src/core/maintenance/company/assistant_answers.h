// The answers that a guided assistant keeps with the company: question "STEASS" and the answer's
// name, of the nature "assistant", and its answer for no employee.
#pragma once

#include "core/session/assistants/assistant_engine.h"

namespace ravo {

class TLstReponseAssistantPaie : public TLstReponse {
public:
    // `fonction` is held while they are stored; 0 for none.
    explicit TLstReponseAssistantPaie(int fonction = 0) : fonction_(fonction) {}

    void ChargeReponses() override;
    // All or nothing. A question that the company lacks is copied from the standard plan; an answer
    // that has none there either is left out.
    [[nodiscard]] bool SauveReponses() override;

private:
    int fonction_;
};

} // namespace ravo
