// Prepares a declaration: what it holds, for which period, and of whom.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/code_range.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "core/workstation/modules.h"
#include "features/company/establishments/establishments.h"
#include "features/dadsu/rules/declaration_tree.h"
#include "features/dadsu/rules/records/F_TDU_DECLARATION.h"
#include "features/dadsu/rules/records/F_TDU_ENTETE.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

constexpr int droitPreparation = 44000;
constexpr int droitCompteRendu = 11791;
constexpr int commandeEtablissements = 210;
enum Message {
    SansModule = 6810,
    Echec = 6811,
    Faite = 6812,
    TropLongue = 6813,
    AucunSite = 6814,
    AnneePassee = 6815,
    Completee = 6817,
    AucunSiteNeant = 6818,
    SansDroit = 6819,
    Vide = 6825,
    DejaPreparee = 6828,
    Incomplete = 6826,
};
enum Texte {
    NomDuProgramme = 68,
    Norme = 69,
    NumeroDeNorme = 70,
    MoisOuvert = 6832,
    HonorairesSansDate = 6833,
    DeclarationMensuelle = 75,
    AssurancesCollectives = 138,
};
enum Table { Natures = 399, Mois = 401, Periodes = 509 };
enum PeriodeDeclaree : Byte { Trimestre = 0, EnCours = 1, Precedente = 2 };
// The natures that have rules of their own.
constexpr Byte congesPayes = 3; // of building firms alone
constexpr Byte prevoyance = 6;
constexpr Byte honorairesSeuls = 11;
constexpr Byte neant = 3; // a type
constexpr int dureeMaximale = 397;

class PreparationDADSU : public ContexteEdition {
public:
    PreparationDADSU(FamilleDADSU famille, bool compteRenduSeul,
                     const ClasseTDU_Declaration& declaration = {})
        : completee_(declaration), compteRenduSeul_(compteRenduSeul)
    {
        p_.famille = famille;
        setDefaults();
        bind("nature", p_.choix);
        bind("type", p_.sousType);
        bind("etablissement", p_.etablissement);
        bind("nomEtablissement", nomEtablissement_);
        bind("annee", p_.typePeriode);
        bind("debut", p_.debut);
        bind("fin", p_.fin);
        bind("libelle", p_.libelle);
        bind("titre", titre_);
        bind("periode", periode_);
        linkDetailDADSU(*this, completee_);
        bind("salaries", p_.avecSalaires);
        bind("evenements", p_.avecEvenements);
        bind("honoraires", p_.avecHonoraires);
        bind("sites", sites_);
        bind("emetteurExterne", emetteurExterne_);
        bind("sansPeriodesCompletes", p_.sansPeriodesCompletes);
        if (completee_.id != 0)
            titre_ = QString("%1, du %2 au %3")
                         .arg(completee_.nature, FormateDate(completee_.debut),
                              FormateDate(completee_.fin));
        declareFields();
        FIN_STD_DeclareCommande(commandeEtablissements, [this] {
            ETA_L_ChoisitEtablissement(exclus_, true);
            return ScreenAnswer::Redisplay;
        });
        lanceSansSalarie = true;
        if (compteRenduSeul) {
            masque = "RAPPDASU";
            avecCompteRendu = true;
        }
        confirme = [this] { return confirms(); };
        FIN_STD_DeclareTestCommande(Commande::Lancer, [this](CommandCall& call) {
            if (EstModeTraitementLot())
                chooseSites();
            return check() ? Check::GoOn : call.stay();
        });
        FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall& call) { run(call); });
    }

    void init() override
    {
        ContexteEdition::init();
        MENU_RetireCommande(EstModeTraitementLot(), commandeEtablissements);
    }

private:
    // A plan has no pay month: its companies say which year is over.
    void takePayMonth()
    {
        paie_.Charge();
        ScopedBases bases;
        if (!EstModeTraitementLot() || !openBases(&bases, societesDuLot().front().chemin))
            return;
        Class_PAI its(&bases);
        its.Charge();
        paie_.Assigne(its);
    }

    void setDefaults()
    {
        takePayMonth();
        const F_PAI& paie = paie_.fiche();
        constexpr int octobre = 10;
        constexpr int decembre = 12;
        const bool current = paie.PP_MoisEnCours >= octobre || paie.PP_DebutAnnee == decembre;
        initiale_ = current ? EnCours : Precedente;
        p_.typePeriode = p_.famille == FamilleDADSU::Mensuelle ? Byte(Trimestre) : initiale_;
        p_.avecHonoraires = p_.famille == FamilleDADSU::Annuelle;
        chooseSites();
        setPeriod();
    }

    // Those of the open company.
    void chooseSites()
    {
        exclus_ = {};
        p_.etablissement = parametresSociete().ET_Etablissement;
        nomEtablissement_ = nameOfSite(p_.etablissement);
        for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
            if (!site.ET_DADSUEtaADeclarer)
                exclus_.add(site.NoEnreg);
        }
    }

    static QString nameOfSite(const QString& code)
    {
        return libelleCode(NatureCode::Etablissement, code);
    }

    static int countOfSites() { return SFINFO(openFile<F_ETA>()).used; }

    void setPeriod()
    {
        Periode declared;
        if (p_.famille == FamilleDADSU::Mensuelle)
            declared = paie_.DonneMoisDePaie();
        else if (p_.typePeriode == Trimestre)
            declared = quarterOf(paie_.DonneMoisDePaie().debut);
        else if (p_.choix == congesPayes && p_.famille == FamilleDADSU::Annuelle)
            declared = periodOfMonths(4, paie_->PP_AnneeEnCours - 1, 12);
        else
            declared = paie_.DonneDatesPeriode(p_.typePeriode == Precedente ? -1 : 0);
        p_.debut = declared.debut;
        p_.fin = declared.fin;
        setTitle();
    }

    static Periode quarterOf(DayNumber day)
    {
        return TObjetDates::DonneBornesPeriode(TypePeriode::Trimestre, day, false);
    }

    void setTitle()
    {
        titre_ = TitreDeclarationDADSU();
        periode_ = LibellePeriodeDADSU();
        p_.libelle = IdentifiantDeclarationDADSU();
    }

    int year() const { return DateDepuisJour(p_.fin).annee; }

    // "M00", "T03", "A00"
    QString periodCode() const
    {
        if (p_.famille == FamilleDADSU::Mensuelle)
            return LibelleCodeTable(Mois, p_.typePeriode + 1).left(3);
        const int quarter = NumeroTrimestre(DateDepuisJour(p_.debut).mois, false);
        return LibelleCodeTable(Periodes, p_.typePeriode + 1).left(2) +
               QString::number(p_.typePeriode == Trimestre ? quarter : 0);
    }

    QString TitreDeclarationDADSU() const
    {
        return QString("Déclaration %1 : %2")
            .arg(year())
            .arg(titreDeLaNature(p_.famille, p_.choix));
    }

    // What the declaration is filed under: "2026_01_A00_0001", and 0002 when it is prepared again.
    QString IdentifiantDeclarationDADSU() const
    {
        const QString stem = identifiantSansNumero();
        int last = 0;
        for (const Preparee& each : declarationsPreparees()) {
            if (each.libelle.startsWith(stem))
                last = std::max(last, each.libelle.mid(stem.size()).toInt());
        }
        return stem + QString("%1").arg(last + 1, 4, 10, QChar('0'));
    }

    QString identifiantSansNumero() const
    {
        return QString("%1_%2_%3_")
            .arg(year())
            .arg(LibelleCodeTable(Natures, p_.choix + 1).left(2), periodCode());
    }

    QString LibellePeriodeDADSU() const
    {
        const bool monthly = p_.famille == FamilleDADSU::Mensuelle;
        return periodCode() +
               LibelleCodeTable(monthly ? Mois : Periodes, p_.typePeriode + 1).mid(monthly ? 3 : 2);
    }

    void declareFields()
    {
        onField(p_.choix, {.display =
                               [](FieldCall& call) {
                                   if (!parametresPaie().PP_DossierBTP)
                                       RetireCodes(call.field, 1u << congesPayes);
                                   return Answer::Yes;
                               },
                           .validate =
                               [this](FieldCall& call) {
                                   if (!call.changed())
                                       return Answer::Yes;
                                   chooseKind(Byte(call.value.integer()));
                                   return Answer::YesRedisplay;
                               }});
        onField(p_.sousType, {.display = [this](FieldCall& call) {
                    constexpr std::uint32_t onlyWithStaff = 1u << neant;
                    if (p_.choix == congesPayes || p_.choix == honorairesSeuls)
                        RetireCodes(call.field, onlyWithStaff);
                    else
                        AjouteCodes(call.field, onlyWithStaff);
                    return Answer::Yes;
                }});
        onField(p_.etablissement, {.display =
                                       [this](FieldCall&) {
                                           return EstModeTraitementLot() ? Answer::Hidden
                                                  : emetteurExterne_     ? Answer::Disabled
                                                                         : Answer::Yes;
                                       },
                                   .validate =
                                       [this](FieldCall& call) {
                                           const Answer answer =
                                               controlCode(call, NatureCode::Etablissement);
                                           nomEtablissement_ = nameOfSite(call.value.text());
                                           return accepts(answer) ? Answer::YesRedisplay : answer;
                                       }});
        visibleIf(nomEtablissement_, [] { return !EstModeTraitementLot(); });
        onField(sites_, {.display = [this](FieldCall&) {
                    if (EstModeTraitementLot())
                        return Answer::Hidden;
                    const int total = countOfSites();
                    sites_ = QString("%1 sur %2").arg(total - excludedSites().count()).arg(total);
                    return Answer::Yes;
                }});
        enabledIf(emetteurExterne_,
                  [] { return !parametresSociete().PS_Emet.NomRaisonSociale.isBlank(); });
        // Only provident funds and insurers are declared to by the quarter.
        onField(p_.typePeriode,
                {.display =
                     [this](FieldCall& call) {
                         if (p_.famille == FamilleDADSU::Annuelle && p_.choix != prevoyance)
                             RetireCodes(call.field, 1u << Trimestre);
                         else
                             AjouteCodes(call.field, 1u << Trimestre);
                         return p_.choix == congesPayes ? Answer::Disabled : Answer::Yes;
                     },
                 .validate =
                     [this](FieldCall& call) {
                         p_.typePeriode = Byte(call.value.integer());
                         setPeriod();
                         return Answer::YesRedisplay;
                     }});
        onField(p_.debut, {.display =
                               [this](FieldCall&) {
                                   return p_.choix == congesPayes ? Answer::Disabled : Answer::Yes;
                               },
                           .validate =
                               [this](FieldCall& call) {
                                   typedDate(call) == 0 ? setPeriod() : startOn(typedDate(call));
                                   call.value.setNumber(p_.debut);
                                   return Answer::YesRedisplay;
                               }});
        onValidate(p_.fin, [this](FieldCall& call) {
            if (!dateInOrder(typedDate(call), p_.debut))
                return Answer::No;
            p_.fin = typedDate(call);
            typedDate(call) == 0 ? startOn(p_.debut) : setTitle();
            call.value.setNumber(p_.fin);
            return Answer::YesRedisplay;
        });
    }

    void chooseKind(Byte kind)
    {
        const bool quarterly = p_.choix == prevoyance && p_.typePeriode == Trimestre;
        p_.choix = kind;
        if (kind != honorairesSeuls || p_.sousType == neant)
            p_.sousType = 0;
        p_.avecSalaires = kind != honorairesSeuls;
        p_.avecEvenements = kind <= 1;
        p_.avecHonoraires = kind <= 1 || kind == honorairesSeuls;
        if (kind == congesPayes)
            p_.typePeriode = EnCours;
        else if (quarterly && kind != prevoyance)
            p_.typePeriode = initiale_;
        setPeriod();
    }

    // The end follows, so that another year takes one date.
    void startOn(DayNumber first)
    {
        const CalendarDate date = DateDepuisJour(first);
        p_.debut = first;
        if (p_.famille == FamilleDADSU::Mensuelle) {
            p_.fin = periodOfMonths(date.mois, date.annee, 1).fin;
        } else if (p_.typePeriode == Trimestre) {
            const Periode quarter = quarterOf(first);
            p_.debut = quarter.debut;
            p_.fin = quarter.fin;
        } else if (first > p_.fin || isTooLong()) {
            p_.fin = periodOfMonths(date.mois, date.annee, 12).fin;
        }
        setTitle();
    }

    bool isTooLong() const { return daysBetween(p_.debut, p_.fin) + 1 > dureeMaximale; }

    bool confirms()
    {
        if (completee_.id != 0)
            return true;
        if (isTooLong()) {
            MAIN_AfficheMessage(Boite::Information, TropLongue);
            return false;
        }
        if (compteRenduSeul_)
            return true;
        // Whoever prepares again may otherwise send the one that he meant to replace.
        if (const DayNumber before = semblablePreparee(); before != 0)
            return MAIN_AfficheMessage(Boite::Question, DejaPreparee, FormateDate(before)) ==
                   Reponse::Oui;
        return p_.typePeriode != Precedente || p_.fin >= paie_.DonneDatesPeriode(0).debut ||
               MAIN_AfficheMessage(Boite::Question, AnneePassee, titre_) == Reponse::Oui;
    }

    struct Preparee {
        QString libelle;
        Periode periode;
        DayNumber creee;
    };
    // Those of the family, in the company that is open.
    std::vector<Preparee> declarationsPreparees() const
    {
        std::vector<Preparee> preparees;
        const BaseDADSU base(EstModeTraitementLot() ? QString() : GSOC_CheminBase());
        if (!base)
            return preparees;
        const auto entetes = base.fichier<F_TDU_ENTETE>();
        for (const F_TDU_DECLARATION& each : records(base.fichier<F_TDU_DECLARATION>(), 1)) {
            PrepareCleEnteteDADSU(entetes, each.IdDeclaration);
            if (each.Variante == Byte(p_.famille) && found(SCHERCHER(entetes, 1)))
                preparees.push_back({each.Libelle,
                                     {entetes->DebutPeriode, entetes->FinPeriode},
                                     each.DateCreation});
        }
        return preparees;
    }

    // When the last one with the same dates and name, but for its number, was prepared; 0 if there
    // is none.
    DayNumber semblablePreparee() const
    {
        const QString stem = identifiantSansNumero();
        const QString name = p_.libelle;
        DayNumber prepared = 0;
        for (const Preparee& each : declarationsPreparees()) {
            const bool sameName =
                each.libelle == name || (each.libelle.startsWith(stem) && name.startsWith(stem));
            if (sameName && each.periode.debut == p_.debut && each.periode.fin == p_.fin)
                prepared = each.creee;
        }
        return prepared;
    }

    bool check()
    {
        if (completee_.id != 0)
            return true;
        if (excludedSites().count() == countOfSites()) {
            MAIN_AfficheMessage(Boite::Information,
                                p_.sousType == neant ? AucunSiteNeant : AucunSite);
            return false;
        }
        return true;
    }

    // How many each establishment employs on the last day.
    std::vector<TParamGenerationDADSU::Effectif> headCounts()
    {
        std::map<QString, int> counts;
        FileOwner histories;
        const auto places = EnsembleHistoriques()
                                .set(TypeHistorique::Etablissement)
                                .set(TypeHistorique::InfosSociete);
        for (F_RENSSAL fiche : records(openFile<F_RENSSAL>(), 1)) {
            HST_RestaureALaDate(histories, fiche, addDays(p_.fin, -1), places);
            const TPresenceSociete& there = fiche.FP_Societe_;
            if (there.DateDEmbauche != 0 && there.DateDEmbauche <= p_.fin &&
                (there.DateDepart == 0 || there.DateDepart >= p_.fin))
                ++counts[fiche.FP_Etab_.Code];
        }
        std::vector<TParamGenerationDADSU::Effectif> result;
        for (const auto& [site, count] : counts)
            result.push_back({site, std::int16_t(count)});
        return result;
    }

    // Those that the user left out, those that his criteria do, and those that declare nothing when
    // they employ nobody.
    EnsembleMarques excludedSites()
    {
        constexpr int parEtablissement = 5;
        EnsembleMarques excluded = exclus_;
        for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
            if (p_.sousType == neant && !site.ET_DADSUNature)
                excluded.add(site.NoEnreg);
        }
        const F_SEL& criteres = traitement.criteres();
        for (int rank = 0; rank < criteres.SE_NbCriteres; ++rank) {
            const TTAB_SEL_Critere_& critere = criteres.SE_Ventil[rank];
            const IntervalleCodes codes{critere.BorneInf, critere.BorneSup};
            for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
                if (critere.No == parEtablissement && !codes.contient(site.ET_Code))
                    excluded.add(site.NoEnreg);
            }
        }
        return excluded;
    }

    void run(CommandCall& call)
    {
        std::vector<RecordNumber> chosen;
        EnsembleMarques known; // a sort by place gives again who has moved
        bool whole = false;
        sousProgression([&] {
            whole = parcourt([&] {
                if (!known.contains(salarie->NoEnreg)) {
                    known.add(salarie->NoEnreg);
                    chosen.push_back(salarie->NoEnreg);
                }
                return true;
            });
        });
        if (!whole) {
            call.result = ScreenAnswer::Stay;
            return;
        }
        const auto counts = headCounts();
        const F_PSC& societe = parametresSociete();
        p_.entete = enteteDeLaSociete();
        p_.logiciel = LibelleCodeC(NomDuProgramme);
        p_.editeur = LibelleCodeC(NomDuProgramme);
        p_.version = VersionProgramme.toString().trimmed();
        p_.versionNorme = "02";
        p_.norme = LibelleCodeC(Norme);
        p_.numeroNorme = LibelleCodeC(NumeroDeNorme);
        const Periode lastYear = SocieteCourante->DonnePAI().DonneDatesPeriode(-1);
        p_.historiqueEtablissements = p_.fin >= lastYear.debut && p_.fin <= lastYear.fin;
        p_.emetteur = {};
        if (emetteurExterne_)
            fillSender(societe.PS_Emet);
        const EnsembleMarques excluded = excludedSites();
        p_.etablissementsExclus = &excluded;
        p_.salaries = &chosen;
        p_.compteRenduSeul = compteRenduSeul_;
        p_.rapport = [](void* self, LigneRapportDADSU::Code code, const LigneRapportDADSU& line) {
            static_cast<PreparationDADSU*>(self)->report(code, line);
        };
        p_.avance = [](void* self, const F_SAL& employee, int total) {
            return static_cast<PreparationDADSU*>(self)->avance(employee, total);
        };
        p_.proprietaire = this;
        p_.effectifs = counts.data();
        p_.nombreEffectifs = int(counts.size());
        p_.declaration = completee_.id;
        EnsembleMarques already;
        p_.aRefaire = &already;

        omissions_.clear();
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        if (p_.avecSalaires && parametresPaie().PP_Mois_Ouvert && p_.debut <= mois.fin &&
            p_.fin >= mois.debut && p_.famille != FamilleDADSU::Mensuelle)
            omissions_ += LibelleCodeC(MoisOuvert);
        int undated = 0;
        for (const F_HONO& honoraire : records(openFile<F_HONO>(), 1))
            undated += honoraire.HO_DateHonoraire == 0;
        if (p_.avecHonoraires && undated != 0)
            omissions_ += LibelleCodeC(HonorairesSansDate).arg(undated);
        const std::optional<int> result = generate();
        if (result != 0) {
            constexpr int reason = CodeGeneration::Generation - 1;
            call.result = ScreenAnswer::Stay;
            if (!result || (*result & reason) != CodeGeneration::Arretee)
                MAIN_AfficheMessage(Boite::Information, result ? Echec : SansModule,
                                    QString::number(result.value_or(0) & reason));
        } else if (completee_.id != 0) {
            MAIN_AfficheMessage(Boite::Information, Completee,
                                QString::number(known.count() - already.count()));
        } else if (!compteRenduSeul_) {
            if (omissions_.isEmpty() || isEmpty())
                MAIN_AfficheMessage(Boite::Information, isEmpty() ? Vide : Faite, titre_);
            else
                MAIN_AfficheMessage(Boite::Information, Incomplete, listeAbregee(omissions_));
            warnOfHiddenEmployees();
        }
    }

    // Of the declaration that was just made, the last one.
    bool isEmpty() const
    {
        const BaseDADSU base(GSOC_CheminBase());
        const auto declarations = base.fichier<F_TDU_DECLARATION>();
        return p_.sousType != neant && hasRecord(SDERNIERE(declarations, 1)) &&
               !declareQuelquUn(base, declarations->IdDeclaration);
    }

    // The selection leaves out whom the user may not see, and the totals then miss them.
    void warnOfHiddenEmployees()
    {
        const int hidden = traitement.tri.horsNiveau();
        traitement.horsNiveauDit = true;
        if (p_.avecSalaires && hidden != 0)
            MAIN_AfficheMessage(Boite::Information, SansDroit, QString::number(hidden));
    }

    void fillSender(const auto& emetteur)
    {
        p_.emetteur = {.nom = emetteur.NomRaisonSociale,
                       .siren = emetteur.SIREN,
                       .nic = emetteur.NIC,
                       .voie = emetteur.Adr.Rue1.text(),
                       .complement = emetteur.Adr.Rue2,
                       .commune = emetteur.Adr.Commune,
                       .codePostal = emetteur.Adr.CodePostal,
                       .bureau = emetteur.Adr.BureauDistributeur,
                       .codeCommune = emetteur.CodeINSEECommune,
                       .pays = emetteur.Adr.Pays.text(),
                       .nomPays = emetteur.NomPays,
                       .codeEtendu = emetteur.CodeEtenduAdresse};
    }

    // Nothing when the module is missing.
    std::optional<int> generate()
    {
        const Module module(librairieDADSU);
        auto* const entry = module ? module.entry<GenerationDADSU_t>("GenerationDADSU") : nullptr;
        if (!entry)
            return std::nullopt;
        int result = 0;
        sousProgression([&] { result = entry(&p_, this, ""); });
        return result;
    }

    void report(LigneRapportDADSU::Code code, const LigneRapportDADSU& line)
    {
        if (code == LigneRapportDADSU::Salarie)
            compteRendu.ligne({BlocCompteRendu::Resultat},
                              QString("%1  %2 %3").arg(line.matricule, line.nom, line.prenom));
        else if (code == LigneRapportDADSU::Periode)
            compteRendu.ligne({BlocCompteRendu::Detail},
                              QString("du %1 au %2 : %3 - %4")
                                  .arg(FormateDate(line.debut), FormateDate(line.fin),
                                       line.motifDebut, line.motifFin));
        else if (code == LigneRapportDADSU::Evenement)
            compteRendu.ligne(
                {BlocCompteRendu::Detail},
                QString("du %1 au %2 : absence, %3")
                    .arg(FormateDate(line.debut), FormateDate(line.fin), line.motifDebut));
        else if (code == LigneRapportDADSU::Omission) {
            const QString text =
                QString("%1 %2 : %3")
                    .arg(matriculeEtNom(line.matricule, line.nom), line.prenom, line.motifDebut);
            omissions_ += text;
            if (compteRenduSeul_)
                compteRendu.ligne({BlocCompteRendu::Resultat}, text);
        }
    }

    TParamGenerationDADSU p_;
    ClasseTDU_Declaration completee_; // with further employees; none when it is a new one
    const bool compteRenduSeul_;
    Class_PAI paie_; // the pay month that the proposed period goes by
    Byte initiale_ = EnCours;
    QString titre_;
    QString periode_;
    EnsembleMarques exclus_;
    QString nomEtablissement_;
    QString sites_;
    bool emetteurExterne_ = false; // the company's, and not the establishment
    QStringList omissions_;        // who has pay that is not in it, and why
};

} // namespace

QString titreDeLaNature(FamilleDADSU famille, int choix)
{
    return famille == FamilleDADSU::Annuelle
               ? LibelleCodeTable(Natures, choix + 1)
               : LibelleCodeC(famille == FamilleDADSU::Mensuelle ? DeclarationMensuelle
                                                                 : AssurancesCollectives);
}

void LancePreparationDADSU(FamilleDADSU famille, bool compteRendu)
{
    constexpr int ecrans[] = {EcranDADSU::Preparation, EcranDADSU::PreparationMensuelle,
                              EcranDADSU::PreparationAssurances};
    if (compteRendu)
        LanceEcranEdition<PreparationDADSU>(EcranDADSU::CompteRendu, droitCompteRendu, famille,
                                            true);
    else
        LanceEcranEdition<PreparationDADSU>(ecrans[int(famille)], droitPreparation, famille, false);
}

void LanceComplementDADSU(const ClasseTDU_Declaration& declaration)
{
    LanceEcranEdition<PreparationDADSU>(EcranDADSU::Complement, droitPreparation,
                                        FamilleDADSU::Annuelle, false, declaration);
}

void declarePreparationSamples()
{
    for (const auto famille :
         {FamilleDADSU::Annuelle, FamilleDADSU::Mensuelle, FamilleDADSU::Assurances})
        declareScreenSample(famille == FamilleDADSU::Annuelle ? EcranDADSU::Preparation
                            : famille == FamilleDADSU::Mensuelle
                                ? EcranDADSU::PreparationMensuelle
                                : EcranDADSU::PreparationAssurances,
                            [famille] { LancePreparationDADSU(famille); });
    declareScreenSample(EcranDADSU::CompteRendu,
                        [] { LancePreparationDADSU(FamilleDADSU::Annuelle, true); });
    declareScreenSample(EcranDADSU::Complement,
                        [] { LanceComplementDADSU({.id = 1, .nature = "01 - Complète"}); });
}

} // namespace ravo
