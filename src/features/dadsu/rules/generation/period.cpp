// A period of activity, as the employee was on its last day.
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_ETAHST.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HST_BTP.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/parameters/item_totals.h"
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
    UnitesDeTemps = 395,
    EmploisMultiples = 426,
    Affiliations = 427,
    AssurancesChomage = 442,
    Preavis = 448,
    StatutsConventionnels = 467,
    Extensions = 468,
    Parentes = 503,
    GarantiesSalaires = 504,
    ExonerationsChomage = 505,
    Primes = 507,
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

// Cut to whole units, or rounded to them.
constexpr Real F_TDU_PERIODE::*tronques[] = {
    &F_TDU_PERIODE::BaseFiscale,      &F_TDU_PERIODE::AvantagesNature,
    &F_TDU_PERIODE::RetenueAvantages, &F_TDU_PERIODE::FraisProfessionnels,
    &F_TDU_PERIODE::ChequesVacances,  &F_TDU_PERIODE::RetenueSource,
    &F_TDU_PERIODE::Expatriation,     &F_TDU_PERIODE::NetImposable,
    &F_TDU_PERIODE::EpargneRetraite,  &F_TDU_PERIODE::CongesPlafonnes,
    &F_TDU_PERIODE::Intemperies};
constexpr Real F_TDU_PERIODE::*arrondis[] = {
    &F_TDU_PERIODE::BaseBrute, &F_TDU_PERIODE::BasePlafonnee, &F_TDU_PERIODE::BaseCSG,
    &F_TDU_PERIODE::BaseCRDS,  &F_TDU_PERIODE::Impatriation,  &F_TDU_PERIODE::BaseForfaitSocial};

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

Periode payslipsOf(const HistoriqueDePaie& paie, const Periode& jours, DayNumber counted)
{
    Periode dates{std::max(jours.debut, addDays(counted, 1)), jours.fin};
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        const F_HAFF& each = bulletin.affectation;
        if (each.HA_Date < jours.fin)
            continue;
        if (each.HA_DebutPaiement <= jours.fin && each.HA_FinPaiement >= jours.debut)
            dates.fin = each.HA_Date;
        break;
    }
    return dates;
}

double Generateur::evaluate(const Operand& operand, DayNumber date)
{
    ContexteEvaluation contexte(owner_);
    contexte.dateDePaie = contexte.finPeriode = date;
    return CALCCST_CalculUneConstante(contexte, operand);
}

double Generateur::collectiveHours(const QString& etablissement, DayNumber date)
{
    const F_ETA* site = establishment(etablissement);
    Operand hours = site ? site->ET_HeureCollectif : Operand();
    if (!hours.isCode() && hours.value() == 0)
        hours = Operand::ofCode(u"HORAISOC"); // the company's
    return evaluate(hours, date);
}

PeriodeComplete Generateur::buildPeriod(Salarie& employee, const Coupure& coupure)
{
    PeriodeComplete complete;
    F_TDU_PERIODE& p = complete.periode;
    Situation situation = asOf(employee, coupure.jours.fin);
    F_RENSSAL& fiche = situation.fiche;
    if (fiche.FP_DAS_.CodeINSEE != employee.actuelle.fiche.FP_DAS_.CodeINSEE &&
        !fiche.FP_DAS_.CodeINSEE.isBlank())
        fiche.FP_CodeEmploi.clear();
    *file<F_RENSSAL>() = fiche; // for the constants

    p.TDU_Declaration = declaration_.IdDeclaration;
    p.NumeroSalarie = int(employee.salarie.SA_No_Salarie);
    p.Matricule = employee.salarie.SA_Matricule;
    p.NatureBase = "01";
    p.PreavisPaye = "02";
    p.MotifDebut = coupure.motifsDebut[0];
    p.MotifFin = coupure.motifsFin[0];
    p.Motif2 = coupure.motifsDebut[1];
    p.Motif3 = coupure.motifsDebut[2];
    p.Motif4 = coupure.motifsDebut[3];
    p.Debut = coupure.jours.debut;
    p.Fin = coupure.jours.fin;
    complete.apresDepart = coupure.apresDepart();
    if (complete.apresDepart) {
        p.Debut = p.Fin = declaree_.debut;
    } else if (employee.decale) {
        const CalendarDate month = DateDepuisJour(reference_);
        p.Debut = JourDepuisDate(1, month.mois, month.annee);
        p.Fin = reference_;
    }

    complete.paie = payslipsOf(employee.paie, coupure.jours,
                               employee.periodes.empty() ? 0 : employee.periodes.back().paie.fin);
    DayNumber paidOn = 0;
    for (const BulletinPaye& bulletin : employee.paie.bulletins()) {
        if (bulletin.affectation.HA_Date == complete.paie.fin)
            paidOn = bulletin.affectation.HA_DatePaiement;
    }
    p.DatePaiement = paidOn >= p.Debut ? paidOn : complete.paie.fin;

    describeEstablishment(p, fiche);
    describeJob(complete, employee, coupure);
    p.HeuresContrat = arrondi(evaluate(situation.salaire.HoraireHebdo, coupure.jours.fin));
    if (genre_ == GenreDADSU::Complete || genre_ == GenreDADSU::TDS)
        giveAccidentRate(p, fiche);
    if (!sansMontant_)
        sumAmounts(complete, employee);
    giveElection(p, fiche);
    giveKindFields(complete, employee, situation);

    for (const auto field : tronques)
        p.*field = DADSU_Tronque(p.*field);
    for (const auto field : arrondis)
        p.*field = arrondi(p.*field);
    if (!sansMontant_) {
        sumOtherAmounts(complete, employee);
        addSpecificBases(complete, employee);
    }
    addOrganisations(complete, employee);
    addProvidentContracts(complete, employee);
    return complete;
}

void Generateur::describeEstablishment(F_TDU_PERIODE& p, const F_RENSSAL& fiche)
{
    const QString code = fiche.FP_Etab_.Code;
    const F_ETA* site = establishment(code);
    if (!site)
        return;
    rencontres_.insert(code);
    p.NIC = site->ET_NIC;
    const auto former = file<F_ETAHST>();
    PrepareCleEtablissement(former, site->ET_Code);
    if (parametres_.historiqueEtablissements && found(SCHERCHER(former, 1)))
        p.NIC = former->ETH_NIC;
    if (fiche.FP_Etab_.LieuDifferent) {
        const QString siret = fiche.FP_InfosDADSU_.SiretLieuDeTrav;
        const TAdresseCourte& lieu = fiche.FP_Etab_.AL_;
        p.SirenTravail = siret.left(9);
        p.NicTravail = siret.mid(9);
        p.ComplementTravail = lieu.Rue2;
        p.VoieTravail = lieu.Rue1.text();
        p.CommuneTravail = enCapitales(lieu.Commune);
        p.CodePostalTravail = lieu.CodePostal;
        p.BureauTravail = enCapitales(lieu.BureauDistributeur);
        const auto [pays, nom] = country(lieu.Pays);
        p.CodePaysTravail = pays;
        p.PaysTravail = nom;
    }
    const QString payeur = fiche.FP_Fiscales_.EtabAgglomerant;
    if (payeur == code) {
        p.EtablissementPayeur = 1;
    } else if (const F_ETA* other = payeur.isEmpty() ? nullptr : establishment(payeur)) {
        p.EtablissementPayeur = 2;
        p.NicPayeur = other->ET_NIC;
    }
}

void Generateur::describeJob(PeriodeComplete& complete, Salarie& employee, const Coupure& coupure)
{
    F_TDU_PERIODE& p = complete.periode;
    const F_RENSSAL& fiche = file<F_RENSSAL>();
    const auto& infos = fiche.FP_InfosDADSU_;
    const auto& autres = fiche.FP_AutresDADSU_;
    const DayNumber fin = coupure.jours.fin;

    p.Employeurs = infos.MultiEmpNonConnu == 1              ? "03"
                   : fiche.FP_Salaire_.NbMultiEmployeur > 0 ? "02"
                                                            : "01";
    p.EmploisMultiples = UGENUTIL_CodeListe(EmploisMultiples, autres.CodeEmpMult);
    p.Decalage = shiftCode(employee.decale, fiche);
    p.Emploi = fiche.FP_Affectation_.EmploiOccupe;
    p.CodePCS = fiche.FP_DAS_.CodeINSEE;
    if (!fiche.FP_CodeEmploi.isBlank()) {
        const F_TAB* emploi = code(TypeTable::EmploiInsee, fiche.FP_CodeEmploi);
        p.CodePCS = emploi ? emploi->TA_CodeEmploiInsee : ShortString<4>();
    }
    p.ComplementPCS = fiche.FP_ComplementsPCS;
    if (const F_TAB* nature = code(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature)) {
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

    enum { Niveau = 404, Coefficient = 405, Indice = 408, SansClassement = 409 };
    QString classement;
    const auto& poste = fiche.FP_Affectation_;
    const auto add = [&](int label, const QString& value) {
        if (!value.trimmed().isEmpty())
            classement += LibelleCodeC(label) + ' ' + value.trimmed() + ' ';
    };
    add(Indice, poste.Indice);
    add(Niveau, poste.Niveau);
    add(Coefficient, poste.Coefficient);
    p.Classement = classement.isEmpty() ? LibelleCodeC(SansClassement) : classement.trimmed();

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

    const double fullTime = arrondi(collectiveHours(fiche.FP_Etab_.Code, fin) * 100);
    if (p.Activite == tempsPartiel) {
        const double own = arrondi(evaluate(fiche.FP_DadsCRC_.DureeNombre, fin) * 100);
        if (own > 0 && fullTime > 0)
            p.TauxTravailPartiel =
                own >= fullTime ? tauxMaximal : int(own * (tauxMaximal + 1) / fullTime);
    }
    const auto modeles = file<F_BMOD>();
    PrepareCleBulletinModele(*modeles, fiche.FP_Salaire_.BulletinModele);
    const bool hasModel = fiche.FP_Salaire_.BulletinModele != 0 && found(SCHERCHER(modeles, 1));
    p.HeuresReference =
        arrondi(hasModel ? evaluate(modeles->BM_HoraireStandard, fin) : fullTime / 100);

    p.SituationFamille = p.SituationFamille2 = familyCode(fiche.FP_Famille_.Situation);
    p.AlsaceMoselle = fiche.FP_AlsaceMoselle;
    p.AuPourboire = fiche.FP_Fiscales_.AuPourboire != 0;
    p.TravailEtranger = fiche.FP_Fiscales_.TravailFrontalier   ? "01"
                        : fiche.FP_Fiscales_.TravailALetranger ? "02"
                                                               : "";
    p.SituationAdministrative = UGENUTIL_CodeListe(Situations, fiche.FP_SituationAdministrative);
    p.AssujettiAssedic = UGENUTIL_CodeListe(AssurancesChomage, fiche.FP_AssujettissementAssedic);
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

    // He has left.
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

    p.DebutAnciennete = fiche.FP_Societe_.DateDEmbauche;
    const auto history = file<F_HST_INFOSSOCIETE>();
    HST_PrepareCleInfosSociete(history, employee.salarie.SA_Matricule, 0);
    for (const F_HST_INFOSSOCIETE& former : recordsFromKey(history, 1)) {
        if (former.SA_Matricule != employee.salarie.SA_Matricule)
            break;
        const DayNumber hired = former.AI_Societe_.DateDEmbauche;
        if (hired != 0 && hired < p.DebutAnciennete)
            p.DebutAnciennete = hired;
        if (hired != employee.actuelle.fiche.FP_Societe_.DateDEmbauche && p.Embauche == 0)
            p.Embauche = employee.actuelle.fiche.FP_Societe_.DateDEmbauche;
    }
    p.OrganismeSecu = fiche.FP_Secu_NoOrganisme;
    p.RangNaissance = fiche.FP_RangDeNaissance;
    p.Code1732 = p.Code1735 = "02";
    p.MoisAnciennete = std::int16_t(fiche.FP_Conges_.AncienneteSociete);
    p.MoisProfession = std::int16_t(infos.AncienneteProf);
}

void Generateur::giveAccidentRate(F_TDU_PERIODE& p, const F_RENSSAL& fiche)
{
    constexpr double tauxInconnu = 99999;
    const auto& regime = fiche.FP_AutresDADSU_.EnRegBaseOblig ? fiche.FP_InfosDADSU_.RegimeBaseOblig
                                                              : fiche.FP_AutresDADSU_.CodeRisqueAT;
    // Directors have no accident insurance, and only the general scheme has these rates.
    if (p.StatutProfessionnel == "07" || regime.text().trimmed() != "200")
        return;
    const int rank = fiche.FP_DAS_.Taux_AT;
    const F_ETA* site = establishment(fiche.FP_Etab_.Code);
    if (rank == 0 || !site || rank > int(site->ET_.AT_.size())) {
        p.SectionAT = "99";
        p.RisqueAT = "99999";
        p.TauxAT = tauxInconnu;
        return;
    }
    TTarifAT tarif = site->ET_.AT_[rank - 1];
    const auto former = file<F_ETAHST>();
    PrepareCleEtablissement(former, site->ET_Code);
    if (parametres_.historiqueEtablissements && found(SCHERCHER(former, 1)))
        tarif = former->ETH_.AT_[rank - 1];
    p.SectionAT = tarif.Section;
    p.RisqueAT = tarif.CodeRisque;
    p.BureauAT = tarif.CodeBureau;
    p.TauxAT = arrondi(tarif.Taux, 4); // kept as a short real
}

void Generateur::sumAmounts(PeriodeComplete& complete, Salarie& employee)
{
    F_TDU_PERIODE& p = complete.periode;
    const F_RENSSAL& fiche = file<F_RENSSAL>();
    const Periode& jours = complete.paie;
    const int statut = p.StatutProfessionnel.text().toInt();
    const SituationPeriode situation{
        .genre = genre_,
        .retraitePublique = paysOrganisationOf(RetraitePublique, employee, jours),
        .fonctionnaire = (statut >= 52 && statut <= 54) || (statut >= 56 && statut <= 59),
        .fondsCompensation = !fiche.FP_InfosDADSUBTP_.NoAffilFNC.isBlank(),
        .parti = fiche.FP_Societe_.DateDepart != 0};
    MontantsPeriode montants{p, {}};
    const F_ETA* site = establishment(fiche.FP_Etab_.Code);
    std::array<double, 4>& ofSite = montantsEtablissements_[fiche.FP_Etab_.Code];

    bool baseFound = false;
    for (const RubriqueDeclaree& item : rubriques_) {
        const int code = item.rubrique.RU_Rubrique;
        if (!employee.paie.contient(code, jours))
            continue;
        item.ajoute(montants, employee.paie, jours, situation);
        if (const int sens = sensDeclare(item.rubrique, Declaration::Divers2, 15)) {
            const LignePayee* last =
                employee.paie.derniereLigne(code, {declaree_.debut, jours.fin});
            montants.totaux.derniereLigne += last ? sens * last->colonne(3) : 0;
        }
        if (item.estCotisation()) {
            const auto add = [&](int total, int bit, int column, bool applies) {
                const int sens = sensDeclare(item.rubrique, Declaration::DadsuTemps, bit);
                if (applies && sens != 0)
                    ofSite[total] += sens * employee.paie.rubrique(code, column, jours);
            };
            add(0, 1, 1, site && site->ET_AssujTaxeProf);
            add(1, 2, 1, site && site->ET_AssujFormationProf);
            add(2, 3, 1, site && site->ET_AssujFormationProf);
            add(3, 20, 5, true);
            if (!baseFound && sensDeclare(item.rubrique, Declaration::Das, 7) > 0) {
                baseFound = true;
                p.NatureBase = item.rubrique.RU_NatureDeBaseDeCotisation ? "02" : "01";
            }
            continue;
        }
        const bool benefit = sensDuCumul(item.rubrique, Cumul::AvantagesEnNature) != 0 ||
                             sensDeclare(item.rubrique, Declaration::Das2, 1) != 0;
        if (benefit && employee.paie.rubrique(code, 3, jours) != 0) {
            Byte* const kinds[] = {&p.Nourriture, &p.Logement, &p.Voiture, &p.OutilsNTIC,
                                   &p.AutreAvantage};
            if (item.rubrique.RU_das_avnat < std::size(kinds))
                *kinds[item.rubrique.RU_das_avnat] = 1;
        }
    }

    TotauxPeriode& totaux = complete.totaux = montants.totaux;
    double fiscal = totaux.complementFiscal;
    for (const int cumul : cumuls_) {
        const int classe = BSEL_D_ClasseCumul(cumul);
        if (classe == CumulHorsClasse)
            continue;
        const int rang = BSEL_D_IndiceCumul(cumul);
        const bool plus = classe == 0   ? das_.D0_ConstanteAAjouter.test(rang)
                          : classe == 1 ? das_.D0_ConstanteACumulerBis_.Plus.test(rang)
                                        : das_.D0_ConstanteACumulerUti_.Plus.test(rang);
        const bool moins = classe == 0   ? das_.D0_ConstanteASoustraire.test(rang)
                           : classe == 1 ? das_.D0_ConstanteACumulerBis_.Moins.test(rang)
                                         : das_.D0_ConstanteACumulerUti_.Moins.test(rang);
        if (plus || moins)
            fiscal += (plus ? 1 : -1) * employee.paie.cumul(cumul, jours);
    }
    p.BaseFiscale = fiscal;
    p.AvantagesNature = employee.paie.cumul(Cumul::AvantagesEnNature, jours);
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

    if (p.FraisProfessionnels > 0) {
        const int modalite = fiche.FP_Fiscales_.EnCharge_.Modalite;
        p.FraisForfait = modalite & 1;
        p.FraisRembourses = modalite >> 1 & 1;
        p.FraisEmployeur = modalite >> 2 & 1;
        p.FraisAutres = fiche.FP_InfosDADSUBTP_.AutresRembour != 0;
    }
    if (arrondi(p.BaseForfaitSocial) != 0)
        p.CodeForfaitSocial = "01";
    p.PreavisPaye = totaux.preavis > 0 ? "01" : "02";
}

// The indemnities that the norm asks for one by one.
void Generateur::sumOtherAmounts(PeriodeComplete& complete, Salarie& employee)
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
                sum += sens * employee.paie.rubrique(item.rubrique.RU_Rubrique, 3, complete.paie);
        }
        if (sum == 0)
            continue;
        F_TDU_MONTANT& montant = complete.montants.emplace_back();
        montant.Code = nature.code;
        montant.Montant = sum;
        if (std::string_view(nature.code) == "15")
            montant.Valeur = fiche.FP_Conges_.AcquisEnCours + fiche.FP_Conges_.ResteAPrendre;
    }
    if (genre_ != GenreDADSU::Mensuelle)
        return;

    struct Prime {
        double montant = 0;
        bool echue = false; // for the time before
    };
    std::map<std::pair<int, int>, Prime> bonuses;
    std::map<int, F_TDU_RAPPEL> arrears;
    for (const RubriqueDeclaree& item : rubriques_) {
        const F_RUB& rubrique = item.rubrique;
        const double sum = item.estCotisation()
                               ? 0
                               : employee.paie.rubrique(rubrique.RU_Rubrique, 3, complete.paie);
        if (sum == 0)
            continue;
        if (rubrique.RU_TypeDePrimeVersee != 0) {
            const auto [prime, isNew] = bonuses.try_emplace(
                {rubrique.RU_TypeDePrimeVersee, rubrique.RU_PeriodiciteDeLaPrime});
            prime->second.montant += sum;
            if (isNew)
                prime->second.echue = rubrique.RU_PrimeVerseeATermeEchu == 1;
        }
        if (const int sens = sensDeclare(rubrique, DadsuTemps, 17)) {
            const Periode jours = employee.paie.joursPayes(rubrique.RU_Rubrique, 3, complete.paie);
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
        prime.Code = UGENUTIL_CodeListe(Primes, kind.first);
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

void Generateur::giveElection(F_TDU_PERIODE& p, const F_RENSSAL& fiche)
{
    constexpr Byte nonInscrit = 2;
    constexpr int vendredi = 5;
    p.DroitDuContrat = fiche.FP_InfosDADSU_.ElecContratDroit == 1 ||
                               (filtreGroupe_ && groupe_ == 1) || p.MotifDebut == "143" ||
                               p.MotifFin == "144" || (p.MotifDebut == "095" && p.MotifFin == "096")
                           ? "02"
                           : "01";
    if ((genre_ != GenreDADSU::Complete && genre_ != GenreDADSU::TDS) ||
        fiche.FP_Election_.College == nonInscrit || fiche.FP_InfosDADSU_.ElecContratDroit != 0)
        return;
    // The last Friday of the year.
    DayNumber day = JourDepuisDate(31, 12, DateDepuisJour(declaree_.fin).annee);
    while (toQDate(day).dayOfWeek() != vendredi)
        day = addDays(day, -1);
    const auto& presence = fiche.FP_Societe_;
    if (presence.DateDEmbauche == 0 || presence.DateDEmbauche > day ||
        (presence.DateDepart != 0 && presence.DateDepart < day))
        return;
    p.Electeur = 1;
    p.CollegeElectoral = QString("0%1").arg(fiche.FP_Election_.College + 1);
    if (fiche.FP_Election_.Section < 5)
        p.SectionElectorale = QString("0%1").arg(fiche.FP_Election_.Section + 1);
}

// What only some kinds of declaration ask for.
void Generateur::giveKindFields(PeriodeComplete& complete, Salarie& employee,
                                const Situation& situation)
{
    F_TDU_PERIODE& p = complete.periode;
    const F_RENSSAL& fiche = situation.fiche;
    const bool withHours = genre_ == GenreDADSU::Complete || genre_ == GenreDADSU::Institutions ||
                           genre_ == GenreDADSU::Retraite;
    const int unit = fiche.FP_InfosDADSUBTP_.CodeUniteTrav;
    if (withHours) {
        constexpr const char* units[] = {"01", "03", "07", "09"};
        p.UniteTemps = unit < int(std::size(units)) ? units[unit] : "";
        p.HeuresEffectives = unit == 0 ? std::max(0, int(p.HeuresEffectives)) : 0;
        p.ExonereAGFF = fiche.FP_ExonereDAGFF;
        for (const RubriqueDeclaree& item : rubriques_) {
            const int code = item.rubrique.RU_Rubrique;
            if (!item.estCotisation() || !employee.paie.contient(code, complete.paie) ||
                sensDeclare(item.rubrique, Declaration::DadsuTemps, 19) == 0)
                continue;
            p.CodeAGFF = "02";
            const LignePayee* line = employee.paie.derniereLigne(
                code, complete.paie, [](const LignePayee& each) { return each.colonne(4) != 0; });
            if (line)
                p.TauxAGFF += line->colonne(4) * 100;
        }
        if (p.ExonereAGFF)
            p.CodeAGFF = "01";
    } else {
        p.HeuresEffectives = 0;
    }
    if (genre_ != GenreDADSU::Complete && genre_ != GenreDADSU::Institutions &&
        genre_ != GenreDADSU::Prevoyance)
        p.Embauche = 0;

    if (parametres_.avecEvenements &&
        (genre_ == GenreDADSU::Complete || genre_ == GenreDADSU::TDS) &&
        paysOrganisationOf(RetraitePublique, employee, complete.paie)) {
        const int plafond = fiche.FP_ZIRCANTEC_.Per_[0].PlafondSecu;
        if (plafond >= 1 && plafond <= 9 && plafond != 6)
            p.PlafondIrcantec = QString("0%1").arg(plafond < 6 ? plafond : plafond - 1);
        static const std::set<int> byTheHour{63, 65, 66, 68};
        if (byTheHour.contains(p.StatutProfessionnel.text().toInt()))
            p.HeuresStatut = int(evaluate(situation.salaire.HoraireHebdo, p.Fin));
    }
    if (genre_ == GenreDADSU::Mensuelle)
        giveMonthlyFields(complete, employee, fiche);
    else
        p.PreavisPaye.clear();
    if (genre_ == GenreDADSU::Conges)
        givePaidLeaveFields(complete, employee, situation);
}

void Generateur::giveMonthlyFields(PeriodeComplete& complete, Salarie& employee,
                                   const F_RENSSAL& fiche)
{
    F_TDU_PERIODE& p = complete.periode;
    const auto natures = file<F_GHR>();
    for (const F_GHRSAL& event : eventsOf(employee, {p.Debut, complete.paie.fin})) {
        const F_TAB* motif =
            event.TA_Motif.isBlank() ? nullptr : code(TypeTable::MotifAbsence, event.TA_Motif);
        if (!motif || motif->TA_Variable.CodeMotifDebutPer != "01")
            continue;
        p.ValeurSuspension += event.EV_Valeur;
        if (p.CodeSuspension.isEmpty())
            p.CodeSuspension =
                litNature(natures, event.NE_CodeNature) && natures->NE_UniteCaisseCP == 0 ? "16"
                                                                                          : "40";
    }
    p.AssujettiAGS = UGENUTIL_CodeListe(GarantiesSalaires, fiche.FP_CodeAssujettissementAGS);
    p.ExonereChomage = UGENUTIL_CodeListe(ExonerationsChomage, fiche.FP_CodeExonerationChomage);
    if (fiche.FP_Societe_.DateDepart == 0)
        return;
    // The pension schemes of who has left: G is that of both.
    const auto organismes = file<F_ETC>();
    PrepareCleAdresseOrganismeNumero(organismes, fiche.FP_Etab_.Code, 0);
    for (const F_ETC& each : recordsFromKey(organismes, 2)) {
        if (each.ET_Code != fiche.FP_Etab_.Code)
            break;
        const QString scheme = each.EC_OrgDestin.text().left(1);
        if (p.CaisseCadres.isEmpty() && (scheme == "A" || scheme == "G"))
            p.CaisseCadres = each.EC_OrgDestin;
        if (p.CaisseNonCadres.isEmpty() && (scheme == "C" || scheme == "G"))
            p.CaisseNonCadres = each.EC_OrgDestin;
    }
}

// What the paid leave funds of the building trade ask for.
void Generateur::givePaidLeaveFields(PeriodeComplete& complete, Salarie& employee,
                                     const Situation& situation)
{
    F_TDU_PERIODE& p = complete.periode;
    const F_RENSSAL& fiche = situation.fiche;
    const auto text = [](double number) { return QString::number(int(number)); };
    const auto hundredths = [](double number) { return int(arrondi(number * 100)); };

    DayNumber lastPaid = 0;
    for (const RubriqueDeclaree& item : rubriques_) {
        const int code = item.rubrique.RU_Rubrique;
        if (sensDeclare(item.rubrique, Declaration::Divers2, 14) == 0 || !item.estCotisation())
            continue;
        for (const BulletinPaye& bulletin : employee.paie.bulletins()) {
            const DayNumber date = bulletin.affectation.HA_Date;
            const LignePayee* line = bulletin.ligne(code);
            if (date <= lastPaid || date > complete.paie.fin || !line || line->colonne(5) == 0)
                continue;
            lastPaid = date;
            p.AffiliationConges = fundIn(fiche.FP_Etab_.Code, item.rubrique.RU_Caisse).affiliation;
        }
    }

    const int unit = fiche.FP_InfosDADSUBTP_.CodeUniteTrav;
    p.UniteConges = UGENUTIL_CodeListe(UnitesDeTemps, unit);
    p.HeuresConges = unit == 0 ? hundredths(complete.totaux.heuresTravaillees) : 0;
    p.AncienneteEntreprise = text(fiche.FP_Conges_.AncienneteSociete / 12);
    p.AncienneteProfession = text(yearsInTheTrade(employee, fiche, p.Fin));
    p.Assedic = fiche.FP_InfosDADSU_.CodeBenefAssedic == 0 ? "02" : "01";
    const int type = fiche.FP_Salaire_.Type;
    const bool monthly = type == 0;
    const bool hourly = type == TypeSalaire::Horaire;
    p.TypeSalaire = monthly ? "02" : hourly ? "01" : "03";
    p.TypeHoraire = monthly ? "02" : "01";
    const double hours = evaluate(situation.salaire.HoraireBase, p.Fin);
    const int pay = hundredths(complete.totaux.derniereLigne);
    if (monthly)
        p.MontantSalaire = pay;
    else if (hourly && hours != 0)
        p.MontantSalaire = int(pay / hours);
    const Operand& agreed =
        monthly ? situation.salaire.HoraireBase : situation.salaire.HoraireHebdo;
    p.HoraireSalarie = hundredths(evaluate(agreed, complete.paie.fin));
    p.HoraireCollectif = hundredths(collectiveHours(fiche.FP_Etab_.Code, p.Fin));
    const int famille = fiche.FP_Famille_.Situation;
    p.SituationFamille = famille == 7 ? "99" : famille > 7 ? "" : familyCode(famille);
    p.Enfants = fiche.FP_InfosDADSU_.EnfantsNonConnu ? 90 : fiche.FP_Famille_.NbEnfants;
    const double rate = fiche.FP_Fiscales_.DeductionSupp_.Taux;
    p.TauxAbattement = rate < 1 || rate > 98 ? 99 : int(rate);
    p.StatutCotisant =
        fiche.FP_InfosDADSUBTP_.StatutCot > 2 ? 90 : fiche.FP_InfosDADSUBTP_.StatutCot + 1;
    p.Metier = fiche.FP_InfosDADSUBTP_.CodeMetier.text().left(5);
    p.AffiliationRetraite = UGENUTIL_CodeListe(Affiliations, fiche.FP_CodeTypeAffRetComp);
    const QString classification = fiche.FP_CodeClassification.text().trimmed();
    if (fiche.FP_Convention != 0 && !classification.isEmpty())
        p.ConventionBTP =
            QString("%1").arg(int(fiche.FP_Convention), 2, 10, QChar('0')) + classification;
    p.UniteBTP = fiche.FP_UniteDeTempsBTP ? "02" : "01";
    p.BaseCSG = p.BaseCRDS = p.BaseFiscale = p.NetImposable = p.TauxAT = 0;
    p.SectionAT.clear();
    p.RisqueAT.clear();
    p.BureauAT.clear();
}

// Since he entered it, without the time spent in a category that does not count.
int Generateur::yearsInTheTrade(const Salarie& employee, const F_RENSSAL& fiche, DayNumber end)
{
    constexpr Byte sansAnciennete = 0;
    DayNumber since = fiche.FP_InfosDADSU_.DateEntreeProf;
    if (since == 0 || since >= end)
        return 0;
    int days = 0;
    const File<F_HST_BTP> history(
        HST_PrepareCle(owner_, TypeHistorique::BTP, employee.salarie.SA_Matricule, since));
    for (const F_HST_BTP& former : recordsFromKey(history, 1)) {
        if (former.SA_Matricule != employee.salarie.SA_Matricule || former.ABT_Date > end)
            break;
        if (former.ABT_CategorieProfessionnelle != sansAnciennete)
            days += daysBetween(since, former.ABT_Date);
        since = former.ABT_Date;
    }
    if (fiche.FP_InfosBTP_.CategorieProf != sansAnciennete)
        days += daysBetween(since, end);
    return days / 365;
}

void Generateur::writePeriod(PeriodeComplete& complete)
{
    const int id = create(complete.periode).IdPeriode;
    const auto writeAll = [&](auto& records) {
        for (auto& record : records) {
            record.IdPeriode = id;
            create(record);
        }
    };
    const auto writeCoded = [&](auto& records) {
        for (auto& [code, record] : records) {
            record.IdPeriode = id;
            record.Code = code;
            create(record);
        }
    };
    writeAll(complete.organismes);
    writeCoded(complete.basesBrutes);
    writeCoded(complete.basesPlafonnees);
    writeCoded(complete.isolees);
    writeCoded(complete.exonerations);
    writeAll(complete.montants);
    writeAll(complete.preavis);
    writeAll(complete.primes);
    writeAll(complete.rappels);
    for (ContratDeLaPeriode& each : complete.contrats) {
        each.contrat.IdPeriode = id;
        const int contrat = create(each.contrat).IdContrat;
        const auto writeOfContract = [&](auto& records) {
            for (auto& record : records) {
                record.IdContrat = contrat;
                create(record);
            }
        };
        writeOfContract(each.motifs);
        writeOfContract(each.bases);
    }
}

} // namespace ravo
