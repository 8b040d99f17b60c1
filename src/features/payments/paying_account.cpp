#include "features/payments/paying_account.h"

#include "toolkit/common/account_fields.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int ecranCompte = 5664;

class CompteEmetteurDUnePaie : public ContexteStandard {
public:
    F_RIB compte;

    explicit CompteEmetteurDUnePaie(const F_RIB& stored) : compte(stored)
    {
        bindRecord(compte);
        declareCompteBancaire(*this, coordonnees_);
        coordonnees_.ChargeCodePays(*this);
        coordonnees_.DecomposeIBAN();
    }

private:
    TIBANClass coordonnees_{compte.RI_, compte.RI_CFONB_};
};

} // namespace

void editCompteEmetteur(F_RIB& compte)
{
    const auto ecran = std::make_shared<CompteEmetteurDUnePaie>(compte);
    if (OuvreEcran(ecranCompte, ecran, {.alwaysModal = true}) == Commande::Valider)
        compte = ecran->compte;
}

void declarePayingAccountSample()
{
    declareScreenSample(ecranCompte, [] {
        F_RIB compte;
        editCompteEmetteur(compte);
    });
}

} // namespace ravo
