// What the small record screens share: a code that is typed once, in a creation, and
// a label that completes the title.
#pragma once

#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

template <DictionaryRecord R>
class FicheCodee : public Fiche<R> {
public:
    // The code of the last record written; empty when none was.
    QString codeEcrit;

protected:
    FicheCodee(const OptionsFiche& options, ValueRef (*code)(R&), QString initial)
        : Fiche<R>(options), code_(code(this->fiche)), initial_(std::move(initial))
    {
        this->onField(FieldKey::value(code_),
                      [this](FieldCall& call) { return saisieDuCode(call); });
        this->beforeSaving([this](CommandCall& call) {
            closing_ = call.command == Commande::Fermer;
            if (code_.text().trimmed().isEmpty())
                return Check::Confirm;
            return complete() ? Check::GoOn : call.stay();
        });
        this->afterClosing([this](CommandCall& call) {
            if (call.outcome == Outcome::Done && this->hasWritten())
                written();
        });
    }

    // An override calls it.
    void newRecord() override { code_.setText(std::exchange(initial_, {})); }
    void beforeWrite() override { codeEcrit = code_.text(); }

    // The record's general flags, by which lists know a code that is only reserved.
    void markStubsIn(Byte& indicateurs) { indicateurs_ = &indicateurs; }

    virtual Answer saisieDuCode(FieldCall& call)
    {
        return indicateurs_ ? this->FSS_G_SaisieDuCodeEnReseau(call, *indicateurs_)
                            : this->FSS_G_SaisieDuCodeEnReseau(call);
    }
    // False, once the user is told why, keeps him on the screen.
    virtual bool complete() { return true; }
    // While complete() runs: he is leaving, and will be asked whether to save.
    bool closing() const { return closing_; }
    virtual void written() {}

private:
    ValueRef code_;
    QString initial_;
    Byte* indicateurs_ = nullptr;
    bool closing_ = false;
};

// Beside its list in the workspace, or modal under a modal one.
template <typename Contexte, typename... Arguments>
void openFiche(int ecran, Arguments&&... arguments)
{
    OuvreEcran(ecran, std::make_shared<Contexte>(std::forward<Arguments>(arguments)...),
               {.workspace = true});
}

// Modally; `code` then is the one that was written, if any was.
template <typename Contexte, typename... Arguments>
void manageFiche(int ecran, QString& code, Arguments&&... arguments)
{
    const auto contexte = std::make_shared<Contexte>(std::forward<Arguments>(arguments)...);
    OuvreEcran(ecran, contexte);
    if (!contexte->codeEcrit.isEmpty())
        code = contexte->codeEcrit;
}

} // namespace ravo
