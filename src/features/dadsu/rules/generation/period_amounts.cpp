// The amounts of a period, and the rate of its accident insurance.
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "features/dadsu/rules/generation/generator.h"

namespace ravo {

namespace {

// The amounts that items declare, by their number in a set.
constexpr int baseBrute = 7;         // of Das
constexpr int avantageEnNature = 1;  // of Das2
constexpr int salaireDesConges = 15; // of Divers2: what the paid leave fund takes for his pay
constexpr int rappelDePaie = 17;     // of DadsuTemps, as those that follow
constexpr int baseApprentissage = 1;
constexpr int baseFormationCDD = 2;
constexpr int baseFormation = 3;
constexpr int contributionApprentissage = 20;

bool isBenefitInKind(const F_RUB& rubrique)
{
    return sensDuCumul(rubrique, Cumul::AvantagesEnNature) != 0 ||
           sensDeclare(rubrique, Declaration::Das2, avantageEnNature) != 0;
}

void noteBenefit(F_TDU_PERIODE& p, const F_RUB& rubrique)
{
    Byte* const kinds[] = {&p.Nourriture, &p.Logement, &p.Voiture, &p.OutilsNTIC, &p.AutreAvantage};
    if (rubrique.RU_das_avnat < std::size(kinds))
        *kinds[rubrique.RU_das_avnat] = 1;
}

// By the norm's professional status: established, or under a contract of public law.
bool isCivilServant(int statut)
{
    return (statut >= 52 && statut <= 54) || (statut >= 56 && statut <= 59);
}

void describeExpenses(F_TDU_PERIODE& p, const F_RENSSAL& fiche)
{
    const int modalite = fiche.FP_Fiscales_.EnCharge_.Modalite;
    p.FraisForfait = modalite & 1;
    p.FraisRembourses = modalite >> 1 & 1;
    p.FraisEmployeur = modalite >> 2 & 1;
    p.FraisAutres = fiche.FP_InfosDADSUBTP_.AutresRembour != 0;
}

} // namespace

void Generateur::giveAccidentRate(PeriodeComplete& complete, const Salarie& employee,
                                  const F_RENSSAL& fiche)
{
    F_TDU_PERIODE& p = complete.periode;
    constexpr double tauxInconnu = 99999;
    constexpr auto dirigeant = "07", regimeGeneral = "200";
    const auto& regime = fiche.FP_AutresDADSU_.EnRegBaseOblig ? fiche.FP_InfosDADSU_.RegimeBaseOblig
                                                              : fiche.FP_AutresDADSU_.CodeRisqueAT;
    // Directors have no accident insurance, and only the general scheme has these rates.
    if (p.StatutProfessionnel == dirigeant || regime.text().trimmed() != regimeGeneral)
        return;
    const int rank = fiche.FP_DAS_.Taux_AT;
    const F_ETA* site = establishment(fiche.FP_Etab_.Code);
    if (rank == 0 || !site || rank > int(site->ET_.AT_.size())) {
        p.SectionAT = "99";
        p.RisqueAT = "99999";
        p.TauxAT = tauxInconnu;
        return;
    }
    const TTarifAT& tarif = site->ET_.AT_[rank - 1];
    p.SectionAT = tarif.Section;
    p.RisqueAT = tarif.CodeRisque;
    p.BureauAT = tarif.CodeBureau;
    // Without one at his establishment, his payslips have that of the constants.
    double taux = tarif.Taux;
    for (const RubriqueDeclaree& item : rubriques_) {
        if (taux != 0 || item.rubrique.RU_DASRisque == 0)
            continue;
        if (const LignePayee* ligne =
                employee.paie.derniereLigne(item.rubrique.RU_Rubrique, complete.paie))
            taux = ligne->valeurs[std::size_t(Element::TauxPatronal)];
    }
    p.TauxAT = arrondi(taux, 4); // kept as a short real
}

void Generateur::sumAmounts(PeriodeComplete& complete, const Salarie& employee)
{
    F_TDU_PERIODE& p = complete.periode;
    const Periode& jours = complete.paie;
    sumItems(complete, employee);
    TotauxPeriode& totaux = complete.totaux;
    double fiscal = totaux.complementFiscal;
    for (const int cumul : cumuls_) {
        if (const int sens = sensNonDeduit(das_, cumul))
            fiscal += sens * employee.paie.cumul(cumul, jours);
    }
    p.BaseFiscale = fiscal;
    p.NetImposable = employee.paie.cumul(Cumul::NetImposable, jours) - totaux.aDeduire;
    p.HeuresChomage = std::int16_t(totaux.heuresChomage);
    const auto hours = [&](const std::array<TDefinitionHeures, 3>& cumuls) {
        return std::max(0.0, arrondi(sumOfCumuls(employee.paie, cumuls, jours)));
    };
    p.HeuresPayees = std::int16_t(hours(das_.D0_DefCode1200_));
    totaux.heuresTravaillees = sumOfCumuls(employee.paie, das_.D0_DefHeureAT_, jours);
    p.HeuresTravaillees = std::int16_t(std::max(0.0, arrondi(totaux.heuresTravaillees)));
    p.HeuresEffectives = std::int32_t(
        DADSU_Tronque(sumOfCumuls(employee.paie, das_.D0_DefHeuresEffectives_, jours) * 100));
    complete.annuels = {p.BaseFiscale,
                        p.BaseBrute,
                        p.BasePlafonnee,
                        p.BaseCSG,
                        p.BaseCRDS,
                        p.NetImposable,
                        p.FraisProfessionnels,
                        p.AvantagesNature,
                        double(p.HeuresPayees),
                        double(p.HeuresTravaillees),
                        totaux.heuresChomage};
    if (p.FraisProfessionnels > 0)
        describeExpenses(p, file<F_RENSSAL>());
    if (arrondi(p.BaseForfaitSocial) != 0)
        p.CodeForfaitSocial = "01";
    p.PreavisPaye = totaux.preavis > 0 ? "01" : "02";
}

// What the items of his payslips give.
void Generateur::sumItems(PeriodeComplete& complete, const Salarie& employee)
{
    F_TDU_PERIODE& p = complete.periode;
    const F_RENSSAL& fiche = file<F_RENSSAL>();
    const Periode& jours = complete.paie;
    const SituationPeriode situation{
        .genre = genre_,
        .retraitePublique = paysOrganisationOf(RetraitePublique, employee, jours),
        .fonctionnaire = isCivilServant(p.StatutProfessionnel.text().toInt()),
        .fondsCompensation = !fiche.FP_InfosDADSUBTP_.NoAffilFNC.isBlank(),
        .parti = fiche.FP_Societe_.DateDepart != 0};
    MontantsPeriode montants{p, {}};
    bool baseFound = false;
    for (const RubriqueDeclaree& item : rubriques_) {
        const F_RUB& rubrique = item.rubrique;
        const int code = rubrique.RU_Rubrique;
        if (!employee.paie.contient(code, jours))
            continue;
        item.add(montants, employee.paie, jours, situation);
        // Not by their cumul, which months paid by another program lack.
        if (const int sens = sensDuCumul(rubrique, Cumul::AvantagesEnNature))
            p.AvantagesNature +=
                sens * employee.paie.rubrique(code, Colonne::MontantSalarial, jours);
        if (const int sens = sensDeclare(rubrique, Declaration::Divers2, salaireDesConges)) {
            const LignePayee* last =
                employee.paie.derniereLigne(code, {declaree_.debut, jours.fin});
            montants.totaux.derniereLigne +=
                last ? sens * last->colonne(Colonne::MontantSalarial) : 0;
        }
        if (!item.isCotisation()) {
            if (isBenefitInKind(rubrique) &&
                employee.paie.rubrique(code, Colonne::MontantSalarial, jours) != 0)
                noteBenefit(p, rubrique);
            continue;
        }
        addTrainingBases(rubrique, employee, jours);
        if (!baseFound && sensDeclare(rubrique, Declaration::Das, baseBrute) > 0) {
            baseFound = true;
            p.NatureBase = rubrique.RU_NatureDeBaseDeCotisation ? "02" : "01";
        }
    }
    complete.totaux = montants.totaux;
}

// A contribution's base is also one of the establishment's, when that tax is due there.
void Generateur::addTrainingBases(const F_RUB& rubrique, const Salarie& employee,
                                  const Periode& jours)
{
    const ShortString<5>& code = file<F_RENSSAL>()->FP_Etab_.Code;
    const F_ETA* site = establishment(code);
    BasesEtablissement& bases = basesEtablissements_[code];
    const int item = rubrique.RU_Rubrique;
    const auto add = [&](double& total, int bit) {
        if (const int sens = sensDeclare(rubrique, Declaration::DadsuTemps, bit))
            total += sens * employee.paie.assietteDue(item, jours);
    };
    if (site && site->ET_AssujTaxeProf)
        add(bases.apprentissage, baseApprentissage);
    if (site && site->ET_AssujFormationProf) {
        add(bases.formationCDD, baseFormationCDD);
        add(bases.formation, baseFormation);
    }
    if (const int sens = sensDeclare(rubrique, Declaration::DadsuTemps, contributionApprentissage))
        bases.contributionApprentissage +=
            sens * employee.paie.rubrique(item, Colonne::MontantPatronal, jours);
}

// The indemnities that the norm asks for one by one.
void Generateur::sumOtherAmounts(PeriodeComplete& complete, const Salarie& employee)
{
    struct Nature {
        const char* code;
        Declaration declaration;
        int bit;
    };
    using enum Declaration;
    static constexpr Nature natures[] = {
        {"01", Divers, 6},   {"02", DadsuTemps, 4}, {"18", Divers, 3},     {"03", Divers, 11},
        {"04", Divers2, 25}, {"05", Divers, 8},     {"06", Divers, 9},     {"07", Divers, 10},
        {"11", Divers2, 26}, {"13", Divers2, 24},   {"14", DadsuTemps, 5}, {"15", DadsuTemps, 6},
        {"16", Divers2, 28}, {"17", Divers2, 29},   {"19", Divers, 7},     {"21", Divers2, 30}};
    const F_RENSSAL& fiche = file<F_RENSSAL>();
    for (const Nature& nature : natures) {
        double sum = 0;
        for (const RubriqueDeclaree& item : rubriques_) {
            if (item.rubrique.RU_type != RubriqueBrut)
                continue;
            int sens = sensDeclare(item.rubrique, nature.declaration, nature.bit);
            // Code 15 is subtracted through a mark of its own.
            if (std::string_view(nature.code) == "15")
                sens = std::max(sens, 0) - item.rubrique.RU_Divers_EnMoins.test(4);
            if (sens != 0)
                sum += sens * employee.paie.rubrique(item.rubrique.RU_Rubrique,
                                                     Colonne::MontantSalarial, complete.paie);
        }
        if (sum == 0)
            continue;
        F_TDU_MONTANT& montant = complete.montants.emplace_back();
        montant.Code = nature.code;
        montant.Montant = sum;
        if (std::string_view(nature.code) == "15")
            montant.Valeur = fiche.FP_Conges_.AcquisEnCours + fiche.FP_Conges_.ResteAPrendre;
    }
}

// What a monthly declaration tells of bonuses and of arrears.
void Generateur::sumBonuses(PeriodeComplete& complete, const Salarie& employee)
{
    constexpr int listePrimes = 507;
    struct Prime {
        double montant = 0;
        bool echue = false; // for the time before
    };
    std::map<std::pair<int, int>, Prime> bonuses;
    std::map<int, F_TDU_RAPPEL> arrears;
    for (const RubriqueDeclaree& item : rubriques_) {
        const F_RUB& rubrique = item.rubrique;
        const double sum = item.isCotisation()
                               ? 0
                               : employee.paie.rubrique(rubrique.RU_Rubrique,
                                                        Colonne::MontantSalarial, complete.paie);
        if (sum == 0)
            continue;
        if (rubrique.RU_TypeDePrimeVersee != 0) {
            const auto [prime, isNew] = bonuses.try_emplace(
                {rubrique.RU_TypeDePrimeVersee, rubrique.RU_PeriodiciteDeLaPrime});
            prime->second.montant += sum;
            if (isNew)
                prime->second.echue = rubrique.RU_PrimeVerseeATermeEchu == 1;
        }
        if (const int sens = sensDeclare(rubrique, Declaration::DadsuTemps, rappelDePaie)) {
            const Periode jours = employee.paie.joursPayes(rubrique.RU_Rubrique,
                                                           Colonne::MontantSalarial, complete.paie);
            F_TDU_RAPPEL& rappel = arrears[rubrique.RU_TypeDeRappelDePaie];
            rappel.Montant += sens * sum;
            rappel.Debut =
                rappel.Debut == 0 ? jours.debut : std::min(rappel.Debut.get(), jours.debut);
            rappel.Fin = std::max(rappel.Fin.get(), jours.fin);
        }
    }
    for (auto& [kind, rappel] : arrears) {
        rappel.Code = QString("0%1").arg(kind + 1);
        complete.rappels.push_back(rappel);
    }
    for (const auto& [kind, paid] : bonuses) {
        F_TDU_PRIME& prime = complete.primes.emplace_back();
        prime.Code = UGENUTIL_CodeListe(listePrimes, kind.first);
        prime.Montant = paid.montant;
        constexpr int periodique = 2;
        constexpr int months[] = {0, 1, 2, 3, 6, 12};
        if (kind.first != periodique || kind.second < 1 || kind.second >= int(std::size(months)))
            continue;
        // The whole periods of that length, from January, that hold the start of this one.
        const CalendarDate start = DateDepuisJour(complete.periode.Debut);
        const int length = months[kind.second];
        const int first = (length < 3 ? start.mois : (start.mois - 1) / length * length + 1) -
                          (paid.echue ? length : 0);
        const auto firstOf = [&](int month) {
            return month < 1 ? JourDepuisDate(1, month + 12, start.annee - 1)
                             : JourDepuisDate(1, month, start.annee);
        };
        prime.Debut = firstOf(first);
        prime.Fin = addDays(firstOf(first + length), -1);
    }
}

} // namespace ravo
