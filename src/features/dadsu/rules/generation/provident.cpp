// The provident and supplementary pension contracts of an employee, and how they changed.
#include "core/payroll/staff/provident.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/histories/histories.h"
#include "core/payroll/calculation/item_totals.h"
#include "features/dadsu/rules/generation/generator.h"
#include "features/dadsu/rules/records/F_TDU_PREVETAB.h"

namespace ravo {

namespace {

constexpr Byte horsDeLaDeclaration = 0x02;
constexpr int dernierMotifDeclare = 10;
const QString sansMotif = "90";

QString changeCode(int motif)
{
    constexpr const char* codes[] = {"01", "02", "03", "04", "10", "50", "60", "70", "80", "81"};
    return motif < int(std::size(codes)) ? codes[motif] : "";
}

QString populationCode(int population)
{
    return population <= 9    ? QString("%1").arg(population + 1, 2, 10, QChar('0'))
           : population <= 11 ? QString::number(80 + population)
                              : QString();
}

bool covers(DayNumber debut, DayNumber fin, const Periode& periode)
{
    return debut <= periode.fin && (fin == 0 || fin >= periode.debut);
}

} // namespace

std::vector<F_PREVOYANCESALARIE> Generateur::contractsOf(const Salarie& employee)
{
    std::vector<F_PREVOYANCESALARIE> contracts;
    const auto own = file<F_PREVOYANCESALARIE>();
    PrepareClePrevoyanceSalarie(own, employee.salarie.SA_Matricule, {});
    for (const F_PREVOYANCESALARIE& contrat : recordsOf(own, 1, &F_PREVOYANCESALARIE::SA_Matricule))
        contracts.push_back(contrat);
    return contracts;
}

std::vector<F_HST_PREVOYANCE> Generateur::contractChanges(const Salarie& employee, DayNumber from)
{
    std::vector<F_HST_PREVOYANCE> changes;
    const auto history = file<F_HST_PREVOYANCE>();
    HST_PrepareClePrevoyance(history, employee.salarie.SA_Matricule, from);
    for (const F_HST_PREVOYANCE& change : recordsOf(history, 1, &F_HST_PREVOYANCE::SA_Matricule))
        changes.push_back(change);
    return changes;
}

bool Generateur::hasProvidentContract(const Salarie& employee, int nature)
{
    const auto declared = [&](const ShortString<10>& code) {
        return std::ranges::any_of(contrats_, [&](const F_PREVOYANCE& contrat) {
            return contrat.CP_Code == code && contrat.CP_NatureDuContrat == nature &&
                   covers(contrat.CP_DebutContrat, contrat.CP_FinContrat, declaree_);
        });
    };
    const bool joined =
        std::ranges::any_of(contractsOf(employee), [&](const F_PREVOYANCESALARIE& contrat) {
            return contrat.PS_NatureDuContrat == nature && contrat.PS_AdherentALaDADSU &&
                   declared(contrat.CP_Code);
        });
    if (joined || nature != NaturePrevoyance)
        return joined;
    for (const F_HST_PREVOYANCE& change : contractChanges(employee, declaree_.debut)) {
        if (change.ACP_AdherentALaDADSU && !(change.ZR_ACP_InfosGenerales & horsDeLaDeclaration) &&
            declared(change.ACP_Prevoyance))
            return true;
        if (change.ACP_Date >= declaree_.fin)
            break;
    }
    return false;
}

// --- The provident contracts of a period

void Generateur::addProvidentContracts(PeriodeComplete& complete, const Salarie& employee)
{
    if (genre_ != GenreDADSU::Complete && genre_ != GenreDADSU::Institutions &&
        genre_ != GenreDADSU::Prevoyance)
        return;
    F_TDU_PERIODE& p = complete.periode;
    if (!sansMontant_ && !complete.apresDepart) {
        std::vector<F_HST_PREVOYANCE> changes = contractChanges(employee, addDays(p.Debut, -1));
        std::erase_if(changes, [&p](const F_HST_PREVOYANCE& change) {
            return change.ACP_Date > p.Fin || change.ZR_ACP_InfosGenerales & horsDeLaDeclaration;
        });
        for (const F_PREVOYANCE& contrat : contrats_) {
            if (contrat.CP_NatureDuContrat == NaturePrevoyance &&
                covers(contrat.CP_DebutContrat, contrat.CP_FinContrat, {p.Debut, p.Fin}))
                addProvidentContract(complete, employee, contrat.CP_Code, changes);
        }
    }
    if (!complete.contrats.empty())
        return;
    // Only these bodies ask for them.
    p.DebutAnciennete = p.Embauche = 0;
    p.OrganismeSecu.clear();
    p.RangNaissance = 0;
    p.Code1732.clear();
    p.Code1735.clear();
    p.SituationFamille2.clear();
    p.MoisAnciennete = p.MoisProfession = 0;
}

// One contract has a block of bases for each of its states in the period.
void Generateur::addProvidentContract(PeriodeComplete& complete, const Salarie& employee,
                                      const ShortString<10>& code,
                                      const std::vector<F_HST_PREVOYANCE>& changes)
{
    const F_TDU_PERIODE& p = complete.periode;
    const auto own = file<F_PREVOYANCESALARIE>();
    PrepareClePrevoyanceSalarie(own, employee.salarie.SA_Matricule, code);
    const bool joined = found(SCHERCHER(own, 1));
    const F_PREVOYANCESALARIE mine = joined ? F_PREVOYANCESALARIE(*own) : F_PREVOYANCESALARIE();
    Day start = p.Debut;
    if (mine.PS_DateAffiliation > start && mine.PS_DateAffiliation <= p.Fin)
        start = mine.PS_DateAffiliation;

    DayNumber counted = addDays(complete.paie.debut, -1); // the last payslip that is
    QString before = joined && mine.PS_DateAffiliation >= p.Debut ? "01" : sansMotif;
    std::optional<ContratDeLaPeriode> declared;
    const auto addBlock = [&](DayNumber end, const F_HST_PREVOYANCE& termes, const QString& motif) {
        if (!declared) {
            F_TDU_PREVOYANCE& c = declared.emplace().contrat;
            c.Debut = start;
            c.SituationFamille = p.SituationFamille;
            c.Option = mine.PS_CodeOption;
            c.LibellePopulation = mine.PS_CodePopulation;
            describeContract(c, termes);
        }
        declared->contrat.Fin = end;
        if (before != sansMotif && start != 0)
            declared->motifs.push_back(F_TDU_MOTIFPREV{{}, 0, before, start});
        before = motif;

        F_TDU_BASEPREV& bases = declared->bases.emplace_back();
        bases.Debut = start;
        bases.Fin = end;
        const QString own = termes.ACP_Base.text().trimmed();
        const QString base = own.size() > 1 ? own.left(2) : declared->contrat.Base.text();
        if (base < QString("01") || base > QString("04"))
            bases.Code = base;
        Periode jours = payslipsOf(employee.paie, {start, end}, counted, {}, declaree_.fin);
        jours.fin = std::min(jours.fin, complete.paie.fin);
        counted = std::max(counted, jours.fin);
        sumProvidentBases(bases, employee, code, jours);
        bases.Enfants = Byte(termes.ACP_NbEnfantCouvert);
        bases.Adultes = Byte(termes.ACP_NbAdultesAyantsDroit);
        bases.Autres = Byte(termes.ACP_NbAutresAyantsDroit);
        start = addDays(end, 1);
    };

    for (const F_HST_PREVOYANCE& change : changes) {
        if (change.ACP_Prevoyance != code)
            continue;
        if (change.ACP_Date < p.Debut) {
            before = changeCode(change.ACP_Motif);
            continue;
        }
        if (change.ACP_Date < start)
            continue;
        if (change.ACP_AdherentALaDADSU && change.ACP_Motif <= dernierMotifDeclare)
            addBlock(std::min(change.ACP_Date.get(), p.Fin.get()), change,
                     changeCode(change.ACP_Motif));
        else
            start = addDays(change.ACP_Date, 1);
    }
    if (joined && start <= p.Fin && mine.PS_AdherentALaDADSU)
        addBlock(p.Fin, historiqueDeCopie(mine), sansMotif);
    if (declared)
        complete.contrats.push_back(*declared);
}

void Generateur::describeContract(F_TDU_PREVOYANCE& contrat, const F_HST_PREVOYANCE& termes)
{
    contrat.Reference = termes.ACP_Reference;
    if (termes.ACP_Base.text().trimmed().size() > 1)
        contrat.Base = termes.ACP_Base.text().left(2);
    contrat.Population = populationCode(termes.ACP_Population);
    contrat.Enfants = QString::number(termes.ACP_NbEnfantCouvert);
    const CaisseDeclaree& organisme = fundIn(file<F_RENSSAL>()->FP_Etab_.Code, termes.ACP_Caisse);
    contrat.Gestionnaire = organisme.gestionnaire;
    contrat.Organisme = enCapitales(organisme.prevoyance);
}

void Generateur::sumProvidentBases(F_TDU_BASEPREV& bases, const Salarie& employee,
                                   const ShortString<10>& contrat, const Periode& jours) const
{
    for (const RubriqueDeclaree& item : rubriques_) {
        const F_RUB& rubrique = item.rubrique;
        const int number = rubrique.RU_Rubrique;
        if (!item.isCotisation() || !employee.paie.contient(number, jours))
            continue;
        const auto sum = [&](int colonne) {
            return employee.paie.rubrique(number, colonne, jours);
        };
        if (UGENUTIL_ModeBaseDAS(rubrique) != 0)
            bases.Brut +=
                sensDeclare(rubrique, Declaration::Das, 7) * sum(ColonneRubrique::BaseCotisation);
        if (rubrique.RU_ContratPrevoyance != contrat)
            continue;
        for (int bracket = 0; bracket < int(bases.Tranches.size()); ++bracket) {
            if (const int sens = sensDeclare(rubrique, Declaration::Prevoyance, bracket))
                bases.Tranches[bracket] +=
                    sens * sum(bracket == 0 ? ColonneRubrique::BaseCotisation : Colonne::Base);
        }
        bases.Cotisations += sum(ColonneRubrique::MontantGlobal);
    }
    if (!bases.Code.isEmpty()) {
        for (std::size_t bracket = 1; bracket < bases.Tranches.size(); ++bracket)
            bases.Total += bases.Tranches[bracket];
    }
}

// --- The supplementary pensions of the year, for their insurers

// DADSU_EcritPrevoyanceEtablissements
void Generateur::writeSupplementaryPensions(Salarie& employee)
{
    const QString site = employee.salarie.ET_Etablissement;
    rencontres_.insert(site);
    if (premierEtablissement_.isEmpty())
        premierEtablissement_ = site;
    siegeDeclare_ |= site == parametresSociete().ET_Etablissement;

    for (const F_PREVOYANCESALARIE& contrat : contractsOf(employee)) {
        if (contrat.PS_NatureDuContrat == NatureRetraiteSupplementaire &&
            contrat.PS_DateAffiliation != 0 && contrat.PS_DateAffiliation <= declaree_.fin &&
            covers(contrat.PS_DebutContrat, contrat.PS_FinContrat, declaree_) &&
            !(contrat.ZR_PS_FlagInfosGenerales & horsDeLaDeclaration) && fund(contrat.PS_Caisse))
            writeSupplementaryPension(employee, contrat);
    }
}

void Generateur::writeSupplementaryPension(Salarie& employee, const F_PREVOYANCESALARIE& contrat)
{
    // A change from before he joined is that of an earlier stay in a contract.
    DayNumber start = std::max(declaree_.debut, contrat.PS_DateAffiliation.get());
    const std::vector<F_HST_PREVOYANCE> changes = contractChanges(employee, declaree_.debut);
    if (!changes.empty() && changes.front().ACP_Date < start)
        start = declaree_.debut;
    bool changed = false;
    for (const F_HST_PREVOYANCE& change : changes) {
        if (start > declaree_.fin)
            break;
        if (change.ACP_Prevoyance != contrat.CP_Code ||
            change.ZR_ACP_InfosGenerales & horsDeLaDeclaration || change.ACP_Date < start)
            continue;
        writePensionAmounts(employee, contrat.CP_Code,
                            {start, std::min(change.ACP_Date.get(), declaree_.fin)}, change);
        start = addDays(change.ACP_Date, 1);
        changed = true;
    }
    if (!changed)
        start = std::max(start, contrat.PS_DateAffiliation.get());
    const DayNumber end = contrat.PS_FinContrat == 0
                              ? declaree_.fin
                              : std::min(contrat.PS_FinContrat.get(), declaree_.fin);
    if (start <= end)
        writePensionAmounts(employee, contrat.CP_Code, {start, end}, historiqueDeCopie(contrat));
}

void Generateur::writePensionAmounts(Salarie& employee, const ShortString<10>& contrat,
                                     const Periode& jours, const F_HST_PREVOYANCE& termes)
{
    const F_RENSSAL& fiche = asOf(employee, jours.fin).fiche;
    F_TDU_PREVETAB r;
    r.TDU_Declaration = declaration_.IdDeclaration;
    r.NumeroSalarie = int(employee.salarie.SA_No_Salarie);
    if (const F_ETA* etablissement = establishment(fiche.FP_Etab_.Code))
        r.NIC = etablissement->ET_NIC;
    r.Unite = termes.ACP_UniteDeGestion;
    r.Debut = jours.debut;
    r.Fin = jours.fin;
    r.CodePCS = fiche.FP_DAS_.CodeINSEE;
    r.Reference = termes.ACP_Reference;
    const CaisseDeclaree& organisme = fundIn(employee.salarie.ET_Etablissement, termes.ACP_Caisse);
    if (!organisme.destinataires.empty())
        r.Organisme = declaredCode(organisme.destinataires.front().organisme);
    r.Gestionnaire = organisme.gestionnaire;
    r.SituationFamille = familyCode(fiche.FP_Famille_.Situation);
    r.Base =
        termes.ACP_Base.text().trimmed().size() > 1 ? termes.ACP_Base.text().left(3) : QString();
    r.Matricule = employee.salarie.SA_Matricule;
    r.Embauche = fiche.FP_Societe_.DateDEmbauche;
    r.Decalage = shiftCode(employee.decale, fiche);
    r.Enfants = fiche.FP_InfosDADSU_.EnfantsNonConnu ? QString("90")
                                                     : QString::number(termes.ACP_NbEnfantCouvert);

    const double contributions = sumPension(r, employee, contrat, jours);
    Recapitulatif& recap =
        recapitulatifs_[{parametresSociete().ET_Etablissement, r.Organisme, termes.ACP_Reference}];
    recap.base += contributions;
    recap.montant += r.CotisationRegul;
    create(r);
}

// Answers the contributions, less those that correct an earlier year.
double Generateur::sumPension(F_TDU_PREVETAB& pension, const Salarie& employee,
                              const ShortString<10>& contrat, const Periode& jours) const
{
    constexpr int bitRegularisation = 12;
    const bool flat = pension.Base.text() >= "041" && pension.Base.text() <= "049";
    double contributions = 0;
    for (const RubriqueDeclaree& item : rubriques_) {
        const int number = item.rubrique.RU_Rubrique;
        if (!item.isCotisation() || item.rubrique.RU_ContratPrevoyance != contrat ||
            !employee.paie.contient(number, jours))
            continue;
        const double amount = employee.paie.rubrique(number, ColonneRubrique::MontantGlobal, jours);
        const double assessed = employee.paie.rubrique(number, Colonne::Base, jours);
        const auto rateOf = [](const LignePayee& each) {
            return each.colonne(Colonne::TauxSalarial) + each.colonne(Colonne::TauxPatronal);
        };
        const LignePayee* line = employee.paie.derniereLigne(
            number, jours, [&](const LignePayee& each) { return rateOf(each) != 0; });
        const double rate = line && assessed != 0 ? rateOf(*line) : 0;
        const int sens = sensDeclare(item.rubrique, Declaration::DadsuTemps, bitRegularisation);
        if (sens != 0) {
            if (flat)
                continue;
            pension.BaseRegul += sens * assessed;
            pension.CotisationRegul += sens * amount;
            if (pension.TauxRegul == 0)
                pension.TauxRegul = rate;
        } else if (flat) {
            pension.CotisationForfait += amount;
            contributions += amount;
        } else {
            pension.MontantBase += assessed;
            contributions += amount;
            if (pension.Taux == 0)
                pension.Taux = rate;
        }
    }
    return contributions;
}

} // namespace ravo
