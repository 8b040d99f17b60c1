// Saving a fund: the questions, asked once the user has chosen to save, then one transaction for
// the fund and everything that repeats it.
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/helpers/modification_stamp.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/payroll/parameters/fund_dependents.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "features/company/establishments/establishments.h"
#include "features/funds/fund_record.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {
namespace {

constexpr int messageRegroupementDifferent = 291;
constexpr int messagePartsIncompletes = 371;
constexpr int reservationEcriture = 2001;
constexpr int decimalesDesParts = 3;
constexpr int gestionMiseAJour = 2;
enum CommandeMiseAJour { MettreAJour = 217, Laisser = 218, ChoisirEtablissements = 219 };

} // namespace

void FicheCaisse::declareSaving()
{
    beforeSaving([this](CommandCall& call) {
        if (planEnLectureSeule() && !parametrage_)
            return refuseDansLePlan(call);
        return fiche.KE_Code == 0 ? Check::Confirm : Check::GoOn;
    });
    FIN_STD_FixeProcsEnregistrement(
        [this] {
            return confirmeEnregistrement() &&
                   (creating() ||
                    reservation_.emplace(ReserveTraitementListe(reservationEcriture)));
        },
        [this] { reservation_.reset(); });
    whileSaving([this] { return writeDependances(); });
    afterClosing([this](CommandCall& call) {
        if (call.outcome == Outcome::Done)
            apresEnregistrement();
    });

    bind(200, 210, imprimeListe_);
    onRequest(gestionMiseAJour, [this](ScreenCall& call) {
        if (call.request != ChoisirEtablissements)
            return CommandeParDefaut(call);
        ETA_L_ChoisitEtablissement(etablissementsExclus_);
        return ScreenAnswer::Stay;
    });
}

bool FicheCaisse::confirmeEnregistrement()
{
    const std::optional<F_KES> groupe = readCaisse(fiche.KE_DUCS_.P_.CaisseRegroupement);
    if (groupe && groupe->KE_Code != fiche.KE_Code &&
        (groupe->KE_DucsV2.Version != fiche.KE_DucsV2.Version ||
         groupe->KE_DucsV2.P_.TypeSpecifique != fiche.KE_DucsV2.P_.TypeSpecifique))
        MAIN_AfficheMessage(Boite::Information, messageRegroupementDifferent);
    if (!partsAcceptees())
        return false;
    PRG_X_ControleSIRET(fiche.KE_Siret, fiche.KE_Intitule1);
    if (compte_.ControleCleIBAN() == TIBANClass::Controle::Annule ||
        (fiche.KE_EditionVCPA && !ControleCoherenceIBAN(compte_, compte_.DonneBIC())))
        return false;
    askCopieDesCodes();
    avant_ = readCaisse(fiche.KE_Code).value_or(F_KES());
    askForUpdate();
    return true;
}

bool FicheCaisse::partsAcceptees() const
{
    const double total = totalDesParts();
    if (!paiementParBanque() || total == 0 || ArrondiDecimales(decimalesDesParts, total - 100) == 0)
        return true;
    return MAIN_AfficheMessage(Boite::Question, messagePartsIncompletes) != Reponse::Non;
}

void FicheCaisse::askForUpdate()
{
    aMettreAJour_.clear();
    gardees_.clear();
    etablissementsExclus_.clear();
    if (creating() || memeCopieCaisse(avant_, fiche) ||
        etablissementsDeLaCaisse(fiche.KE_Code, etablissementsExclus_, true).isEmpty())
        return;
    imprimeListe_ = true;
    if (WINSTD_OuvreEcranStandard(*this, MiseAJour) != MettreAJour)
        return;
    aMettreAJour_ = etablissementsDeLaCaisse(fiche.KE_Code, etablissementsExclus_, false);
    for (const QString& site :
         etablissementsDeLaCaisse(fiche.KE_Code, etablissementsExclus_, true)) {
        if (!aMettreAJour_.contains(site))
            gardees_ << site.trimmed();
    }
}

void FicheCaisse::beforeWrite()
{
    dateLaModification(fiche.KE_DateModification, fiche.KE_DateEffet);
    fiche.KE_ModiFiche_ = modificationActuelle();
    NormaliseInformationsBancaires(fiche.KE_.RIB_);
}

bool FicheCaisse::writeDependances()
{
    return carryCaissePrincipale(fiche, avant_) && carryCaisseToCopies(fiche, aMettreAJour_) &&
           (!copieDemandee_ || copyCodesDeLaCaisse(source_, fiche.KE_Code));
}

void FicheCaisse::apresEnregistrement()
{
    codeEcrit = fiche.KE_Code;
    provisoire_ = 0;
    copieDemandee_ = false;
    if (!gardees_.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"CAIGAR").arg(gardees_.join(", ")));
    if (imprimeListe_ && !aMettreAJour_.isEmpty())
        printUpdatedEtablissements(fiche, aMettreAJour_);
}

// A creation that is given up takes with it what was hung on its code.
void FicheCaisse::release()
{
    if (const int code = std::exchange(provisoire_, 0)) {
        F_KES caisse;
        caisse.KE_Code = code;
        Transaction transaction;
        if (!deleteDependances(caisse) || !transaction.commit()) {
            transaction.rollback();
            MAIN_AfficheBoite(Boite::Fiche, programText(u"FSSCOD"));
        }
    }
    Fiche::release();
}

} // namespace ravo
