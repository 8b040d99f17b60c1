#include "core/payroll/training/declared_payroll.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/training/declaration_columns.h"

namespace ravo {

using namespace Declaration2483;

namespace {

// Whoever leaves on the last day is no longer there, unless he goes on the day after.
bool presentALaFin(const F_RENSSAL& personne, DayNumber fin)
{
    const TPresenceSociete presence = sejourDu(personne, fin).FP_Societe_;
    const DayNumber entree = presence.DateDEmbauche;
    const DayNumber sortie = presence.DateDepart;
    const DayNumber lendemain = addDays(fin, 1);
    return personne.FP_Societe_.DateDEmbauche == 0 ||
           (entree != 0 &&
            (sortie == 0 || isBefore(fin, sortie) || isBefore(sortie, entree) ||
             (sortie == fin && !presencesDe(personne, {lendemain, lendemain}).empty())));
}

// Whoever came back in the period has several. One who was paid after he left has the last.
std::vector<F_RENSSAL> sejoursDe(const F_RENSSAL& personne, const Periode& periode)
{
    std::vector<F_RENSSAL> siens = sejoursEntre(personne, periode);
    if (siens.empty())
        siens.push_back(ficheAuJour(personne, periode.fin));
    return siens;
}

// The payslips of one of his stays. The last one may be closed after his return.
HistoriqueDePaie::Filtre bulletinsDuSejour(const std::vector<F_RENSSAL>& sejours, std::size_t rang)
{
    return [&sejours, rang](const F_HAFF& bulletin) {
        const auto startsBy = [&](const F_RENSSAL& sejour) {
            return !isBefore(bulletin.HA_FinPaiement, sejour.FP_Societe_.DateDEmbauche);
        };
        return (rang == 0 || startsBy(sejours[rang])) &&
               (rang + 1 == sejours.size() || !startsBy(sejours[rang + 1]));
    };
}

int sensDansLaMasse(const F_RUB& rubrique)
{
    constexpr Byte dansLaMasse = 4;
    return rubrique.RU_type == 2                   ? 0
           : rubrique.RU_DasEnPlus2 & dansLaMasse  ? 1
           : rubrique.RU_DasEnMoins2 & dansLaMasse ? -1
                                                   : 0;
}

// Of those that pay training outside working time.
int sensDeLAllocation(const F_RUB& rubrique)
{
    constexpr int horsTempsDeTravail[] = {16, 17};
    const auto isMarquee = [&](const auto& ensemble) {
        return std::ranges::any_of(horsTempsDeTravail,
                                   [&](int membre) { return ensemble.test(membre); });
    };
    return isMarquee(rubrique.RU_AjouterAutres) - isMarquee(rubrique.RU_SoustraireAutres);
}

int sensDeLaFormationCDD(const F_RUB& rubrique)
{
    constexpr int baseFormationCDD = 2;
    return rubrique.RU_activite ? sensDeclare(rubrique, Declaration::DadsuTemps, baseFormationCDD)
                                : 0;
}

} // namespace

bool PaieDeclaree::readParametres()
{
    if (!ChargeParametresDAS(das_))
        return false;
    const auto keep = [](Rubriques& rubriques, const F_RUB& rubrique, int sens) {
        if (sens != 0)
            rubriques[rubrique.RU_Rubrique] = sens;
    };
    for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
        keep(masse_, rubrique, sensDansLaMasse(rubrique));
        keep(formationCDD_, rubrique, sensDeLaFormationCDD(rubrique));
        keep(allocations_, rubrique, sensDeLAllocation(rubrique));
    }
    horaire_ = valeurDeConstante("HORAISOC");
    smic_ = valeurDeConstante("SMIC");
    return true;
}

void PaieDeclaree::addSalarie(const F_SAL& salarie, FormationsDeclarees& formations)
{
    if (!LIRE_SAL(fichiers_, salarie.SA_No_Salarie, LireSal::Fiche))
        return;
    const F_RENSSAL personne = *fichiers_.add<F_RENSSAL>();
    const std::vector<F_RENSSAL> sejours = sejoursDe(personne, periode_);
    const int c = categorie(sejours.back().FP_FORM_CategorieDeclaration, sejours.back());
    const bool femme = personne.FP_Identite_.Civilite != 0;
    if (presentALaFin(personne, periode_.fin))
        ++(f_.*(femme ? femmes : hommes)[c]);
    if (estDeclare(personne, periode_))
        formations.compteSalarie(salarie, c, femme);

    paie_.read(salarie, periode_);
    gardeLaPaieDIci(paie_, personne);
    bool manque = false;
    for (std::size_t rang = 0; rang < sejours.size(); ++rang) {
        const Periode manquants = joursSansBulletin(sejours[rang], periode_);
        manque |= !isBefore(manquants.fin, manquants.debut);
        addSejour(sejours[rang], bulletinsDuSejour(sejours, rang));
    }
    sansBulletin_ += manque;
    f_.CER_NbHeuresAllocation += montants(allocations_, Element::Nombre);
    f_.CER_AllocationsFormationDIF += montants(allocations_, Element::MontantSalarial);
    f_.*heuresOuvertes[c] += difOuvert(salarie, personne);
}

double PaieDeclaree::montants(const Rubriques& rubriques, Element colonne,
                              const Filtre& filtre) const
{
    double total = 0;
    for (const auto& [rubrique, sens] : rubriques)
        total += sens * paie_.rubrique(rubrique, int(colonne), periode_, filtre);
    return total;
}

double PaieDeclaree::masse(const Filtre& filtre) const
{
    double masse = montants(masse_, Element::MontantSalarial, filtre);
    for (const BulletinPaye& bulletin : paie_.bulletins()) {
        if (!filtre(bulletin.affectation))
            continue;
        for (const auto& [numero, valeur] : bulletin.cumuls)
            masse += sensNonDeduit(*das_, numero) * valeur;
    }
    return masse;
}

void PaieDeclaree::addSejour(const F_RENSSAL& sejour, const Filtre& filtre)
{
    addSalaires(sejour, filtre);
    if (!formationCDD_.empty())
        addSalairesDesCDD(sejour, filtre);
}

void PaieDeclaree::addSalaires(const F_RENSSAL& sejour, const Filtre& filtre)
{
    const auto contrats = fichiers_.add<F_TAB>();
    QString code = "0";
    bool cdd = false;
    if (TABLE_ChercheCode(contrats, TypeTable::NatureContrat, sejour.FP_Contrat_.Nature)) {
        const QString declare = contrats->TA_CodeCerfa2483.text().trimmed().left(2);
        code = declare.isEmpty() ? code : declare;
        cdd = contrats->TA_NatureDeContrat == 1;
    }
    const auto parmi = [&](std::initializer_list<const char*> exclus) {
        return std::ranges::any_of(exclus, [&](const char* exclu) { return code == exclu; });
    };
    const double sienne = masse(filtre);
    // Without a contribution of its own that says who owes it.
    if (formationCDD_.empty() && cdd && !parmi({"1", "2", "5", "6", "7", "10"}))
        f_.CER_SalairesDesCDD += sienne;
    if (!parmi({"1", "2", "3", "10"}))
        f_.CER_MontantDesSalarairesVerses += sienne;
    masseTotale_ += sienne;

    const int numero = code.toInt();
    if ((numero >= 1 && numero <= 3) || (numero >= 5 && numero <= 11))
        return;
    const int emploi = sejour.FP_DAS_.Cipdz;
    if (emploi == 0 || emploi == 2)
        f_.CER_NbSalariesMensuelMoyen += effectif(sejour, filtre);
    else if (emploi == 1 || emploi == 3)
        intermittents_ += effectif(sejour, filtre);
}

// By the contribution that they owe. The payslips of another program have none: there it is owed by
// a fixed term whose kind is one of the standard plan's.
void PaieDeclaree::addSalairesDesCDD(const F_RENSSAL& sejour, const Filtre& filtre)
{
    const auto natures = fichiers_.add<F_TAB>();
    const bool known =
        TABLE_ChercheCode(natures, TypeTable::NatureContrat, sejour.FP_Contrat_.Nature);
    const QString bilan = known ? natures->TA_CodeBilanSocial.text().trimmed() : QString();
    if (bilan == "1" || bilan == "3")
        f_.CER_SalairesDesCDD +=
            masse([&](const F_HAFF& bulletin) { return filtre(bulletin) && isRepris(bulletin); });
    for (const auto& [rubrique, sens] : formationCDD_)
        f_.CER_SalairesDesCDD +=
            sens * paie_.assietteDue(rubrique, periode_, [&](const F_HAFF& bulletin) {
                return filtre(bulletin) && !isRepris(bulletin);
            });
}

// His part of a full-time employee over the period.
double PaieDeclaree::effectif(const F_RENSSAL& sejour, const Filtre& filtre)
{
    constexpr int tempsPartiel = 2;
    const TPresenceSociete& dates = sejour.FP_Societe_;
    if (dates.DateDEmbauche != 0 && !estPresent(dates, periode_))
        return 0;
    double base = 1;
    if (sejour.FP_DAS_.Cipdz == tempsPartiel) {
        const double collectif = horaireCollectif(sejour.FP_Etab_.Code);
        base = collectif == 0 ? 0 : heuresDuContrat(filtre) / collectif;
    }
    const DayNumber debut =
        isBefore(periode_.debut, dates.DateDEmbauche) ? dates.DateDEmbauche.get() : periode_.debut;
    const DayNumber fin = dates.DateDepart != 0 && isBefore(dates.DateDepart, periode_.fin)
                              ? dates.DateDepart.get()
                              : periode_.fin;
    const int jours = daysBetween(periode_.debut, periode_.fin);
    return jours <= 0 ? 0 : base * daysBetween(debut, fin) / jours;
}

// Those of the last month that the payslips pay.
double PaieDeclaree::heuresDuContrat(const Filtre& filtre) const
{
    double heures = 0;
    for (const BulletinPaye& bulletin : paie_.bulletins()) {
        if (!filtre(bulletin.affectation))
            continue;
        const CalendarDate date = DateDepuisJour(bulletin.affectation.HA_Date);
        heures =
            paie_.cumul(Cumul::HoraireContrat, periodOfMonths(date.mois, date.annee, 1), filtre);
    }
    return heures;
}

double PaieDeclaree::valeurDeConstante(const QString& code)
{
    return valeurDeLaSociete(donnees_, code, {periode_.fin, periode_.fin}).value_or(0);
}

double PaieDeclaree::horaireCollectif(const ShortString<5>& etablissement)
{
    const auto etablissements = fichiers_.add<F_ETA>();
    if (!ChercheEtablissement(etablissements, etablissement))
        return horaire_;
    const Operand& collectif = etablissements->ET_HeureCollectif;
    const double heures =
        collectif.isCode() ? valeurDeConstante(collectif.code().text()) : collectif.value();
    return heures != 0 ? heures : horaire_;
}

// What he has now, less what he has earned since the end of the period.
double PaieDeclaree::difOuvert(const F_SAL& salarie, const F_RENSSAL& personne)
{
    const double reste = personne.FP_DIF_.DIFResteAPrendre;
    const DayNumber fin = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    if (!isBefore(periode_.fin, fin))
        return reste;
    const Periode depuis{addDays(periode_.fin, 1), fin};
    paie_.read(salarie, depuis);
    return reste - paie_.cumul(Cumul::FormationAcquise, depuis) +
           paie_.cumul(Cumul::FormationPrise, depuis);
}

void PaieDeclaree::addIntermittents()
{
    constexpr int salairesMinimaux = 120;
    if (salairesMinimaux * smic_ * horaire_ <= masseTotale_)
        f_.CER_NbSalariesMensuelMoyen += intermittents_;
}

} // namespace ravo
