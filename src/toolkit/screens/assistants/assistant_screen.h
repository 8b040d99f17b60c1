// The screens of the guided assistants. Their pages and their link file come in an archive of the
// product folder, which ravo-setup makes from data/assistants/.
//
//     class AssistantDemarrage : public EcranAssistant { ... };
//     startAssistant("ASSISTDEM", [](const QString& dossier) {
//         return std::make_shared<AssistantDemarrage>(dossier + "liens.txt", 1, ...);
//     });
//
// A page's screen has ExitEcran="1" and includes assistants/boutons.xml; its fields are
//     handler 20  an answer: CodeFile 200 to 202 and any number
//     handler 21  the document of the page
#pragma once

#include "core/session/assistants/assistant_engine.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

class EcranAssistant : public ContexteStandard {
public:
    EcranAssistant(const QString& liens, int premiere, std::unique_ptr<TLstReponse> reponses);

    int premierEcran() const { return moteur_.ecran(); }

protected:
    // The name of the answer that a field holds.
    virtual QString NomReponseChamp(int groupe, int numero) const = 0;
    // The user has confirmed, and the answers are stored; or he leaves without storing them.
    virtual void Termine() {}
    virtual void Abandonne() {}

    TMoteurAssistant& moteur() { return moteur_; }

private:
    ScreenAnswer finish();
    ScreenAnswer leave();
    ScreenAnswer show();

    TMoteurAssistant moteur_;
    const QString dossier_;
    QString page_;
    std::map<std::pair<int, int>, Byte> valeurs_;
    bool modifie_ = false;
};

// Extracts the archive into the user's work folder, runs the assistant modally, and empties the
// folder. A fault is told, and nothing opens.
void startAssistant(
    const QString& archive,
    const std::function<std::shared_ptr<EcranAssistant>(const QString& dossier)>& cree);

// The samples of the screens that "Suivant" shows after the first one, each after the other.
void declareNextPages(const std::vector<int>& ecrans);

} // namespace ravo
