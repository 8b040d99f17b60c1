// The order of a generation: who is declared, and what each kind of declaration holds.
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/documents/paid_items.h"
#include "core/payroll/employees/criteria.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/staff/provident.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/dadsu/rules/generation/generator.h"
#include "features/dadsu/rules/records/F_TDU_ETABLISSEMENT.h"
#include "features/dadsu/rules/records/F_TDU_MASQUES.h"
#include "features/dadsu/rules/records/F_TDU_RECAP.h"

#include <QTime>

namespace ravo {
namespace {

constexpr int joursDeReference = 42;

// How many days after the declared period a payslip may still pay for it.
constexpr int joursDecales = 62;

// Of the farm workers, and of the others when both are declared.
constexpr std::array fractions{"12", "22"};

bool holdsEmployees(Byte genre)
{
    return genre != GenreDADSU::Neant && genre != GenreDADSU::Honoraires &&
           genre <= GenreDADSU::Assurances;
}

bool holdsFees(Byte genre)
{
    return genre == GenreDADSU::Complete || genre == GenreDADSU::TDS ||
           genre == GenreDADSU::Honoraires || genre == GenreDADSU::Mensuelle;
}

} // namespace

Byte DADSU_TypeDeclaration(int choix, FamilleDADSU famille)
{
    if (famille != FamilleDADSU::Annuelle)
        return famille == FamilleDADSU::Mensuelle ? GenreDADSU::Mensuelle : GenreDADSU::Assurances;
    static const std::map<int, Byte> genres = {
        {1, GenreDADSU::TDS},      {2, GenreDADSU::Institutions}, {3, GenreDADSU::Conges},
        {5, GenreDADSU::Retraite}, {6, GenreDADSU::Prevoyance},   {11, GenreDADSU::Honoraires}};
    return genres.contains(choix) ? genres.at(choix) : Byte(GenreDADSU::Complete);
}

DayNumber DADSU_DateReference(DayNumber date, int jours)
{
    const CalendarDate day = DateDepuisJour(addDays(date, jours - 1));
    return JourDepuisDate(0, day.mois, day.annee);
}

QString UGENUTIL_CodeListe(int table, int rang, int longueur)
{
    return LibelleCodeTable(table, rang + 1).left(longueur);
}

QString enCapitales(const QString& texte)
{
    return foldText(texte);
}

double arrondi(double valeur, int decimales)
{
    return ArrondiDecimales(decimales, valeur);
}

double DADSU_Tronque(double valeur)
{
    return std::trunc(arrondi(valeur, 6));
}

Generateur::Generateur(const TParamGenerationDADSU& parametres, const BaseDADSU& base)
    : parametres_(parametres), base_(base), declaree_{parametres.debut, parametres.fin}
{
}

int Generateur::generate()
{
    const ReadGuard reads;
    SocieteCourante->ChargeParametres();
    try {
        Transaction transaction(base_.bases());
        if (parametres_.declaration != 0)
            completeExisting();
        else
            generateNew();
        if (reads.failed())
            return CodeGeneration::SalariesIllisibles;
        if (silent())
            return 0;
        return transaction.commit() ? 0 : CodeGeneration::EcritureRefusee;
    } catch (const EchecGeneration& failure) {
        return failure.code;
    }
}

void Generateur::generateNew()
{
    genre_ = DADSU_TypeDeclaration(parametres_.choix, parametres_.famille);
    const bool twoGroups = genre_ == GenreDADSU::Complete || genre_ == GenreDADSU::TDS;
    if (parametres_.sousType == sousTypeNeant)
        genre_ = GenreDADSU::Neant;
    reference_ = DADSU_DateReference(declaree_.fin, joursDeReference);
    readRules();

    // Farm workers go into a declaration of their own, so there may be a second pass.
    filtreGroupe_ = twoGroups && genre_ != GenreDADSU::Neant && !silent();
    for (bool again = true; again;) {
        autreGroupe_ = false;
        rencontres_.clear();
        avecSalaries_.clear();
        basesEtablissements_.clear();
        if (!silent()) {
            createDeclaration();
            writeCodeMasks();
            writeHeading();
        }
        if (holdsEmployees(genre_) && parametres_.avecSalaires) {
            walkEmployees([this](Salarie& employee) {
                if (!secondePasse_)
                    reportMissingPay(employee);
                if (!isDeclared(employee))
                    return;
                if (filtreGroupe_) {
                    const int group = groupOf(employee);
                    groupe_ = groupe_ == 0 ? group : groupe_;
                    if (group != groupe_) {
                        autreGroupe_ = true;
                        return;
                    }
                }
                declareEmployee(employee);
            });
        }
        if (!silent()) {
            if (holdsFees(genre_) && parametres_.avecHonoraires && !secondePasse_)
                writeFees();
            writeEstablishments();
            if (autreGroupe_ || secondePasse_) {
                entete_.Fraction = fractions[groupe_ - 1];
                const auto entetes = work<F_TDU_ENTETE>();
                *entetes = entete_;
                if (!written(SMODIFIER(entetes)))
                    throw EchecGeneration{CodeGeneration::EcritureRefusee};
            }
        }
        again = autreGroupe_ && !std::exchange(secondePasse_, true);
        groupe_ = groupe_ == 1 ? 2 : 1;
    }
}

void Generateur::readRules()
{
    const auto das = file<F_DAS0>();
    if (!ChargeParametresDAS(das))
        throw EchecGeneration{CodeGeneration::EcritureRefusee};
    das_ = das;
    for (const F_RUB& rubrique : records(file<F_RUB>(), 2))
        rubriques_.emplace_back(rubrique);
    for (const F_PREVOYANCE& contrat : records(file<F_PREVOYANCE>(), 1))
        contrats_.push_back(contrat);
    for (const F_CST& constante : records(file<F_CST>(), 2)) {
        if (constante.CT_TypeCst == ConstanteCumul)
            cumuls_.push_back(constante.CT_Operande1);
    }
}

bool Generateur::openExisting()
{
    const auto declarations = work<F_TDU_DECLARATION>();
    const auto entetes = work<F_TDU_ENTETE>();
    PrepareCleDeclarationDADSU(declarations, parametres_.declaration);
    const bool known = found(SCHERCHER(declarations, 1));
    PrepareCleEnteteDADSU(entetes, parametres_.declaration);
    if (!known || !found(SCHERCHER(entetes, 1)))
        return false;
    declaration_ = declarations;
    entete_ = entetes;
    genre_ = declaration_.Genre;
    declaree_ = {entete_.DebutPeriode, entete_.FinPeriode};
    reference_ = DADSU_DateReference(declaree_.fin, joursDeReference);
    return true;
}

std::optional<QStringList> Generateur::changedSince()
{
    const ReadGuard reads;
    SocieteCourante->ChargeParametres();
    QStringList changed;
    if (!openExisting() || !holdsEmployees(genre_))
        return changed;
    // The heading gives the whole year, of which a part may have been asked for.
    Periode asked;
    for (const F_TDU_PERIODE& each : records(work<F_TDU_PERIODE>(), 1)) {
        if (each.TDU_Declaration != declaration_.IdDeclaration)
            continue;
        asked.debut = asked.debut == 0 ? each.Debut.get() : std::min(asked.debut, each.Debut.get());
        asked.fin = std::max(asked.fin, each.Fin.get());
    }
    declaree_ = {std::max(declaree_.debut, asked.debut), std::min(declaree_.fin, asked.fin)};
    readRules();
    const SalariesCaches hidden(droitDeclarationsDADSU);
    walkEmployees([&](Salarie& employee) {
        if (hidden.contains(employee.salarie.SA_Matricule))
            return;
        isDeclared(employee); // it says whether his pay is shifted
        const auto declared = work<F_TDU_SALARIE>();
        PrepareCleSalarieDADSU(declared, declaration_.IdDeclaration,
                               employee.salarie.SA_No_Salarie);
        // The user may have left him out, or typed his amounts.
        if (!found(SCHERCHER(declared, 2)) || declared->ADeclarerANouveau)
            return;
        cutPeriods(employee);
        for (const Coupure& coupure : employee.coupures)
            employee.periodes.push_back(buildPeriod(employee, coupure));
        const F_TDU_SALARIE now = employeeRecord(employee);
        if (std::ranges::any_of(sommesAnnuelles, [&](const auto sum) {
                return arrondi(now.*sum - (*declared).*sum, 2) != 0;
            }))
            changed << matriculeEtNom(now.Matricule, now.Nom);
    });
    return reads.failed() ? std::nullopt : std::optional(changed);
}

// Adds who is not in it yet, with no amount: they are typed in the consultation.
void Generateur::completeExisting()
{
    if (!openExisting())
        return;
    sansMontant_ = true;

    walkEmployees([this](Salarie& employee) {
        const auto declared = work<F_TDU_SALARIE>();
        PrepareCleSalarieDADSU(declared, declaration_.IdDeclaration,
                               employee.salarie.SA_No_Salarie);
        if (!found(SCHERCHER(declared, 2))) {
            isDeclared(employee); // paid or not: it says whether his pay is shifted
            declareEmployee(employee);
        } else if (parametres_.aRefaire)
            parametres_.aRefaire->add(employee.salarie.NoEnreg);
    });
}

void Generateur::createDeclaration()
{
    declaration_ = {};
    declaration_.Libelle = declaration_.Libelle2 = parametres_.libelle;
    declaration_.Genre = DADSU_TypeDeclaration(parametres_.choix, parametres_.famille);
    declaration_.Variante = Byte(parametres_.famille);
    declaration_.DateCreation = DonneDateDuJour();
    declaration_.MinuteCreation = std::int16_t(QTime::currentTime().msecsSinceStartOfDay() / 60000);
    declaration_ = create(declaration_);
}

// A reader of the base needs the company's masks to show its codes.
void Generateur::writeCodeMasks()
{
    const auto masques = work<F_TDU_MASQUES>();
    const bool exists = hasRecord(SPREMIERE(masques, 1));
    static_assert(sizeof(F_PAI::T_PP_) == sizeof(F_TDU_MASQUES::Masque));
    std::memcpy(static_cast<void*>(&masques->Masque), &parametresPaie().PP_,
                sizeof masques->Masque);
    if (!written(exists ? SMODIFIER(masques) : SCREER(masques)))
        throw EchecGeneration{CodeGeneration::EcritureRefusee};
}

void Generateur::walkEmployees(const std::function<void(Salarie&)>& then)
{
    const auto salaries = file<F_SAL>();
    const Periode lus{declaree_.debut, addDays(declaree_.fin, joursDecales)};
    std::vector<F_SAL> chosen;
    if (parametres_.salaries) {
        for (const RecordNumber position : *parametres_.salaries) {
            if (found(readRecord(salaries, position)))
                chosen.push_back(salaries);
        }
    } else {
        for (const F_SAL& salarie : records(salaries, 1))
            chosen.push_back(salarie);
    }
    HistoriqueDePaie paie; // keeps its files open from one to the next
    for (const F_SAL& salarie : chosen) {
        if (parametres_.avance &&
            !parametres_.avance(parametres_.proprietaire, salarie, int(chosen.size())))
            throw EchecGeneration{CodeGeneration::Arretee};
        if (!LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Fiche | LireSal::Cumuls))
            throw EchecGeneration{CodeGeneration::SalariesIllisibles};
        const F_RENSSAL fiche = file<F_RENSSAL>();
        paie.read(salarie, lus);
        gardeLaPaieDIci(paie, fiche);
        const ValeursSalaire salaire =
            readValeursDuContrat(Get_PCumulSalarie(owner_), fiche.FP_Salaire_.Type).salaire;
        Salarie employee{.salarie = salarie, .actuelle = {fiche, salaire}, .paie = paie};
        // He is declared by the establishment that paid him, wherever he is now.
        for (const BulletinPaye& paid : paie.bulletins()) {
            if (paid.affectation.HA_Date <= declaree_.fin &&
                establishment(paid.affectation.ET_Etablissement))
                takeAffectation(employee.salarie, paid.affectation);
        }
        then(employee);
    }
}

bool Generateur::isExcluded(const F_ETA& etablissement) const
{
    return parametres_.etablissementsExclus &&
           parametres_.etablissementsExclus->contains(etablissement.NoEnreg);
}

void Generateur::reportMissingPay(Salarie& employee)
{
    constexpr int sansEtablissement = 6830;
    constexpr int nonCalcule = 6831;
    constexpr int payeAilleurs = 6834;
    const F_SAL& salarie = employee.salarie;
    const F_ETA* site = establishment(salarie.ET_Etablissement);
    const bool paid = std::ranges::any_of(employee.paie.bulletins(), [&](const BulletinPaye& each) {
        return each.affectation.HA_Date <= declaree_.fin;
    });
    const bool due = genre_ != GenreDADSU::Mensuelle && !salarie.SA_MiseEnSommeil &&
                     attendSonBulletin(salarie, employee.actuelle.fiche) &&
                     EstDansMoisDePaie(declaree_.debut, declaree_.fin);
    if (!parametres_.rapport || (site && isExcluded(*site)))
        return;
    const auto omit = [&](const QString& reason) {
        LigneRapportDADSU ligne;
        ligne.matricule = salarie.SA_Matricule;
        ligne.nom = salarie.SA_Nom;
        ligne.prenom = salarie.SA_Prenom;
        ligne.motifDebut = reason;
        parametres_.rapport(parametres_.proprietaire, LigneRapportDADSU::Omission, ligne);
    };
    const Periode ailleurs = joursSansBulletin(employee.actuelle.fiche, declaree_);
    if (ailleurs.debut <= ailleurs.fin)
        omit(
            LibelleCodeC(payeAilleurs).arg(FormateDate(ailleurs.debut), FormateDate(ailleurs.fin)));
    if (site ? due : paid || due)
        omit(LibelleCodeC(site ? nonCalcule : sansEtablissement));
}

// DADSU_SalarieADeclarer
bool Generateur::isDeclared(Salarie& employee)
{
    const F_ETA* site = establishment(employee.salarie.ET_Etablissement);
    if (!site || isExcluded(*site))
        return false;

    const bool paid = std::ranges::any_of(employee.paie.bulletins(), [&](const BulletinPaye& each) {
        return each.affectation.HA_Date <= declaree_.fin;
    });
    const F_RENSSAL& fiche = employee.actuelle.fiche;
    const DayNumber hired = fiche.FP_Societe_.DateDEmbauche;
    const int shift = fiche.FP_InfosDADSU_.DecalageDePaie;
    employee.decale = !paid && parametresPaie().PP_DebutAnnee == 12 && hired > declaree_.fin &&
                      hired <= reference_ && (shift == 1 || shift == 2);
    // A month is declared before everybody in it has been paid.
    const int state = fiche.FP_Salaire_.EtaPaie;
    const bool atWork = genre_ == GenreDADSU::Mensuelle && state >= EtatPaie::ACalculer &&
                        state <= EtatPaie::Cloture && !fiche.FP_Etab_.MiseEnSommeil;
    if (!paid && !atWork && (!employee.decale || genre_ == GenreDADSU::Mensuelle))
        return false;
    if (genre_ == GenreDADSU::Prevoyance)
        return hasProvidentContract(employee, NaturePrevoyance);
    return genre_ != GenreDADSU::Assurances ||
           hasProvidentContract(employee, NatureRetraiteSupplementaire);
}

int Generateur::groupOf(Salarie& employee)
{
    const F_RENSSAL& fiche = asOf(employee, declaree_.fin).fiche;
    const bool farming = fiche.FP_AutresDADSU_.EnRegBaseOblig &&
                         fiche.FP_InfosDADSU_.RegimeBaseOblig.text().toInt() == 300;
    return farming ? 1 : 2;
}

// A change is dated on the last day of the values that it ended.
const Generateur::Situation& Generateur::asOf(Salarie& employee, DayNumber date)
{
    const auto [ancienne, isNew] = employee.anciennes.try_emplace(date, employee.actuelle);
    if (isNew) {
        HST_RestaureALaDate(owner_, ancienne->second.fiche, addDays(date, -1),
                            EnsembleHistoriques().set(), &ancienne->second.salaire);
        completeFormer(ancienne->second.fiche, employee.actuelle.fiche);
    }
    return ancienne->second;
}

// Codes that everybody has: one that was empty then and is typed now was missing. An agreement that
// his record doesn't name is that of his establishment, as on his payslips.
void Generateur::completeFormer(F_RENSSAL& then, const F_RENSSAL& now)
{
    const auto complete = [](auto& code, const auto& other) {
        if (code.isBlank())
            code = other;
    };
    auto& convention = then.FP_Affectation2_Convention.Convention;
    if (const F_ETA* site = establishment(then.FP_Etab_.Code))
        complete(convention, site->CO_Convention);
    complete(convention, now.FP_Affectation2_Convention.Convention);
    complete(then.FP_Affectation_.EmploiOccupe, now.FP_Affectation_.EmploiOccupe);
    complete(then.FP_Contrat_.Nature, now.FP_Contrat_.Nature);
    if (statutConnuParSonPCS(then, now)) {
        then.FP_InfosDADSU_.StatutProf = now.FP_InfosDADSU_.StatutProf;
        then.FP_CategorielConvention = now.FP_CategorielConvention;
    }
    complete(then.FP_InfosDADSU_.StatutProf, now.FP_InfosDADSU_.StatutProf);
    complete(then.FP_InfosDADSU_.RegimeBaseOblig, now.FP_InfosDADSU_.RegimeBaseOblig);
    complete(then.FP_DAS_.CodeINSEE, now.FP_DAS_.CodeINSEE);
    if (then.FP_DAS_.Taux_AT == 0)
        then.FP_DAS_.Taux_AT = now.FP_DAS_.Taux_AT;
}

void Generateur::declareEmployee(Salarie& employee)
{
    if (genre_ == GenreDADSU::Assurances) {
        employee.actif = declaree_;
        if (!silent()) {
            create(employeeRecord(employee));
            writeSupplementaryPensions(employee);
        }
    } else {
        cutPeriods(employee);
        if (silent())
            reportPeriods(employee);
        for (const Coupure& coupure : employee.coupures) {
            if (!silent())
                employee.periodes.push_back(buildPeriod(employee, coupure));
        }
        // The pension schemes are told of those who contribute.
        if (genre_ == GenreDADSU::Retraite && !silent() && !sansMontant_) {
            std::erase_if(employee.periodes, [](const PeriodeComplete& each) {
                return each.organismes.front().Organisme == organismeParDefaut;
            });
            if (employee.periodes.empty())
                return;
        }
        giveTotalsOfTheYear(employee);
        if (!silent())
            create(employeeRecord(employee));
        for (PeriodeComplete& periode : employee.periodes)
            writePeriod(periode);
    }
    avecSalaries_.insert(employee.salarie.ET_Etablissement);
    if (!sansMontant_)
        writeAbsences(employee);
}

// The lines that head others come once for each employee.
void Generateur::report(Salarie& employee, LigneRapportDADSU::Code code, LigneRapportDADSU ligne)
{
    if (!parametres_.rapport)
        return;
    ligne.matricule = employee.salarie.SA_Matricule;
    ligne.nom = employee.salarie.SA_Nom;
    ligne.prenom = employee.salarie.SA_Prenom;
    for (const int heading : {int(LigneRapportDADSU::Salarie), code - 1}) {
        if (employee.annonces.insert(heading).second)
            parametres_.rapport(parametres_.proprietaire, LigneRapportDADSU::Code(heading), ligne);
    }
    parametres_.rapport(parametres_.proprietaire, code, ligne);
}

void Generateur::reportPeriods(Salarie& employee)
{
    const auto textOf = [this](const ShortString<3>& motif) {
        const F_TAB* entry = code(TypeTable::MotifPeriode, motif);
        return motif.text() + (entry ? " " + entry->TA_Intitule.text() : QString());
    };
    for (const Coupure& coupure : employee.coupures) {
        if (parametres_.sansPeriodesCompletes && coupure.motifsDebut[0] == "097" &&
            coupure.motifsFin[0] == "098")
            continue;
        LigneRapportDADSU ligne;
        ligne.debut = coupure.jours.debut;
        ligne.fin = coupure.jours.fin;
        ligne.motifDebut = textOf(coupure.motifsDebut[0]);
        ligne.motifFin = textOf(coupure.motifsFin[0]);
        report(employee, LigneRapportDADSU::Periode, ligne);
    }
}

void Generateur::writeEstablishments()
{
    if (!parametres_.avecSalaires && !parametres_.avecHonoraires)
        return;
    if (genre_ <= GenreDADSU::Neant || genre_ == GenreDADSU::Honoraires ||
        genre_ == GenreDADSU::Mensuelle) {
        for (const F_ETA& site : records(file<F_ETA>(), 1)) {
            if (site.ET_DADSUNature != 0 && !isExcluded(site))
                rencontres_.insert(site.ET_Code);
        }
    }
    for (const QString& code : rencontres_) {
        if (const F_ETA* site = establishment(code))
            create(establishmentRecord(*site));
    }
    for (const auto& [key, sums] : recapitulatifs_) {
        F_TDU_RECAP recap;
        recap.TDU_Declaration = declaration_.IdDeclaration;
        recap.ET_Code = siegeDeclare_ ? key[0] : premierEtablissement_;
        recap.Organisme = key[1];
        recap.Libelle = key[2];
        recap.Base = sums.base;
        recap.Montant = sums.montant;
        create(recap);
    }
}

F_TDU_ETABLISSEMENT Generateur::establishmentRecord(const F_ETA& site)
{
    const bool whole = genre_ == GenreDADSU::Complete || genre_ == GenreDADSU::TDS;
    F_TDU_ETABLISSEMENT bloc;
    bloc.TDU_Declaration = declaration_.IdDeclaration;
    bloc.ET_Code = site.ET_Code;
    identifyEstablishment(bloc, site);
    if ((whole || genre_ >= GenreDADSU::Mensuelle) && parametres_.effectifs) {
        for (const auto& each : std::span(parametres_.effectifs, parametres_.nombreEffectifs)) {
            if (each.etablissement == site.ET_Code)
                bloc.Effectif = each.nombre;
        }
    }
    bloc.TaxeSurSalaires = site.ET_TaxeSurSalaire == 1 ? "02" : "01";
    if (whole || genre_ == GenreDADSU::Honoraires) {
        bloc.SectionPrudhomale = QString("0%1").arg(site.ET_SectionPrincipale + 1);
        if (site.ET_SectionDerogatoire != 0)
            bloc.SectionDerogatoire = QString("0%1").arg(site.ET_SectionDerogatoire);
    }
    bloc.SansSalarie = !avecSalaries_.contains(site.ET_Code);
    const BasesEtablissement& bases = basesEtablissements_[site.ET_Code];
    bloc.TaxeApprentissage = site.ET_AssujTaxeProf != 0;
    bloc.FormationContinue = site.ET_AssujFormationProf;
    bloc.BaseApprentissage = arrondi(bases.apprentissage);
    bloc.BaseFormationCDD = arrondi(bases.formationCDD);
    bloc.BaseFormation = arrondi(bases.formation);
    if (whole) {
        bloc.ContributionApprentissage = site.ET_ContribSupplemDApprent;
        if (bloc.ContributionApprentissage)
            bloc.MontantApprentissage = arrondi(bases.contributionApprentissage);
    }
    return bloc;
}

void Generateur::identifyEstablishment(F_TDU_ETABLISSEMENT& bloc, const F_ETA& site)
{
    bloc.SIREN = site.ET_SIREN;
    bloc.NIC = site.ET_NIC;
    bloc.NomComplet = site.ET_Intitule;
    bloc.CodeNAF = site.ET_CodeNAF2008;
    copyAddress(bloc, site.ET_Adr, site.ET_CodeInseeCommune);
    if (const ShortString<40> nom = bloc.NomComplet; nom != entete_.Siege_Nom)
        bloc.Nom = nom;
}

const F_TAB* Generateur::code(int type, const QString& code)
{
    auto [entry, isNew] = codes_.try_emplace({type, code});
    if (isNew) {
        const auto tables = file<F_TAB>();
        if (TABLE_ChercheCode(tables, type, code))
            entry->second = *tables;
    }
    return entry->second ? &*entry->second : nullptr;
}

const F_ETA* Generateur::establishment(const QString& code)
{
    auto [entry, isNew] = establishments_.try_emplace(code);
    if (isNew) {
        const auto sites = file<F_ETA>();
        if (ChercheEtablissement(sites, code))
            entry->second = inItsYear(*sites);
    }
    return entry->second ? &*entry->second : nullptr;
}

const F_KES* Generateur::fund(int code)
{
    auto [entry, isNew] = funds_.try_emplace(code);
    if (isNew) {
        const auto caisses = file<F_KES>();
        PoseCleNumero(*caisses, code);
        if (found(SCHERCHER(caisses, 1)))
            entry->second = *caisses;
    }
    return entry->second ? &*entry->second : nullptr;
}

std::pair<QString, QString> Generateur::country(const QString& pays)
{
    const QString key = pays.trimmed();
    const F_TAB* entry =
        key.isEmpty() || enCapitales(key) == "FRA" ? nullptr : code(TypeTable::Pays, key);
    return entry ? std::pair(enCapitales(entry->TA_CodeISO2), enCapitales(entry->TA_Intitule))
                 : std::pair<QString, QString>();
}

double Generateur::sumOfCumuls(const HistoriqueDePaie& paie,
                               const std::array<TDefinitionHeures, 3>& cumuls, const Periode& jours,
                               const HistoriqueDePaie::Filtre& filtre)
{
    std::map<int, int> signs;
    for (const int cumul : cumuls_) {
        const int classe = BSEL_D_ClasseCumul(cumul);
        if (classe == CumulHorsClasse)
            continue;
        const int indice = BSEL_D_IndiceCumul(cumul);
        if (cumuls[classe].Plus.test(indice))
            signs[cumul] = 1;
        else if (cumuls[classe].Moins.test(indice))
            signs[cumul] = -1;
    }
    double sum = 0;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        const DayNumber date = bulletin.affectation.HA_Date;
        if (date < jours.debut || date > jours.fin || (filtre && !filtre(bulletin.affectation)))
            continue;
        sum += heuresDuBulletin(owner_, bulletin, [&](int cumul) {
            const auto sign = signs.find(cumul);
            return sign == signs.end() ? 0 : sign->second;
        });
    }
    return sum;
}

std::optional<QStringList> paiesChangees(const BaseDADSU& base, int declaration)
{
    TParamGenerationDADSU parametres;
    parametres.declaration = declaration;
    try {
        return Generateur(parametres, base).changedSince();
    } catch (const EchecGeneration&) {
        return std::nullopt;
    }
}

} // namespace ravo
