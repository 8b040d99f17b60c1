#include "core/payroll/selection/generator_fields.h"

#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/letter_head.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/criteria.h"
#include "core/payroll/employees/fund_slots.h"
#include "core/payroll/employees/period_value.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"

#include <QScopedValueRollback>

#include <bitset>
#include <map>

namespace ravo {

std::function<std::optional<int>(int identifiant)> HistoriqueDuChampGA;

namespace {

enum Groupe {
    Organisations = 2,
    Etablissements = 4,
    Conventions = 6,
    Tables = 7,
    Constantes = 12,
    Enfants = 13,
    AutresEmployeurs = 14,
    Ventilations = 22,
    Diplomes = 23,
    Rubriques = 24,
    Permis = 27,
    Modeles = 28,
    Calcules = 102,
    Noms = 152,
    CoutsDeFormation = 161,
    Banques = 244,
};

constexpr int champValeurConstante = 254;
constexpr int champPresenceRubrique = 200;
constexpr int champEstFrancais = 200;
constexpr int champCodeNationalite = 106;
constexpr int premierElement = 240;

ValeurGA valueOf(ValueRef field)
{
    return {field.number(), field.text()};
}

// A search that misses stops on somebody else's record.
void searchOrClear(const RecordFile& file, int index = 1)
{
    if (!found(SCHERCHER(file, index)))
        SVIDER(file);
}

template <DictionaryRecord R>
void standOnSubRecord(TBaseF& set, const F_SAL& salarie, int rank)
{
    PoseCleSalarieOrdre(*set.add<R>(), salarie.SA_Matricule, rank);
    searchOrClear(set.add<R>());
}

void standOnBreakdown(const File<F_VAN>& ventilations, const F_SAL& salarie, int rank)
{
    PrepareCleVentilation(ventilations, GenreVentilation::Salarie, salarie.SA_Matricule, 0, 0, "");
    for ([[maybe_unused]] const F_VAN& line :
         recordsOf(ventilations, 1, &F_VAN::VA_Ventilation, &F_VAN::VA_CptGeneraux)) {
        if (--rank == 0)
            return;
    }
    SVIDER(ventilations);
}

// The titles of the employee's codes, each with its type of code table.
int tableDuChamp(const ChampGA& champ, const OptionsGA& options)
{
    static const std::map<int, int> types{{champCodeNationalite, TypeTable::Nationalite},
                                          {111, TypeTable::MotifDepart},
                                          {112, TypeTable::NatureContrat},
                                          {113, TypeTable::TypeEntree},
                                          {116, TypeTable::Nationalite},
                                          {123, TypeTable::FonctionEntreprise},
                                          {127, TypeTable::Pays},
                                          {champEstFrancais, TypeTable::Nationalite}};
    const auto type = types.find(champ.numero);
    return type == types.end() ? options.occurrence() : type->second;
}

// The employee's code in a type of code table.
QString codeInTable(const F_RENSSAL& fiche, int type)
{
    switch (type) {
    case TypeTable::MotifDepart:
        return fiche.FP_Societe_.MotifDepart;
    case TypeTable::NatureContrat:
        return fiche.FP_Contrat_.Nature;
    case TypeTable::TypeEntree:
        return fiche.FP_Etab_.TypeDEntree;
    case TypeTable::Nationalite:
        return QString::number(fiche.FP_.Nation).rightJustified(3);
    case TypeTable::FonctionEntreprise:
        return fiche.FP_CodeFctEntreprise;
    case TypeTable::Pays:
        return fiche.FP_CodePays;
    default:
        return {};
    }
}

DemandeCumul periodOf(FileOwner& files, const OptionsGA& options, ReferencePeriode reference)
{
    if (options.periode == OptionsGA::Dates)
        return {.periode = {options.debut, options.fin}};
    if (options.periode < OptionsGA::Mois || options.periode > OptionsGA::Annee)
        return {.selecteur = SelecteurPeriode::Bulletin};
    DescripteurPeriode periode{options.periode, options.numeroPeriode, options.anneesAvant};
    UTILGA_CalculeBornesPeriode(files, periode, reference);
    return {.periode = periode.bornes};
}

} // namespace

int colonneDeRubrique(int numero)
{
    if (isBySide(numero))
        return int(numero < premierMontantGA + 2 ? Element::MontantSalarial
                                                 : Element::MontantPatronal);
    return numero < ColonneRubrique::Plafond ? numero - premierElement : numero;
}

bool showItsRubrique(int numero, const F_RUB& item)
{
    const bool gain = (numero - premierMontantGA) % 2 == 0;
    const bool ofEmployer = numero >= premierMontantGA + 2;
    return !isBySide(numero) ||
           (bool(item.RU_gain) == gain && (!ofEmployer || item.RU_type == RubriqueCotisation));
}

void GeneratorFields::setEmployee(const F_SAL& salarie, const FiltreAffectation& bulletins)
{
    salarie_ = salarie;
    bulletins_ = bulletins;
    *files_.files().add<F_SAL>() = salarie;
    alreadyRead_ = 0;
}

void GeneratorFields::read(int mode)
{
    if (const int missing = mode & ~alreadyRead_)
        LIRE_SAL(files_.files(), salarie_.SA_No_Salarie, missing);
    alreadyRead_ |= mode;
}

void GeneratorFields::standOnRecord(const ChampGA& champ, const OptionsGA& options)
{
    TBaseF& set = files_.files();
    const F_RENSSAL& fiche = *set.add<F_RENSSAL>();
    const int rank = std::max(options.occurrence(), 1);
    switch (champ.groupe) {
    case Organisations: {
        const int genre = genreDAffectation(champ) != 0 ? genreDAffectation(champ) : rank;
        PrepareCleOrganisation(set.add<F_ORG>(), genre - 1, valeurDuCritere(salarie_, genre));
        return searchOrClear(set.add<F_ORG>());
    }
    case Etablissements:
        PrepareCleEtablissement(set.add<F_ETA>(), salarie_.ET_Etablissement);
        return searchOrClear(set.add<F_ETA>());
    case Conventions:
        PrepareCleConvention(set.add<F_COL>(), fiche.FP_Affectation2_Convention.Convention);
        return searchOrClear(set.add<F_COL>());
    case Tables: {
        const int type = tableDuChamp(champ, options);
        TABLE_PrepareCle(set.add<F_TAB>(), type, codeInTable(fiche, type));
        return searchOrClear(set.add<F_TAB>());
    }
    case Modeles:
        PrepareCleBulletinModele(set.add<F_BMOD>(), salarie_.SA_Bulletin);
        return searchOrClear(set.add<F_BMOD>());
    case Constantes:
        BSEL_D_PoseCleConstante(set.add<F_CST>(), options.code(), 0);
        if (!hasRecord(SCHERCHER(set.add<F_CST>(), 1)) ||
            set.add<F_CST>()->CT_Code != FixedText<10>(options.code()))
            SVIDER(set.add<F_CST>());
        return;
    case Rubriques:
        PrepareCleRubrique(set.add<F_RUB>(), options.occurrence());
        return searchOrClear(set.add<F_RUB>(), 2);
    case Enfants:
        return standOnSubRecord<F_ENF>(set, salarie_, rank);
    case AutresEmployeurs:
        return standOnSubRecord<F_MUL>(set, salarie_, rank);
    case Diplomes:
        return standOnSubRecord<F_DIP>(set, salarie_, rank);
    case Permis:
        return standOnSubRecord<F_PER>(set, salarie_, rank);
    case Ventilations:
        return standOnBreakdown(set.add<F_VAN>(), salarie_, rank);
    default:
        return;
    }
}

DemandeCumul GeneratorFields::sumOver(const OptionsGA& options, ReferencePeriode reference)
{
    DemandeCumul demande = periodOf(files_, options, reference);
    demande.filtre = bulletins_;
    return demande;
}

ValeurGA GeneratorFields::constantValue(const OptionsGA& options)
{
    read(LireSal::Tout);
    const F_CST constante = *files_.files().add<F_CST>();
    const DemandeCumul demande = sumOver(options, ReferencePeriode::Constante);
    if (constante.CT_TypeCst == ConstanteCumul)
        return {UTILGA_CumulCumulPeriode(files_, salarie_, constante.CT_Operande1, demande)};

    ContexteEvaluation contexte(files_);
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    contexte.debutPeriode = mois.debut;
    contexte.dateDePaie = contexte.finPeriode = mois.fin;
    const std::optional<double> value =
        valeurSurPeriode(contexte, salarie_, Operand::ofCode(options.code()), demande);
    return {
        .nombre = value.value_or(0), .inconnue = !value, .estUneDate = contexte.valeurEstUneDate};
}

double GeneratorFields::itemValue(int numero, const OptionsGA& options)
{
    read(LireSal::Bulletin);
    const int rubrique = options.occurrence();
    if (numero == champPresenceRubrique) {
        // The two "active" bytes of the line come first, and are all that a condition can see.
        const Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(files_);
        const F_BNSSAL* gain = bulletin.LireLigne<F_BNSSAL>(rubrique);
        const F_COTSAL* cotisation = bulletin.LireLigne<F_COTSAL>(rubrique);
        return (gain && gain->RB_Rub_.Sal_Active) || (cotisation && cotisation->CB_Rub_.Sal_Active);
    }
    if (!showItsRubrique(numero, *files_.files().add<F_RUB>()))
        return 0;
    return UTILGA_CumulRubriquePeriode(files_, salarie_, rubrique, colonneDeRubrique(numero),
                                       sumOver(options, ReferencePeriode::Rubrique));
}

// Of the sessions that begin in the period, or of all of them when there is none. The second ten
// fields are the deductible part.
double GeneratorFields::trainingCost(int numero, const OptionsGA& options)
{
    const Periode jours = periodOf(files_, options, ReferencePeriode::AnneeDePaie).periode;
    const auto counts = [&](const F_FORMATION& session) {
        return jours.debut == 0 ||
               (session.FO_DateDebut >= jours.debut && session.FO_DateDebut <= jours.fin);
    };
    double cost = 0;
    for (const Inscription& each : inscriptionsDe(salarie_.SA_Matricule, counts))
        cost += TActualisationCout::CoutParticipant(each.fiche, (numero - 1) / 10 % 2 != 0);
    return cost;
}

// 101 to 122 are the zones of the first account, 131 to 152 those of the second.
ValeurGA GeneratorFields::bankValue(int numero)
{
    const int account = numero > 130 ? 1 : 0;
    const File<F_RENSSAL> fiche = files_.files().add<F_RENSSAL>();
    TRib rib = fiche->FP_Banque_.Sal_[account];
    TRibCFONB cfonb = fiche->FP_Banque._CFONB_[account];
    TIBANClass compte(rib, cfonb);
    compte.ChargeCodePays(files_);
    compte.DecomposeIBAN();
    return valueOf(compte.DonneZone(numero - 100 - 30 * account));
}

ValeurGA GeneratorFields::computedValue(int numero)
{
    enum {
        EstUneFemme = 1,
        Age = 2,
        MoisDePresence = 3,
        EtatDePaie = 5,
        RetraiteDuBTP,
        FraisPrisEnCharge,
        Memo,
        RattachementsAuxCaisses,
        RaisonSociale,
        DateDuJour,
        PresenceEnMots,
        FaitA
    };
    const F_RENSSAL& fiche = *files_.files().add<F_RENSSAL>();
    if (numero == EstUneFemme)
        return {fiche.FP_Identite_.Civilite != 0 ? 1.0 : 0.0};
    if (numero == EtatDePaie)
        return {double(fiche.FP_Salaire_.EtaPaie)};
    if (numero == MoisDePresence)
        return {double(monthsPresent())};
    if (numero == Memo)
        return {0, salarie_.SA_Memo.text()};
    if (numero == RattachementsAuxCaisses)
        return {0, designationsDesRattachements(fiche)};
    if (numero == RaisonSociale)
        return {0, parametresSociete().PS_Raison.text()};
    if (numero == DateDuJour)
        return {double(DonneDateDuJour())};
    if (numero == PresenceEnMots)
        return {0, presenceEnMots(fiche)};
    if (numero == FaitA) {
        const File<F_ETA> site = files_.files().add<F_ETA>();
        PrepareCleEtablissement(site, salarie_.ET_Etablissement);
        return {0, found(SCHERCHER(site, 1)) ? faitA(site->ET_Adr.Commune) : faitA({})};
    }
    if (numero == RetraiteDuBTP)
        return {0, namesOfBits(fiche.FP_BTPCaisseRetComplementaire, 1708)};
    if (numero == FraisPrisEnCharge)
        return {0, namesOfBits(fiche.FP_Fiscales_.EnCharge_.Modalite, 1719)};
    if (numero != Age || fiche.FP_Naissance_.Date == 0)
        return {};
    const CalendarDate naissance = DateDepuisJour(fiche.FP_Naissance_.Date);
    const F_PAI& pai = parametresPaie();
    return {double(pai.PP_AnneeEnCours - naissance.annee - (pai.PP_MoisEnCours < naissance.mois))};
}

// The months of the payroll year up to the current one in which he was paid, and that one unless he
// is dormant or no longer there.
int GeneratorFields::monthsPresent()
{
    const F_PAI& pai = parametresPaie();
    const int premier = SocieteCourante->DonnePAI().DonneDebutAnnee();
    const int annee = pai.PP_AnneeEnCours - (pai.PP_MoisEnCours < premier);
    const DayNumber debut = JourDepuisDate(1, premier, annee);
    const auto [ouverture, fin] = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const F_RENSSAL& fiche = *files_.files().add<F_RENSSAL>();
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    std::bitset<13> months;
    months[pai.PP_MoisEnCours] = !fiche.FP_Etab_.MiseEnSommeil &&
                                 (depart == 0 || !isBefore(depart, ouverture)) &&
                                 !isBefore(fin, fiche.FP_Societe_.DateDEmbauche);

    const File<F_HAFF> paid = files_.files().add<F_HAFF>();
    PrepareCleHistoAffectation(paid, salarie_.SA_No_Salarie, debut, 0);
    for (const F_HAFF& payslip : recordsOf(paid, 1, &F_HAFF::SA_No_Salarie)) {
        if (payslip.HA_Date > fin)
            break;
        months.set(DateDepuisJour(payslip.HA_Date).mois);
    }
    return int(months.count());
}

// 1 is the name at birth and 2 the one that he bears by marriage.
ValeurGA GeneratorFields::nameValue(int numero)
{
    const auto& identite = files_.files().add<F_RENSSAL>()->FP_Identite_;
    return {0, estUnNomDUsage(identite) == (numero == 1) ? identite.NomJeuneFille.text()
                                                         : identite.Nom.text()};
}

std::optional<ValeurGA> GeneratorFields::balance(const ChampGA& champ)
{
    using namespace GroupeGA;
    const bool isTraining = champ.groupe == Affectation && champ.numero == formationRestante;
    const bool isRest = champ.groupe == Conges && champ.numero == reposRestant;
    const bool isLeave =
        champ.groupe == Conges && (champ.numero == congesRestants || champ.numero == congesEnCours);
    if (!isTraining && !isRest && !isLeave)
        return std::nullopt;
    read(LireSal::Fiche | LireSal::Cumuls);
    const F_RENSSAL& fiche = *files_.files().add<F_RENSSAL>();
    const Class_CumulSalarie& cumuls = Get_PCumulSalarie(files_);
    if (isTraining)
        return ValeurGA{formationDue(fiche, cumuls)};
    if (isRest)
        return ValeurGA{reposDu(fiche, cumuls)};
    if (fiche.FP_CodeCaisseDeCongesPayes != 0) // which counts his days
        return ValeurGA{.inconnue = true};
    const SoldeConges solde = sansAvance(soldeDesConges(fiche, cumuls));
    return ValeurGA{
        ArrondiDecimales(2, champ.numero == congesRestants ? solde.restants : solde.enCours)};
}

// A field that has a history may be wanted as it was on a day; the values that a change ended held
// through its date.
ValeurGA GeneratorFields::value(const ChampGA& champ, const OptionsGA& options)
{
    const DayNumber jour = options.occurrence();
    const std::optional<int> type =
        jour != 0 && HistoriqueDuChampGA ? HistoriqueDuChampGA(champ.identifiant) : std::nullopt;
    if (!type)
        return currentValue(champ, options);
    read(LireSal::Fiche);
    F_RENSSAL& fiche = *files_.files().add<F_RENSSAL>();
    const QScopedValueRollback<F_RENSSAL> today(fiche);
    HST_RestaureALaDate(files_, fiche, jour - 1, EnsembleHistoriques().set(*type));
    return valueOf(standardField(files_, champ.groupe, champ.numero).value_or(ValueRef()));
}

ValeurGA GeneratorFields::currentValue(const ChampGA& champ, const OptionsGA& options)
{
    // Over periods the copy holds where the employee worked then, and his record where he is now.
    const int genre = genreDAffectation(champ);
    if (genre != 0 && (champ.groupe != Organisations || champ.numero < 110))
        return {0, valeurDuCritere(salarie_, genre)};

    if (const std::optional<ValeurGA> solde = balance(champ))
        return *solde;
    read(LireSal::Fiche);
    standOnRecord(champ, options);
    if (champ.groupe == Tables) {
        const F_TAB& table = *files_.files().add<F_TAB>();
        if (champ.numero == champEstFrancais)
            return {table.TA_CodeBilanSocial == "L" ? 1.0 : 0.0};
        if (champ.numero >= champCodeNationalite)
            return {0, champ.numero == champCodeNationalite ? table.TA_Code.text().trimmed()
                                                            : table.TA_Intitule.text()};
    }
    if (champ.groupe == Constantes && champ.numero == champValeurConstante)
        return constantValue(options);
    if (champ.groupe == Rubriques &&
        (champ.numero == champPresenceRubrique || champ.numero >= premierMontantGA))
        return {itemValue(champ.numero, options)};
    if (champ.groupe == CoutsDeFormation)
        return {trainingCost(champ.numero, options)};
    if (champ.groupe == Banques)
        return bankValue(champ.numero);
    if (champ.groupe == Calcules)
        return computedValue(champ.numero);
    if (champ.groupe == Noms)
        return nameValue(champ.numero);
    ValeurGA value =
        valueOf(standardField(files_, champ.groupe, champ.numero).value_or(ValueRef()));
    // Some codes are stored as numbers.
    if (champ.type == TypeValeurGA::Chaine && value.nombre != 0)
        value.texte = QString::number(value.nombre);
    return value;
}

} // namespace ravo
