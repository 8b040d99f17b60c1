#include "features/payments/cheques.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/amount_in_words.h"
#include "core/datamodel/tables/postal_address.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/payments/paid_advances.h"

namespace ravo {
namespace {

constexpr int chequesEnTrop = 5646;
constexpr int tableDesCivilites = 2; // in full

} // namespace

void TObjetChe::EnregistreGestionnaires()
{
    TObjetPaiements::EnregistreGestionnaires();
    bind("disposition", disposition);
    bind("lieu", lieu);
    bind("adresse", adresse_);
    bind("adresseEmetteur", adresseEmetteur_);
    bind("appel", appel_);
    bind("montantEnChiffres", chiffres_);
    bind("montantEnLettres", premiereLigne_);
    bind("suiteEnLettres", secondeLigne_);
}

Lancement TObjetChe::LanceImpression()
{
    constexpr int ecranParametres = 389;
    constexpr int imprimer = 150;
    if (TObjetPaiements::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    masque = disposition == 0 ? "ChqEur1" : "ChqEur2";
    if (lieu.isEmpty())
        lieu = parametresSociete().PS_Adr.Commune;
    return disposition != 0 || !fenetre.ouvreEcran ||
                   fenetre.ouvreEcran(ecranParametres) == imprimer
               ? Lancement::Continue
               : Lancement::Arret;
}

QString entreAsterisques(QString texte, int largeur)
{
    for (bool before = true; texte.size() < largeur; before = !before)
        texte = before ? u'*' + texte : texte + u'*';
    return texte;
}

// A preview may stay open for long: whoever was paid meanwhile is named, and not noted again.
std::function<void()> TObjetChe::noteDesCheques() const
{
    for (Paiement& paiement : liste_->paiements)
        paiement.sortiLe = jourDe(paiement);
    return [liste = liste_, date = datePaiement.get(), societe = GSOC_CheminBase()] {
        if (GSOC_CheminBase() != societe)
            return;
        Reservation sorties = ReserveSorties();
        std::vector<Paiement> cheques = liste->paiements;
        const RemarquesPaiement changes = liste->changesDepuis(cheques);
        std::erase_if(cheques, [&](const Paiement& cheque) {
            return std::ranges::any_of(changes, [&](const RemarquePaiement& change) {
                return change.salarie.SA_No_Salarie == cheque.salarie.SA_No_Salarie;
            });
        });
        const bool noted = noteLesSorties(cheques, Voie::Paiement);
        sorties.release();
        if (!noted)
            MAIN_AfficheMessage(Boite::Information, messageNonNotes);
        name(chequesEnTrop, changes);
        if (noted)
            proposeDeRetenir(cheques, date, {});
    };
}

bool TObjetChe::composePaiements()
{
    constexpr int widthInFigures = 14;
    constexpr int widthInWords = 60;
    std::erase_if(liste_->paiements,
                  [](const Paiement& paiement) { return paiement.montant <= 0; });
    if (!confirmeLesMois(liste_->paiements))
        return false;
    // They pay once they are on paper, not while they are only shown. Those of several companies
    // are printed together, when each is closed.
    ecoute = [note = noteDesCheques(), printed = false](NotificationImpression& news) mutable {
        const bool now = news.code == CodeNotification::Imprime && !EstModeTraitementLot();
        if (now && !std::exchange(printed, true))
            note();
    };
    for (const Paiement& paiement : liste_->paiements) {
        addRang(
            1,
            [this, paiement] {
                display(paiement);
                showEmetteur(paiement.emetteur);
                LIRE_SAL(files(), paiement.salarie.SA_No_Salarie, LireSal::Fiche);
                adresse_ = adressePostale(fiche->FP_Adr_);
                adresseEmetteur_ = adressePostale(etablissement->ET_Adr);
                appel_ = LibelleCodeTable(tableDesCivilites, fiche->FP_Identite_.Civilite + 1);
                chiffres_ = entreAsterisques(
                    formatAmount(paiement.montant, parametresPaie().PP_NbDecimales_Montant, false),
                    widthInFigures);
                const QString words = SOMLET_MontantEnLettres(paiement.montant);
                premiereLigne_ = SOMLET_LigneCheque(words, widthInWords, 1);
                secondeLigne_ = SOMLET_LigneCheque(words, widthInWords, 2);
            },
            true);
    }
    return true;
}

void TObjetChe::TesteSelection(ScreenAnswer& reponse)
{
    QStringList totals;
    if (resultat == ResultatEdition::Faite && liste_) {
        for (const std::span<const Paiement> deUnCompte : parEmetteur(liste_->paiements))
            totals << resume(deUnCompte, totalDe(deUnCompte));
        if (EstModeTraitementLot())
            noteDe(liste_->paiements)();
    }
    TObjetPaiements::TesteSelection(reponse);
    if (!totals.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"NOU07"), totals.join('\n'));
}

} // namespace ravo
