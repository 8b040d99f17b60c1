#include "core/payroll/remarks/past_elsewhere.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/loans/loan_entry.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <cmath>

namespace ravo {
namespace {

// The closed part of the year, whoever paid it.
double cumulDejaPaye(const ContexteEvaluation& contexte, int numero)
{
    return CALCCST_LitValeurCumul(contexte, numero, ValeurCumul::Mois) +
           CALCCST_LitValeurCumul(contexte, numero, ValeurCumul::Annee);
}

bool hasCotisationsPassees(const ContexteEvaluation& contexte)
{
    const auto soFar = [](const auto& sums) { return sums.Mois != 0 || sums.Annee != 0; };
    return std::ranges::any_of(contexte.bulletin->lignes<F_COTSAL>(), [&](const F_COTSAL* line) {
        const auto& rub = line->CB_Rub_;
        return soFar(rub.Basecal_) || soFar(rub.Montantsal_) || soFar(rub.Montantpar_);
    });
}

bool hasGainsPasses(const ContexteEvaluation& contexte)
{
    return std::ranges::any_of(contexte.bulletin->lignes<F_BNSSAL>(), [](const F_BNSSAL* line) {
        const auto& rub = line->RB_Rub_;
        return rub.Val_Monsal_Mois != 0 || rub.Val_Monsal_annee != 0;
    });
}

struct ReductionPassee {
    double montant = 0;       // negative, as the items of the general reduction have it
    bool surBulletin = false; // his payslip has them
};

// The plan names those items in the constant that adds up what was already deducted.
ReductionPassee reductionPassee(const ContexteEvaluation& contexte)
{
    ReductionPassee reduction;
    for (const F_CST_RUBRIQUE& somme : contexte.donnees->rubriquesSommees("RG_ACQUISE")) {
        const F_RUB* rubrique = contexte.donnees->rubrique(somme.CRB_CodeRubrique);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne)
            continue;
        reduction.surBulletin |= ligne.estActive();
        if (const auto totaux = ligne.totaux(Element::MontantPatronal))
            reduction.montant += totaux->mois + totaux->annee;
    }
    return reduction;
}

// Below three times the minimum wage of the hours that were paid.
bool donneDroitALaReduction(ContexteEvaluation& contexte, double brut)
{
    if (brut <= 0 || !contexte.donnees->BSEL_D_LitConstante("SMIC"))
        return false;
    const double smic = CALCCST_CalculConstanteParCode(contexte, nullptr, "SMIC", 0);
    return brut < 3 * smic * cumulDejaPaye(contexte, Cumul::HeuresRemunerees);
}

// The pension fund's share of it came with no item. Whoever has the whole of it on that of the
// URSSAF lacks nothing: only its sum tells.
bool oublieLaPartDeRetraite(ContexteEvaluation& contexte, const ReductionPassee& reduction)
{
    const F_RUB* retraite = contexte.donnees->rubrique(Rubrique::ReductionGeneraleRetraite);
    const LigneBulletin ligne(*contexte.bulletin, retraite ? *retraite : F_RUB());
    const auto totaux = ligne.estActive() ? ligne.totaux(Element::MontantPatronal) : std::nullopt;
    const double points = valueOrZero(contexte, "RG_MAXIMUM");
    const double due = cumulDejaPaye(contexte, Cumul::Brut) * valueOrZero(contexte, "RG_RETENU") /
                       valueOrZero(contexte, "PART_EMPL");
    if (!totaux || totaux->mois + totaux->annee != 0 || points <= 0 || due <= 0)
        return false;
    const double part = valueOrZero(contexte, "TP_RG_RETR") / points;
    return std::abs(-reduction.montant / due - (1 - part)) < part / 2;
}

// Whoever was away all the time has earned nothing, and the lines of his pay say so.
bool estSansBrut(const ContexteEvaluation& contexte)
{
    constexpr double aCent = 0.01;
    double brut = 0;
    for (const F_BNSSAL* line : contexte.bulletin->lignes<F_BNSSAL>()) {
        const auto& rub = line->RB_Rub_;
        if (const F_RUB* rubrique = contexte.donnees->rubrique(line->RB_Numero))
            brut +=
                sensDuCumul(*rubrique, Cumul::Brut) * (rub.Val_Monsal_Mois + rub.Val_Monsal_annee);
    }
    const F_RUB* vieillesse = contexte.donnees->rubrique(Rubrique::VieillesseDeplafonnee);
    const LigneBulletin ligne(*contexte.bulletin, vieillesse ? *vieillesse : F_RUB());
    const auto* cotisation = ligne ? ligne.cotisation() : nullptr;
    const bool hasBase = cotisation && (cotisation->CB_Rub_.Basecal_.Mois != 0 ||
                                        cotisation->CB_Rub_.Basecal_.Annee != 0);
    return std::abs(brut) < aCent && !hasBase;
}

// The cumuls that the reduction needs beside the items.
QStringList cumulsManquants(const ContexteEvaluation& contexte)
{
    QStringList missing;
    if (cumulDejaPaye(contexte, Cumul::Brut) == 0 && estSansBrut(contexte))
        return missing;
    for (const int numero : {Cumul::Brut, Cumul::HeuresRemunerees}) {
        const F_CST* cumul = contexte.donnees->constanteDuCumul(numero);
        const bool sansHoraire = numero == Cumul::HeuresRemunerees &&
                                 CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat) == 0;
        if (cumul && !sansHoraire && cumulDejaPaye(contexte, numero) == 0)
            missing << cumul->CT_Code.text().trimmed();
    }
    return missing;
}

std::optional<F_HAFF> firstBulletin(const ContexteEvaluation& contexte, DayNumber from,
                                    const std::function<bool(const F_HAFF&)>& wanted)
{
    const int salarie = contexte.fiche->SA_No_Salarie;
    const auto bulletins = contexte.donnees->file<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, salarie, from, 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date == DateSansFin)
            break;
        if (wanted(bulletin))
            return bulletin;
    }
    return std::nullopt;
}

// A season of his that was over before he came back: its gross pay is all that is asked for.
bool nARepriseQueDAnciensSejours(const ContexteEvaluation& contexte)
{
    const DayNumber annee = SocieteCourante->DonnePAI().DonneDatesPeriode(0).debut;
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    return embauche > annee && firstBulletin(contexte, annee, isRepris) &&
           !firstBulletin(contexte, embauche, isRepris);
}

// What the month before took back of a loan, when this payslip takes nothing. Several months may
// have come in one sum.
QString echeanceOubliee(const ContexteEvaluation& contexte, DayNumber premierMois)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(rubriqueDeRemboursementProposee());
    if (!rubrique)
        return {};
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    if (ligne && ligne.valeur(Element::MontantSalarial) != 0)
        return {};
    const int salarie = contexte.fiche->SA_No_Salarie;
    const auto lignes = contexte.donnees->file<F_HBNS>();
    const DayNumber moisPrecedent = DonneDebutDeMois(addDays(premierMois, -1));
    PrepareCleHistoRubrique(*lignes, salarie, rubrique->RU_Rubrique, moisPrecedent, 0);
    for (const F_HBNS& passee :
         recordsOf(lignes, 1, &F_HBNS::SA_No_Salarie, &F_HBNS::HB_Rubrique)) {
        if (!isBefore(passee.HB_Date, premierMois))
            break;
        if (passee.HB_Montant == 0)
            continue;
        const auto bulletin = firstBulletin(contexte, passee.HB_Date, isRepris);
        return programText(bulletin && estUnTotal(*bulletin) ? u"CALPRV" : u"CAL94")
            .arg(formatAmount(passee.HB_Montant, contexte.decimales.montant));
    }
    return {};
}

// By the code of his kind of contract, as the plan asks for it.
bool finitParUneIndemnite(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    const F_TAB* nature = donnees.entreeDeTable(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature);
    return nature && nature->TA_CodeBilanSocial.text().trimmed() == "1";
}

// Whoever has typed it knows all that the contract paid.
bool attendSonIndemnite(const ContexteEvaluation& contexte)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::FinDeContrat);
    return finitParUneIndemnite(*contexte.donnees, *contexte.fiche) &&
           !(rubrique && LigneBulletin(*contexte.bulletin, *rubrique)
                             .operande(Element::MontantSalarial)
                             .isEntered());
}

// Leave is worth a tenth of the gross that has earned it, and the end of a fixed-term contract one
// of all that it has paid. The day that this gross is missing from; 0 when it is known.
DayNumber brutManquantDepuis(ContexteEvaluation& contexte, DayNumber mois)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    if (attendSonIndemnite(contexte)) {
        const DayNumber contrat = fiche.FP_Contrat_.DateDebutt;
        const DayNumber debut = contrat != 0 ? contrat : embauche;
        const auto premier =
            firstBulletin(contexte, PremierJour, [](const F_HAFF&) { return true; });
        if (isBefore(debut, mois) &&
            (!premier || isBefore(DonneFinDeMois(debut), premier->HA_DebutPaiement)))
            return debut;
    }
    if (fiche.FP_Conges_.AcquisEnCours == 0)
        return 0;
    const DayNumber debut = std::max(embauche, debutAnneeConges(contexte, mois));
    if (!isBefore(debut, mois))
        return 0;
    const DayNumber annee = SocieteCourante->DonnePAI().DonneDatesPeriode(0).debut;
    const double conges = cumulDejaPaye(contexte, Cumul::BrutConges);
    // The months of last year are missing when it is that of this year alone.
    const bool connu =
        conges != 0 && (!isBefore(debut, annee) || conges > cumulDejaPaye(contexte, Cumul::Brut));
    return connu ? 0 : debut;
}

// A contribution without a past is due here on the whole year's pay, up to its ceilings. Who passes
// the ceiling just now may have had no base before.
QStringList cotisationsSansPasse(ContexteEvaluation& contexte)
{
    const double brut = CALCCST_LitValeurCumul(contexte, Cumul::Brut);
    const double avant = cumulDejaPaye(contexte, Cumul::Brut);
    const double plafond = cumulDejaPaye(contexte, Cumul::PlafondSalarie);
    const bool passeLePlafond =
        avant <= plafond &&
        avant + brut > plafond + CALCCST_LitValeurCumul(contexte, Cumul::PlafondSalarie);
    if (brut <= 0 || avant <= 0 || passeLePlafond)
        return {};
    QStringList sans;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_type != RubriqueCotisation || !ligne.estActive())
            continue;
        const auto& valeurs = ligne.cotisation()->CB_Rub_;
        const bool known = valeurs.Basecal_.Mois != 0 || valeurs.Basecal_.Annee != 0;
        // An employer's share of provident cover raises the base of the CSG a little.
        if (!known && valeurs.Valeurs_.BaseDeCalcul > brut + std::min(brut, avant) / 2)
            sans << QString::number(rubrique->RU_Rubrique);
    }
    return sans;
}

double cumulNommeDejaPaye(const ContexteEvaluation& contexte, const QString& code)
{
    const F_CST* cumul = contexte.donnees->BSEL_D_LitConstante(code);
    return cumul && cumul->CT_TypeCst == ConstanteCumul
               ? cumulDejaPaye(contexte, cumul->CT_Operande1)
               : 0;
}

// The hours that were paid are those of the contract and no more, though some overtime was too.
bool oublieSesHeuresSup(ContexteEvaluation& contexte)
{
    constexpr double rounded = 0.05; // 151.67 hours are a twelfth of a year's
    double supplementaires = 0;
    for (const char* cumul : cumulsDHeuresSup)
        supplementaires += cumulNommeDejaPaye(contexte, cumul);
    const double payees = cumulDejaPaye(contexte, Cumul::HeuresRemunerees);
    const double periode = cumulDejaPaye(contexte, Cumul::HeuresPeriode);
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    if (supplementaires <= 0 || payees <= 0 || contrat <= 0 ||
        cumulDejaPaye(contexte, Cumul::HeuresAbsence) != 0)
        return false;
    const double normales = periode != 0 ? periode : std::round(payees / contrat) * contrat;
    // A contract of 39 hours a week has some of its own, which its hours count already.
    const double legales = valueOf(contexte, "H_LEGALES").value_or(contrat);
    const double duContrat = std::max(0., 1 - legales / contrat) * normales;
    return supplementaires > duContrat + rounded && std::abs(payees - normales) < rounded;
}

// One line for several months has the gross pay of all of them where leave has earned that of the
// last ones alone: it would be paid that much more. The day that it counts from; 0 if it is right.
DayNumber compteTropDeBrutConges(ContexteEvaluation& contexte, DayNumber mois)
{
    const DayNumber conges = debutAnneeConges(contexte, addDays(mois, -1));
    const DayNumber annee = SocieteCourante->DonnePAI().DonneDatesPeriode(0).debut;
    const auto total = firstBulletin(contexte, annee, [=](const F_HAFF& bulletin) {
        return estUnTotal(bulletin) && isBefore(bulletin.HA_DebutPaiement, conges) &&
               !isBefore(bulletin.HA_Date, conges);
    });
    if (!total)
        return 0;
    const double part = double(daysBetween(conges, total->HA_Date)) /
                        daysBetween(total->HA_DebutPaiement, total->HA_Date);
    const double nearerToAll = (part + 1) / 2; // than to his part: a bonus may be in neither
    const double brut = cumulDejaPaye(contexte, Cumul::Brut);
    return brut > 0 && cumulDejaPaye(contexte, Cumul::BrutConges) > nearerToAll * brut
               ? conges
               : DayNumber(0);
}

bool aUnArret(const ContexteEvaluation& contexte, const Periode& mois)
{
    return std::ranges::any_of(evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                     contexte.salarie->SA_No_Salarie, mois),
                               [&](const F_GHRSAL& e) {
                                   const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
                                   return nature && nature->NE_ArretsDeTravail && !isCancelled(e);
                               });
}

// Leave counts a stoppage as work (article L3141-5), also what its month has not paid. The first
// month whose gross pay for leave is what was paid; 0 for none.
DayNumber oublieLeSalaireDUnArret(ContexteEvaluation& contexte, DayNumber mois)
{
    constexpr double aEuro = 1;
    const double salaire = CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel);
    const Periode avant{debutAnneeConges(contexte, addDays(mois, -1)), addDays(mois, -1)};
    if (!aUnArret(contexte, avant))
        return 0;
    HistoriqueDePaie paie;
    paie.read(*contexte.salarie, avant);
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        const F_HAFF& paye = bulletin.affectation;
        const auto brut = bulletin.cumuls.find(Cumul::Brut);
        const auto conges = bulletin.cumuls.find(Cumul::BrutConges);
        if (isRepris(paye) && !estUnTotal(paye) && brut != bulletin.cumuls.end() &&
            conges != bulletin.cumuls.end() && brut->second < salaire - aEuro &&
            conges->second < brut->second + aEuro &&
            aUnArret(contexte, {DonneDebutDeMois(paye.HA_Date), paye.HA_Date}))
            return paye.HA_Date;
    }
    return 0;
}

bool isSansConges(const F_RENSSAL& fiche)
{
    const auto& conges = fiche.FP_Conges_;
    return conges.ResteAPrendre == 0 && conges.AcquisEnCours == 0 && conges.AcquisPrecedent == 0 &&
           conges.CumulsBrutPrecedent == 0;
}

// The pay of this year, and the gross pay that his leave has earned, which may begin last year.
QString paieAImporter(DayNumber depuis, DayNumber congesDepuis)
{
    const QString paie = programText(u"CAL52").arg(FormateDate(depuis));
    const DayNumber ouvert = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    return congesDepuis == 0 || congesDepuis == ouvert // which is paid here
               ? paie
               : paie + programText(u"CALBRC").arg(FormateDate(congesDepuis));
}

} // namespace

QString passeManquant(ContexteEvaluation& contexte)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    const DayNumber mois = pai.DonneMoisDePaie().debut;
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    if (embauche == 0 || !isBefore(embauche, mois))
        return {};
    // A closed departure has settled his leave, and no payslip depends on his past any more.
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (depart != 0 && contexte.fiche->FP_Salaire_.DateDeCloture >= depart)
        return {};
    QStringList missing;
    const auto& conges = contexte.fiche->FP_Conges_;
    const bool enAcquiert = CALCCST_LitValeurCumul(contexte, Cumul::CongesAcquis) != 0;
    if (enAcquiert && isSansConges(*contexte.fiche))
        missing << programText(u"CAL51");
    else if (conges.CumulsBrutPrecedent != 0 && conges.AcquisPrecedent == 0 &&
             isBefore(debutAnneeConges(contexte, addDays(debutAnneeConges(contexte, mois), -1)),
                      embauche))
        missing << programText(u"CAL98");
    const DayNumber annee = pai.DonneDatesPeriode(0).debut;
    if (isBefore(annee, mois) && cumulDejaPaye(contexte, Cumul::Brut) == 0 &&
        !hasCotisationsPassees(contexte))
        missing << paieAImporter(std::max(annee, embauche),
                                 enAcquiert ? std::max(embauche, debutAnneeConges(contexte, mois))
                                            : 0);
    else if (const DayNumber depuis = brutManquantDepuis(contexte, mois)) {
        // What leave alone depends on can be typed in his record.
        FileOwner apart;
        const bool isTyped = !attendSonIndemnite(contexte) && !premierTrimestreDesConges(apart);
        missing << programText(isTyped ? u"CAL99" : u"CAL96").arg(FormateDate(depuis));
    }
    if (const QString pret = echeanceOubliee(contexte, mois); !pret.isEmpty())
        missing << pret;
    return missing.isEmpty() ? QString() : programText(u"CAL50").arg(missing.join(" ; "));
}

QString passeADonner(const F_RENSSAL& fiche, double brutConges)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    const DayNumber mois = pai.DonneMoisDePaie().debut;
    const auto& presence = fiche.FP_Societe_;
    const DayNumber embauche = presence.DateDEmbauche;
    if (embauche == 0 || !isBefore(embauche, mois) || !isPremierMois() ||
        (presence.DateDepart != 0 && isBefore(presence.DateDepart, mois)))
        return {};
    DonneesDePaie donnees;
    const bool enAcquiert = typeDeCategorie(fiche) != TypeCategorie::CadreDirigeant &&
                            fiche.FP_CodeCaisseDeCongesPayes == 0 &&
                            !parametresPaie().PP_DossierBTP;
    const DayNumber conges =
        enAcquiert ? std::max(embauche, debutAnneeConges(donnees.moisClotureConges(fiche), mois))
                   : 0;
    const DayNumber annee = pai.DonneDatesPeriode(0).debut;
    QStringList missing;
    if (enAcquiert && isSansConges(fiche))
        missing << programText(u"CAL51");
    if (isBefore(annee, mois))
        missing << paieAImporter(std::max(annee, embauche), conges);
    else if (conges != 0 && isBefore(conges, mois) && brutConges == 0)
        missing << programText(finitParUneIndemnite(donnees, fiche) ? u"CAL96" : u"CAL99")
                       .arg(FormateDate(conges));
    return missing.isEmpty() ? QString() : programText(u"CAL50").arg(missing.join(" ; "));
}

QStringList defautsDuPasse(ContexteEvaluation& contexte, Reprise reprise)
{
    QStringList faults;
    const double brut = cumulDejaPaye(contexte, Cumul::Brut);
    const ReductionPassee reduction = reductionPassee(contexte);
    const bool sansCumuls = brut == 0 && cumulDejaPaye(contexte, Cumul::HeuresRemunerees) == 0;
    if (hasCotisationsPassees(contexte)) {
        const QStringList cumuls = cumulsManquants(contexte);
        if (!cumuls.isEmpty() && !(sansCumuls && reprise == Reprise::EnCours))
            faults << programText(u"CAL54").arg(cumuls.join(", "));
        if (reduction.montant > 0)
            faults << programText(u"CAL55").arg(
                formatAmount(reduction.montant, contexte.decimales.montant));
        else if (reduction.montant == 0 && reduction.surBulletin &&
                 donneDroitALaReduction(contexte, brut))
            faults << programText(u"CAL56");
        else if (reduction.montant < 0 && oublieLaPartDeRetraite(contexte, reduction))
            faults << programText(u"CAL56R");
        if (const QStringList sans = cotisationsSansPasse(contexte); !sans.isEmpty())
            faults << programText(u"CAL107").arg(sans.join(", "));
        if (oublieSesHeuresSup(contexte))
            faults << programText(u"CAL108");
    } else if (brut != 0 && !hasGainsPasses(contexte) && reprise == Reprise::Faite &&
               !nARepriseQueDAnciensSejours(contexte)) {
        faults << programText(u"CAL53");
    }

    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const Periode annee{SocieteCourante->DonnePAI().DonneDatesPeriode(0).debut,
                        addDays(mois.debut, -1)};
    QStringList oublies;
    if (reprise == Reprise::Faite) {
        for (const DayNumber each : moisOublies(*contexte.fiche, annee))
            oublies << QLocale(QLocale::French).toString(toQDate(each), u"MMMM yyyy");
    }
    if (!oublies.isEmpty())
        faults << programText(u"CALMOR").arg(oublies.join(", "));
    if (const DayNumber conges = compteTropDeBrutConges(contexte, mois.debut))
        faults << programText(u"CALBCT").arg(FormateDate(conges));
    if (const DayNumber arret = reprise == Reprise::Faite
                                    ? oublieLeSalaireDUnArret(contexte, mois.debut)
                                    : DayNumber(0))
        faults << programText(u"CALBCA").arg(
            QLocale(QLocale::French).toString(toQDate(arret), u"MMMM yyyy"));
    const Byte etat = contexte.fiche->FP_Salaire_.EtaPaie;
    const auto ouvert = firstBulletin(contexte, mois.debut, isRepris);
    if (ouvert && ouvert->HA_Date <= mois.fin && etat != EtatPaie::Parti &&
        etat != EtatPaie::HorsPaie)
        faults << programText(u"CAL57").arg(FormateDate(ouvert->HA_Date));
    return faults;
}

DayNumber maintienSansArret(ContexteEvaluation& contexte)
{
    const DayNumber ici = premierJourRegleIci(*contexte.fiche);
    const F_RUB* maintien = rubriqueDuMaintien(*contexte.donnees);
    if (ici == 0 || !maintien)
        return 0;
    constexpr int months = 12;
    const int salarie = contexte.fiche->SA_No_Salarie;
    DayNumber dernier = 0;
    const auto lignes = contexte.donnees->file<F_HBNS>();
    PrepareCleHistoRubrique(*lignes, salarie, maintien->RU_Rubrique,
                            AjouteMois(DonneDebutDeMois(contexte.finPeriode), -months), 0);
    for (const F_HBNS& ligne : recordsOf(lignes, 1, &F_HBNS::SA_No_Salarie, &F_HBNS::HB_Rubrique)) {
        if (!isBefore(ligne.HB_Date, ici))
            break;
        if (ligne.HB_Montant > 0 &&
            !aUnArret(contexte, {DonneDebutDeMois(ligne.HB_Date), ligne.HB_Date}))
            dernier = ligne.HB_Date;
    }
    return dernier;
}

bool manqueDesCongesDAvant(ContexteEvaluation& contexte)
{
    const auto premier =
        firstBulletin(contexte, PremierJour, [](const F_HAFF& each) { return !isRepris(each); });
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    if (!premier || premier->HA_No_Cloture != 1 || embauche == 0 ||
        !isBefore(embauche, premier->HA_DebutPaiement))
        return false;
    // That of this month has the last day of all, as soon as an event is on it.
    const DemandeCumul clos{.periode = {PremierJour, addDays(DateSansFin, -1)},
                            .sansBulletinEnCours = true};
    const auto sum = [&](int cumul) {
        return UTILGA_CumulCumulPeriode(contexte.fichiers, *contexte.salarie, cumul, clos);
    };
    const double acquis = sum(Cumul::CongesAcquis) + sum(Cumul::CongesSupplementaires);
    const double eus =
        fiche.FP_Conges_.ResteAPrendre + fiche.FP_Conges_.AcquisEnCours + sum(Cumul::CongesPris);
    // A year's days are rounded up to a whole one.
    return eus < acquis + 1;
}

} // namespace ravo
