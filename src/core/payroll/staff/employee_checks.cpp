// What forbids saving an employee.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/tables/addresses.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/subordinates.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

bool codeTaken(const QString& matricule, RecordNumber reservation)
{
    const auto autre = openFile<F_SAL>();
    return found(ChercheSalarie(autre, matricule)) && autre.recordNumber() != reservation;
}

bool superiorLoops(const F_RENSSAL& fiche, const F_RENSSAL& lue)
{
    const QString superieur = fiche.FP_MatriculeSuperieurHie;
    if (fiche.FP_MatriculeSuperieurHie != lue.FP_MatriculeSuperieurHie)
        return ligneHierarchique(superieur).contains(fiche.SA_Matricule.text());
    return !superieur.isEmpty() &&
           ligneHierarchique(superieur).value(1) == fiche.SA_Matricule.text();
}

bool establishmentExists(const QString& code)
{
    return ChercheEtablissement(openFile<F_ETA>(), code);
}

// The payroll may be ahead of the clock.
bool isYetToCome(DayNumber date)
{
    return date != 0 && isBefore(DonneDateDuJour(), date) &&
           isBefore(SocieteCourante->DonnePAI().DonneMoisDePaie().fin, date);
}

bool newlyNegative(const Operand& valeur, const Operand& lue)
{
    return !valeur.isCode() && valeur.value() < 0 &&
           (lue.isCode() || lue.value() != valeur.value());
}

bool wrongIbanKey(FileOwner& owner, F_RENSSAL& fiche, int rang)
{
    TIBANClass compte(fiche.FP_Banque_.Sal_[rang], fiche.FP_Banque._CFONB_[rang]);
    if (!compte.DonneFormatIBAN())
        return false;
    compte.ChargeCodePays(owner);
    compte.DecomposeIBAN();
    return !compte.CleIBANCorrecte();
}

// After a departure, he leaves the payroll as soon as no further payslip is to come. One that is
// put off into this month has its own.
bool losesAPayslip(FileOwner& owner, const F_RENSSAL& fiche, const F_RENSSAL& lue)
{
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const bool isPutOff = lue.FP_Societe_.DateDepart < mois && depart >= mois;
    if (lue.FP_EtatPaieComplementaire != EtatComplementaire::EnCours ||
        fiche.FP_EtatPaieComplementaire != EtatComplementaire::Aucun || depart == 0 || isPutOff ||
        !isCalculated(lue.FP_Salaire_.EtaPaie))
        return false;
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(owner);
    return std::ranges::any_of(std::array{Cumul::Brut, Cumul::NetAPayer}, [&](int numero) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls, numero);
        return cumul && cumul->VB_.ValeurCum_.Intermediaire != 0;
    });
}

} // namespace

QString RefusSalarie::texte() const
{
    return numberedMessage(Boite::Information, motif).text().simplified();
}

bool RefusSalarie::isOverruled() const
{
    const QStringView question = motif == BulletinEdite       ? u"SALQUE"
                                 : motif == ContratRemplace   ? u"SALMAL"
                                 : motif == ContratSansDepart ? u"SALPLU"
                                                              : u"";
    return !question.isEmpty() &&
           MAIN_AfficheBoite(Boite::Question, texte(), programText(question)) == Reponse::Oui;
}

std::vector<RefusSalarie> SaisieSalarie::check(RecordNumber reservation)
{
    using enum RefusSalarie::Motif;
    std::vector<RefusSalarie> refus;
    const auto refuseIf = [&refus](bool wrong, RefusSalarie::Motif motif, ValueRef champ = {}) {
        if (wrong)
            refus.push_back({motif, champ});
    };

    refuseIf(fiche.SA_Matricule.isBlank(), SansMatricule, fiche.SA_Matricule);
    refuseIf(creation_ && codeTaken(fiche.SA_Matricule, reservation), MatriculePris,
             fiche.SA_Matricule);
    refuseIf(fiche.FP_Identite_.Nom.isBlank(), SansNom, fiche.FP_Identite_.Nom);
    Day& naissance = fiche.FP_Naissance_.Date;
    refuseIf(naissance != lue.FP_Naissance_.Date && isYetToCome(naissance), NaissanceFuture,
             naissance);

    auto& etablissement = fiche.FP_Etab_.Code;
    if (etablissement.isBlank())
        refus.push_back({SansEtablissement, etablissement});
    else if (creation_ || etablissement != lue.FP_Etab_.Code)
        refuseIf(!establishmentExists(etablissement), EtablissementInconnu, etablissement);

    const auto& lieu = fiche.FP_Etab_;
    refuseIf(lieu.LieuDifferent && !lue.FP_Etab_.LieuDifferent && lieu.AL_ == TAdresseCourte(),
             LieuSansAdresse, fiche.FP_Etab_.LieuDifferent);
    const auto checkCodePostal = [&](TAdresseCourte& adresse, const TAdresseCourte& avant) {
        refuseIf(adresse != avant && codePostalIncomplet(adresse), CodePostalIncomplet,
                 adresse.CodePostal);
    };
    checkCodePostal(fiche.FP_Adr_, lue.FP_Adr_);
    checkCodePostal(fiche.FP_Adr2_, lue.FP_Adr2_);
    checkCodePostal(fiche.FP_Etab_.AL_, lue.FP_Etab_.AL_);

    for (const int cumul : cumulsDuContrat) {
        Operand& valeur = *valeurs.operande(cumul);
        const bool isScale = cumul == Cumul::TauxImpot && valeur.value() == baremeParDefaut;
        refuseIf(!isScale && cumulDuType(cumul, fiche.FP_Salaire_.Type) &&
                     newlyNegative(valeur, *valeursLues.operande(cumul)),
                 ValeurNegative, valeur);
    }
    const Operand& impot = valeurs.tauxImpot;
    refuseIf(impot != valeursLues.tauxImpot && !impot.isCode() && impot.value() > 100,
             TauxImpotTropGrand, valeurs.tauxImpot);
    const auto sejour = creation_ ? std::nullopt : situeSonSejour();
    if (const auto motif = retour_ ? retour_ : sejour)
        refus.push_back({*motif, fiche.FP_Societe_.DateDEmbauche});
    refuseIf(superiorLoops(fiche, lue), SuperieurEnBoucle, fiche.FP_MatriculeSuperieurHie);
    refuseIf(losesAPayslip(owner_, fiche, lue), BulletinAClore, fiche.FP_EtatPaieComplementaire);
    refuseIf(refus.empty() && !sejourPasse_ && losesPrintedPayslip(lue, fiche), BulletinEdite);
    refuseIf(wrongIbanKey(owner_, fiche, 0), ClePremierIBAN);
    refuseIf(wrongIbanKey(owner_, fiche, 1), CleSecondIBAN);
    return refus;
}

bool SaisieSalarie::cleSecuPerimee() const
{
    const auto& secu = fiche.FP_Secu_;
    return secu.Numero != lue.FP_Secu_.Numero && !secu.Cle.isBlank() &&
           !PRG_X_VerifieCleNIR(secu.Numero, secu.Cle);
}

bool SaisieSalarie::changeSeulementDeCompte() const
{
    F_RENSSAL autre = fiche;
    const auto reprend = [&](auto... champs) { ((autre.*champs = lue.*champs), ...); };
    reprend(&F_RENSSAL::FP_Banque, &F_RENSSAL::FP_Banque_, &F_RENSSAL::FP_PaiementBanque,
            &F_RENSSAL::FP_PaiementBanqueEnTaux, &F_RENSSAL::FP_ChoixPaiementBanque1Ou2);
    return autre == lue && !valeurs.saisies() && !brutCongesModifie() &&
           finAvenant == finAvenantLue_;
}

bool SaisieSalarie::brutCongesFige() const
{
    return fiche.FP_Salaire_.EtaPaie != EtatPaie::Cloture && brutCongesModifie() &&
           parametresPaie().PP_Mois_Ouvert && premierTrimestreDesConges(owner_);
}

} // namespace ravo
