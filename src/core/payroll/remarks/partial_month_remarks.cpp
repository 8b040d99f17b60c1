#include "core/payroll/remarks/payslip_remark.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

struct PresenceDuMois {
    Periode mois, sien; // from his hiring to his departure
};

PresenceDuMois presenceDuMois(const BulletinCalcule& bulletin)
{
    const auto& presence = bulletin.fiche().FP_Societe_;
    const Periode mois{DonneDebutDeMois(bulletin.periode.debut),
                       DonneFinDeMois(bulletin.periode.debut)};
    const DayNumber depart = presence.DateDepart;
    return {mois,
            {std::max(mois.debut, presence.DateDEmbauche.get()),
             depart != 0 ? std::min(mois.fin, depart) : mois.fin}};
}

// The part of the month's salary that a hiring, a departure and absences take. Nothing for a
// payslip that another one of the month completes.
double partPerdue(const BulletinCalcule& bulletin, const PresenceDuMois& presence)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto& [mois, sien] = presence;
    if (sien.fin < sien.debut || bulletin.periode.debut > sien.debut ||
        bulletin.periode.fin < sien.fin)
        return 0;
    const bool whole = sien.debut == mois.debut && sien.fin == mois.fin;
    const double ailleurs = whole ? 0 : 1 - valueOf(contexte, "PART_OUVRE").value_or(1);
    const double salaire = CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel);
    if (bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Horaire || salaire <= 0 ||
        bulletin.value("ABS_RETENU") == 0)
        return ailleurs;
    // Benefits that come off a salary that is kept take nothing from it.
    const double absences = bulletin.value("ABS_SALAIR") - bulletin.value("HSC_PAYE") -
                            bulletin.value("IJ_BRUTES") - bulletin.value("MAINT_IJ");
    return std::clamp(ailleurs + absences / salaire, 0.0, 1.0);
}

// Of a month that he was there for in part, a car counts by the day, and a flat by a quarter for
// each week that began.
double partDeLAvantage(const PresenceDuMois& presence, const F_RUB& rubrique)
{
    constexpr int week = 7, weeksOfAMonth = 4;
    const auto& [mois, sien] = presence;
    const int days = daysBetween(sien.debut, sien.fin) + 1;
    const int weeks = std::min(weeksOfAMonth, (days + week - 1) / week);
    return rubrique.RU_Rubrique == Rubrique::Logement
               ? double(weeks) / weeksOfAMonth
               : double(days) / (daysBetween(mois.debut, mois.fin) + 1);
}

// What a whole month is worth when this amount is already that of a part. Nothing else tells that
// it was corrected: a car is worth whole euros a month, and a flat tenths of them, which a part of
// them hardly ever is.
std::optional<double> valeurDuMoisEntier(const F_RUB& rubrique, double montant, double part)
{
    const int decimals = rubrique.RU_Rubrique == Rubrique::Logement ? 1 : 0;
    const double whole = ArrondiDecimales(decimals, montant / part);
    if (part >= 1 || ArrondiDecimales(decimals, montant) == montant ||
        ArrondiDecimales(2, whole * part) != montant)
        return std::nullopt;
    return whole;
}

void remarkWholeBenefit(const BulletinCalcule& bulletin, const PresenceDuMois& presence,
                        const F_RUB& rubrique, double montant)
{
    constexpr double negligible = 1;
    const int decimals = bulletin.contexte.decimales.montant;
    const double part = partDeLAvantage(presence, rubrique);
    const double due = ArrondiDecimales(decimals, montant * part);
    if (montant - due >= negligible && !valeurDuMoisEntier(rubrique, montant, part))
        bulletin.say(formulaUses(rubrique.RU_Formule, Element::Base) ? u"CALAVB" : u"CALAVN",
                     rubrique.RU_Intitule.text(), formatAmount(montant, decimals),
                     QString::number(daysBetween(presence.sien.debut, presence.sien.fin) + 1),
                     formatAmount(due, decimals));
}

// Where it is taken back: the first of these lines that nothing else was typed on. Null when that
// was done.
const F_RUB* ligneDuTropPaye(const ContexteEvaluation& contexte)
{
    const F_RUB* libre = nullptr;
    for (const int code : {Rubrique::RappelDeSalaire, Rubrique::RemunerationVariable}) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const double montant = ligne ? ligne.valeur(Element::MontantSalarial).get() : 0;
        if (montant < 0)
            return nullptr;
        if (!libre && montant == 0)
            libre = rubrique;
    }
    return libre;
}

// What is kept from month to month, or given by his model, is paid whole. A bonus that is a part of
// the pay goes with the days that earn it.
class PrimesEntieres {
public:
    PrimesEntieres(const BulletinCalcule& bulletin, const PresenceDuMois& presence, double perdue)
        : bulletin_(bulletin), contexte_(bulletin.contexte), presence_(presence), perdue_(perdue),
          modele_(contexte_.donnees->modele(bulletin.fiche().FP_Salaire_.BulletinModele))
    {
    }

    void add(const F_RUB& rubrique)
    {
        const LigneBulletin ligne(*contexte_.bulletin, rubrique);
        if (rubrique.RU_type != RubriqueBrut || !rubrique.RU_gain ||
            rubrique.RU_CodeMemo.text() != memoPrime || !ligne.estActive() ||
            estPayeeAuDepart(rubrique))
            return;
        const double montant = ligne.valeur(element);
        const bool isInKind = sensDuCumul(rubrique, Cumul::AvantagesEnNature) != 0;
        if (!isKept(rubrique, ligne, isInKind) || montant <= 0)
            return;
        if (isInKind)
            return remarkWholeBenefit(bulletin_, presence_, rubrique, montant);
        primes_ << QString("%1 (%2)").arg(rubrique.RU_Intitule.text(),
                                          formatAmount(montant, contexte_.decimales.montant));
        total_ += montant;
        haveBase_ &= formulaUses(rubrique.RU_Formule, Element::Base);
    }

    void say() const
    {
        constexpr double negligible = 1;
        const int decimals = contexte_.decimales.montant;
        const double enTrop = ArrondiDecimales(decimals, total_ * perdue_);
        if (enTrop < negligible)
            return;
        const QString paye = formatAmount(100 * (1 - perdue_));
        if (isAsked_ && haveBase_)
            bulletin_.say(u"CALPRB", paye, primes_.join(", "));
        else if (const F_RUB* libre = ligneDuTropPaye(contexte_)) {
            if (libre->RU_Rubrique == Rubrique::RappelDeSalaire)
                bulletin_.demandeUnRappel(-enTrop);
            bulletin_.say(isAsked_ ? u"CALPRD" : u"CALPRM", paye, primes_.join(", "),
                          formatAmount(-enTrop, decimals), libre->RU_Intitule.text());
        }
    }

private:
    static constexpr Element element = Element::MontantSalarial;

    bool isKept(const F_RUB& rubrique, const LigneBulletin& ligne, bool isInKind)
    {
        const Operand& tape = ligne.operande(element);
        if (!tape.isEntered()) {
            const Operand* duModele =
                modele_ ? operandeDeModele(modele_->lignes, rubrique, element) : nullptr;
            return duModele && duModele->isTyped();
        }
        const bool arrives = presence_.sien.debut != presence_.mois.debut;
        return operandeDeRubrique(rubrique, element).flags & IndicateurElement::Conserve &&
               !tape.isCode() &&
               ((isInKind && arrives) || isWhole(rubrique.RU_Rubrique, ligne.valeur(element)));
    }

    // Somebody may have lowered it already, by about the part of the month that is lost. Of a first
    // payslip, he alone knows.
    bool isWhole(int rubrique, double montant)
    {
        if (!paie_)
            paie_.emplace().readEarlier(
                *contexte_.salarie,
                {AjouteMois(bulletin_.periode.debut, -2), addDays(bulletin_.periode.debut, -1)});
        const auto bulletins = paie_->bulletins();
        if (bulletins.empty())
            return isAsked_ = true;
        const LignePayee* ligne = bulletins.back().ligne(rubrique);
        const double avant = ligne ? ligne->valeurs[std::size_t(element)] : 0;
        return avant > 0 && montant > avant * (1 - perdue_ / 2);
    }

    const BulletinCalcule& bulletin_;
    ContexteEvaluation& contexte_;
    const PresenceDuMois& presence_;
    const double perdue_;
    const DonneesDePaie::Modele* const modele_;
    std::optional<HistoriqueDePaie> paie_; // read when a bonus needs it
    QStringList primes_;
    double total_ = 0;
    bool isAsked_ = false;
    bool haveBase_ = true;
};

} // namespace

// Whoever arrived last month has a whole month of his car now, and the part that was typed then is
// kept.
void remarkBenefitOfTheArrival(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const DayNumber embauche = bulletin.fiche().FP_Societe_.DateDEmbauche;
    const DayNumber veille = addDays(DonneDebutDeMois(bulletin.periode.debut), -1);
    const Periode arrivee{DonneDebutDeMois(veille), veille};
    if (embauche <= arrivee.debut || embauche > arrivee.fin ||
        CALCCST_LitValeurCumul(contexte, Cumul::AvantagesEnNature) == 0)
        return;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (sensDuCumul(*rubrique, Cumul::AvantagesEnNature) == 0 || !ligne.estActive() ||
            !ligne.operande(Element::MontantSalarial).isEntered())
            continue;
        const double montant = ligne.valeur(Element::MontantSalarial);
        const double part = partDeLAvantage({arrivee, {embauche, veille}}, *rubrique);
        if (const auto whole = valeurDuMoisEntier(*rubrique, montant, part))
            bulletin.say(u"CALAVE", rubrique->RU_Intitule.text(), formatAmount(montant),
                         formatAmount(*whole));
    }
}

void remarkWholeBonuses(const BulletinCalcule& bulletin)
{
    constexpr double aDay = 1 / 26.0;
    const PresenceDuMois presence = presenceDuMois(bulletin);
    const double perdue = partPerdue(bulletin, presence);
    if (perdue < aDay)
        return;
    PrimesEntieres primes(bulletin, presence, perdue);
    for (const F_RUB* rubrique : bulletin.contexte.donnees->rubriquesActives())
        primes.add(*rubrique);
    primes.say();
}

} // namespace ravo
