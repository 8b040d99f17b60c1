#include "app/shell/company/company_password.h"

#include "app/shell/company/company_session.h"
#include "app/shell/root/root_screens.h"
#include "core/database/company/catalogue.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_access.h"
#include "core/datamodel/company/company_opening.h"
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupe = 100;
enum Champ { Saisie = 1, Raison = 2, Ancien = 4, Nouveau = 5, Obligatoire = 6, Confirmation = 7 };
enum Message { MotDePasseFaux = 861, SaisiesDifferentes = 862, NonEnregistre = 863 };

ScreenAnswer refuse(Message message)
{
    bip_erreur();
    MAIN_AfficheMessage(Boite::Information, message);
    return ScreenAnswer::RedisplayFirstField;
}

class ContexteMotDePasse : public ContexteEcran {
public:
    explicit ContexteMotDePasse(Class_PSC& societe)
        : societe_(societe), exempt_(!motDePasseExige(societe)),
          obligatoire_(societe.DonneMotPasseObligatoire())
    {
        bind(groupe, Ancien, ancien_);
        bind(groupe, Nouveau, nouveau_);
        bind(groupe, Confirmation, confirmation_);
        bind(groupe, Obligatoire, obligatoire_);
        visibleIf(ancien_, [this] { return !exempt_; });
        visibleIf(obligatoire_, isAdministrator);
        onRequest(1, [this](ScreenCall& call) {
            return call.request == commandeValider ? change() : ScreenAnswer::Close;
        });
    }

private:
    ScreenAnswer change()
    {
        if (!exempt_ && !societe_.checkPassword(ancien_)) {
            ancien_.clear();
            return refuse(MotDePasseFaux);
        }
        if (nouveau_ != confirmation_)
            return refuse(SaisiesDifferentes);
        if (write())
            return ScreenAnswer::Close;
        societe_.Charge();
        return refuse(NonEnregistre);
    }

    bool write()
    {
        Transaction transaction;
        societe_.Charge();
        societe_.FixeMotPasseObligatoire(obligatoire_);
        return societe_.FixeMotPasse(nouveau_) && societe_.Sauve() && transaction.commit();
    }

    Class_PSC& societe_;
    const bool exempt_;
    bool obligatoire_;
    QString ancien_;
    QString nouveau_;
    QString confirmation_;
};

} // namespace

bool ROOTUNIT_MotDePasseSociete(Class_PSC& societe, const QString& connu)
{
    switch (accesSociete(societe, connu)) {
    case AccesSociete::Permis:
        return true;
    case AccesSociete::Niveau:
        return requireCompanyLevel(droitOuvrir, societe);
    case AccesSociete::MotDePasse:
        break;
    }
    return askMotDePasse(societe);
}

bool askMotDePasse(Class_PSC& societe)
{
    return askMotDePasse(societe.DonneRaison(),
                         [&](const QString& saisie) { return societe.checkPassword(saisie); });
}

bool askMotDePasse(QString raison, const std::function<bool(const QString&)>& estLeBon)
{
    QString saisie;
    bool accepted = false;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(groupe, Saisie, saisie);
    contexte->bind(groupe, Raison, raison);
    contexte->onRequest(1, [&](ScreenCall& call) {
        if (call.request != commandeValider)
            return ScreenAnswer::Close;
        accepted = estLeBon(std::exchange(saisie, {}));
        return accepted ? ScreenAnswer::Close : refuse(MotDePasseFaux);
    });
    OuvreEcran(GSOC_Entete(LettreEcran::MotDePasse), contexte, {.alwaysModal = true});
    return accepted;
}

void changeMotDePasseSociete()
{
    OuvreEcran(GSOC_Entete(LettreEcran::ChangementMotDePasse),
               std::make_shared<ContexteMotDePasse>(SocieteCourante->DonnePSC()));
}

} // namespace ravo
