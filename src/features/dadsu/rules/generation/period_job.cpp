// What a period says of the employee's job, contract and pension schemes.
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/texts.h"
#include "features/dadsu/rules/generation/generator.h"

namespace ravo {
namespace {

enum Liste {
    StatutsCategoriels = 353,
    Activites = 354,
    Situations = 356,
    Remunerations = 363,
    Horaires = 388,
    EmploisMultiples = 426,
    AssurancesChomage = 442,
    Preavis = 448,
    StatutsConventionnels = 467,
    Extensions = 468,
    Parentes = 503,
};

const QString tempsPartiel = "02";
constexpr int tauxMaximal = 9999;

// A status of the norm, or nothing.
QString professionalStatus(const F_RENSSAL& fiche)
{
    const QString code = fiche.FP_InfosDADSU_.StatutProf.text().trimmed().left(4);
    constexpr std::pair<int, int> known[] = {{1, 29},  {34, 34}, {36, 44}, {52, 54},
                                             {56, 75}, {81, 87}, {90, 90}};
    const int number = code.toInt();
    return std::ranges::any_of(
               known, [=](const auto& r) { return r.first <= number && number <= r.second; })
               ? code
               : QString();
}

// The level, the coefficient and the index, with their names.
QString classification(const auto& poste)
{
    enum { Niveau = 404, Coefficient = 405, Indice = 408, SansClassement = 409 };
    QString classement;
    const auto add = [&](int label, const QString& value) {
        if (!value.trimmed().isEmpty())
            classement += LibelleCodeC(label) + ' ' + value.trimmed() + ' ';
    };
    add(Indice, poste.Indice);
    add(Niveau, poste.Niveau);
    add(Coefficient, poste.Coefficient);
    return classement.isEmpty() ? LibelleCodeC(SansClassement) : classement.trimmed();
}

} // namespace

QString familyCode(int situation)
{
    constexpr const char* codes[] = {"01", "02", "05", "03", "04", "06", "07", "90", "91"};
    return situation < int(std::size(codes)) ? codes[situation] : "";
}

QString shiftCode(bool decale, const F_RENSSAL& fiche)
{
    const int shift = fiche.FP_InfosDADSU_.DecalageDePaie;
    return decale ? "05" : shift < 4 ? QString("0%1").arg(shift + 1) : QString();
}

void Generateur::describeJob(F_TDU_PERIODE& p, const F_RENSSAL& fiche)
{
    const auto& infos = fiche.FP_InfosDADSU_;

    p.Employeurs = infos.MultiEmpNonConnu == 1              ? "03"
                   : fiche.FP_Salaire_.NbMultiEmployeur > 0 ? "02"
                                                            : "01";
    p.EmploisMultiples = UGENUTIL_CodeListe(EmploisMultiples, fiche.FP_AutresDADSU_.CodeEmpMult);
    p.Emploi = fiche.FP_Affectation_.EmploiOccupe;
    p.CodePCS = fiche.FP_DAS_.CodeINSEE;
    const F_TAB* emploi = code(TypeTable::EmploiInsee, fiche.FP_CodeEmploi);
    if (emploi && !emploi->TA_CodeEmploiInsee.isBlank())
        p.CodePCS = emploi->TA_CodeEmploiInsee;
    p.ComplementPCS = fiche.FP_ComplementsPCS;
    if (const F_TAB* nature = code(TypeTable::NatureContrat, natureDuContrat(fiche))) {
        p.NatureContrat = nature->TA_CodeDADSU.text().left(2);
        if (nature->TA_NatureDeContrat)
            p.FinContrat = fiche.FP_Contrat_.DateFint;
    }
    p.Activite = UGENUTIL_CodeListe(Activites, infos.CaractActivite);
    p.StatutProfessionnel = professionalStatus(fiche);
    p.StatutCategoriel = UGENUTIL_CodeListe(StatutsCategoriels, infos.StatutCategoriel);
    p.CategorieConvention =
        UGENUTIL_CodeListe(StatutsConventionnels, fiche.FP_CategorielConvention);
    p.Extension = UGENUTIL_CodeListe(Extensions, fiche.FP_CodeExtension);
    const auto conventions = file<F_COL>();
    if (UTILGA_ChercheCode(conventions, fiche.FP_Affectation2_Convention.Convention))
        p.Convention = conventions->CO_CodeDADSU;
    p.Classement = classification(fiche.FP_Affectation_);
    p.SituationFamille = p.SituationFamille2 = familyCode(fiche.FP_Famille_.Situation);
    p.AlsaceMoselle = fiche.FP_AlsaceMoselle;
    p.AuPourboire = fiche.FP_Fiscales_.AuPourboire != 0;
    p.TravailEtranger = fiche.FP_Fiscales_.TravailFrontalier   ? "01"
                        : fiche.FP_Fiscales_.TravailALetranger ? "02"
                                                               : "";
    p.SituationAdministrative = UGENUTIL_CodeListe(Situations, fiche.FP_SituationAdministrative);
    p.AssujettiAssedic = UGENUTIL_CodeListe(
        AssurancesChomage, isOfficer(p) ? nonAssujetti : fiche.FP_AssujettissementAssedic);
    if (fiche.FP_CodeCaisseDeCongesPayes >= 1 && fiche.FP_CodeCaisseDeCongesPayes <= 3)
        p.CaisseConges = QString("0%1").arg(fiche.FP_CodeCaisseDeCongesPayes);
    p.NumeroCaisseConges = fiche.FP_NoDeCaisseDeCongesPayes;
    p.SignatureConvention = fiche.FP_DateSignatureConvEmpAid;
    p.ReferenceConvention = fiche.FP_RefConvPourLesEmpAid;
    p.ReferenceContrat = fiche.FP_RefContratOuNoContratMi;
    p.ModaliteRemuneration = UGENUTIL_CodeListe(Remunerations, fiche.FP_ModaliteDeRemuneration);
    p.PeriodiciteHoraire = UGENUTIL_CodeListe(Horaires, fiche.FP_PeriodiciteDHoraire);
    p.RegimeChomage = fiche.FP_CodeRegimeAssuranceChomage.text().left(3);
    p.NonConcurrence = fiche.FP_ClauseDeNonConcurrence;
    p.Parente = UGENUTIL_CodeListe(Parentes, fiche.FP_CodeLienDeParente);
    if (genre_ != GenreDADSU::Mensuelle && p.Parente != "03")
        p.Parente.clear();
    p.OrganismeSecu = fiche.FP_Secu_NoOrganisme;
    p.RangNaissance = fiche.FP_RangDeNaissance;
    p.Code1732 = p.Code1735 = "02";
}

void Generateur::describeSchemes(F_TDU_PERIODE& p, const F_RENSSAL& fiche)
{
    const auto& infos = fiche.FP_InfosDADSU_;
    const auto& autres = fiche.FP_AutresDADSU_;
    p.RegimeUnique = autres.EnRegBaseOblig;
    if (autres.EnRegBaseOblig) {
        p.RegimeBase = infos.RegimeBaseOblig.text().trimmed();
        if (filtreGroupe_ && groupe_ == 1)
            p.RegimeBase = "300";
        else if (filtreGroupe_ && p.RegimeBase == "300")
            p.RegimeBase = "200";
    } else {
        p.RegimeMaladie = autres.CodeRisqueMalad.text().trimmed();
        p.RegimeAT = autres.CodeRisqueAT.text().trimmed();
        p.RegimeVieillesseP = autres.CodeRisqueVPat.text().trimmed();
        p.RegimeVieillesseS = autres.CodeRisqueVSal.text().trimmed();
    }
}

void Generateur::describeWorkingTime(F_TDU_PERIODE& p, const Situation& situation, DayNumber fin)
{
    const F_RENSSAL& fiche = situation.fiche;
    const double fullTime = arrondi(collectiveHours(fiche.FP_Etab_.Code, fin) * 100);
    if (p.Activite == tempsPartiel) {
        // His pension page may give it in hours; otherwise it is that of his contract.
        const QString unit = fiche.FP_DadsCRC_.DureeU.text().trimmed();
        const bool inHours = unit.isEmpty() ? !estAuForfait(fiche) : unit == "H";
        const double declared = inHours ? evaluate(fiche.FP_DadsCRC_.DureeNombre, fin) : 0;
        const double own =
            arrondi((declared > 0 ? declared : evaluate(situation.salaire.HoraireBase, fin)) * 100);
        if (own > 0 && fullTime > 0)
            p.TauxTravailPartiel =
                own >= fullTime ? tauxMaximal : int(own * (tauxMaximal + 1) / fullTime);
    }
    const auto modeles = file<F_BMOD>();
    PrepareCleBulletinModele(*modeles, fiche.FP_Salaire_.BulletinModele);
    const bool hasModel = fiche.FP_Salaire_.BulletinModele != 0 && found(SCHERCHER(modeles, 1));
    p.HeuresReference =
        arrondi(hasModel ? evaluate(modeles->BM_HoraireStandard, fin) : fullTime / 100);
}

void Generateur::describeDeparture(PeriodeComplete& complete, const F_RENSSAL& fiche)
{
    F_TDU_PERIODE& p = complete.periode;
    if (fiche.FP_Societe_.DateDepart != 0) {
        p.DebutContratRompu = fiche.FP_Contrat_.DateDebutt;
        p.FinContratRompu = fiche.FP_Contrat_.DateFint;
        if (const F_TAB* motif = code(TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart))
            p.MotifRupture = motif->TA_Variable.CodeMotifDebutPer;
        F_TDU_PREAVIS& preavis = complete.preavis.emplace_back();
        preavis.Type = UGENUTIL_CodeListe(Preavis, fiche.FP_TypeReaEtPaiementPreavis);
        preavis.Debut = fiche.FP_DateDebutTypeDePreavis;
        preavis.Fin = fiche.FP_DateFinTypeDePreavis;
    }
    p.NotificationRupture = fiche.FP_DateNotificationRupture;
    p.EngagementLicenciement = fiche.FP_DateEngageLicenciement;
    p.DernierJourPaye = fiche.FP_Societe_.DernierJTravEtPaye;
}

void Generateur::describeSeniority(F_TDU_PERIODE& p, const Salarie& employee,
                                   const F_RENSSAL& fiche)
{
    const F_RENSSAL then = ficheAuJour(employee.actuelle.fiche, p.Fin);
    p.MoisAnciennete = std::int16_t(then.FP_Conges_.AncienneteSociete);
    p.MoisProfession = std::int16_t(then.FP_InfosDADSU_.AncienneteProf);

    // He may have been hired several times before.
    const DayNumber last = fiche.FP_Societe_.DateDEmbauche;
    p.DebutAnciennete = last;
    const auto history = file<F_HST_INFOSSOCIETE>();
    HST_PrepareCleInfosSociete(history, employee.salarie.SA_Matricule, 0);
    for (const F_HST_INFOSSOCIETE& former :
         recordsOf(history, 1, &F_HST_INFOSSOCIETE::SA_Matricule)) {
        const DayNumber hired = former.AI_Societe_.DateDEmbauche;
        if (hired == 0 || hired >= last)
            continue;
        p.DebutAnciennete = std::min(p.DebutAnciennete.get(), hired);
        p.Embauche = last;
    }
}

} // namespace ravo
