// Prepares a declaration: what it holds, for which period, and of whom.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/selection/code_range.h"
#include "core/runtime/code_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/workstation/modules.h"
#include "features/company/establishments/establishments.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

constexpr int droitPreparation = 44000;
constexpr int droitCompteRendu = 11791;
constexpr int commandeEtablissements = 210;
enum Message { SansModule = 6810, Echec, Faite, TropLongue, AucunSite, AnneePassee };
enum Champ {
    Nature = 101,
    Etablissement = 102,
    Emetteur = 106,
    Debut = 108,
    Annee = 109,
    Fin = 111
};
constexpr int tableTitres = 6803;
enum PeriodeDeclaree : Byte { Trimestre = 0, EnCours = 1, Precedente = 2 };
constexpr Byte congesPayes = 3; // a nature, of building firms alone
constexpr Byte neant = 3;       // a type
constexpr int dureeMaximale = 397;

class PreparationDADSU : public ContexteEdition {
public:
    PreparationDADSU(FamilleDADSU famille, bool compteRenduSeul, int declaration = 0)
        : declaration_(declaration), compteRenduSeul_(compteRenduSeul)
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
        bind("salaries", p_.avecSalaires);
        bind("evenements", p_.avecEvenements);
        bind("honoraires", p_.avecHonoraires);
        bind("sites", sites_);
        bind("emetteurExterne", emetteurExterne_);
        bind("sansPeriodesCompletes", p_.sansPeriodesCompletes);
        declareFields();
        FIN_STD_DeclareCommande(commandeEtablissements, [this] {
            ETA_L_ChoisitEtablissement(exclus_, true);
            countSites();
            return ScreenAnswer::Redisplay;
        });
        lanceSansSalarie = true;
        if (compteRenduSeul) {
            masque = "RAPPDASU";
            avecCompteRendu = true;
        }
        FIN_STD_DeclareTestCommande(Commande::Lancer, [this](CommandCall& call) {
            return check() ? Check::GoOn : call.stay();
        });
        FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall& call) { run(call); });
    }

private:
    void setDefaults()
    {
        const F_PAI& paie = parametresPaie();
        constexpr int octobre = 10;
        constexpr int decembre = 12;
        const bool current = paie.PP_MoisEnCours >= octobre || paie.PP_DebutAnnee == decembre;
        p_.typePeriode = p_.famille == FamilleDADSU::Mensuelle ? Trimestre
                         : current                             ? EnCours
                                                               : Precedente;
        p_.avecHonoraires = p_.famille == FamilleDADSU::Annuelle;
        p_.etablissement = parametresSociete().ET_Etablissement;
        nomEtablissement_ = nameOfSite(p_.etablissement);
        for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
            if (!site.ET_DADSUEtaADeclarer)
                exclus_.add(site.NoEnreg);
        }
        countSites();
        setPeriod();
    }

    static QString nameOfSite(const QString& code)
    {
        return libelleCode(NatureCode::Etablissement, code);
    }

    void countSites()
    {
        int total = 0;
        for ([[maybe_unused]] const F_ETA& site : records(openFile<F_ETA>(), 1))
            ++total;
        sites_ = QString("%1 sur %2").arg(total - exclus_.count()).arg(total);
    }

    void setPeriod()
    {
        Class_PAI& paie = SocieteCourante->DonnePAI();
        const F_PAI& values = parametresPaie();
        Periode declared;
        if (p_.famille == FamilleDADSU::Mensuelle)
            declared = paie.DonneMoisDePaie();
        else if (p_.typePeriode == Trimestre)
            declared = quarterOf(paie.DonneMoisDePaie().debut);
        else if (p_.choix == congesPayes && p_.famille == FamilleDADSU::Annuelle)
            declared = periodOfMonths(4, values.PP_AnneeEnCours - 1, 12);
        else
            declared = paie.DonneDatesPeriode(p_.typePeriode == Precedente ? -1 : 0);
        p_.debut = declared.debut;
        p_.fin = declared.fin;
        setTitle();
    }

    static Periode quarterOf(DayNumber day)
    {
        const CalendarDate date = DateDepuisJour(day);
        const int first = SocieteCourante->DonnePAI().DonneDebutAnnee();
        const int offset = (date.mois - first + 12) % 12 % 3;
        return periodOfMonths(date.mois - offset, date.annee, 3);
    }

    void setTitle()
    {
        const QString kind = p_.famille == FamilleDADSU::Annuelle
                                 ? LibelleCodeTable(tableTitres, p_.choix + 1)
                                 : LibelleCodeC(p_.famille == FamilleDADSU::Mensuelle ? 75 : 138);
        p_.libelle = QString("%1 %2").arg(DateDepuisJour(p_.fin).annee).arg(kind);
    }

    void declareFields()
    {
        onField(Nature, {.display =
                             [](FieldCall& call) {
                                 if (!parametresPaie().PP_DossierBTP)
                                     RetireCodes(call.field, 1u << congesPayes);
                                 return Answer::Yes;
                             },
                         .validate =
                             [this](FieldCall& call) {
                                 if (!call.changed())
                                     return Answer::Yes;
                                 p_.choix = Byte(call.value.integer());
                                 constexpr Byte honorairesSeuls = 11;
                                 p_.sousType = 0;
                                 p_.avecSalaires = p_.choix != honorairesSeuls;
                                 p_.avecEvenements = p_.choix <= 1;
                                 p_.avecHonoraires = p_.choix <= 1 || p_.choix == honorairesSeuls;
                                 setPeriod();
                                 return Answer::YesRedisplay;
                             }});
        onValidate(Etablissement, [this](FieldCall& call) {
            const Answer answer = controleCode(call, NatureCode::Etablissement);
            nomEtablissement_ = nameOfSite(call.value.text());
            return accepts(answer) ? Answer::YesRedisplay : answer;
        });
        enabledIf(Emetteur, [] { return !parametresSociete().PS_Emet.NomRaisonSociale.isBlank(); });
        onValidate(Annee, [this](FieldCall& call) {
            p_.typePeriode = Byte(call.value.integer());
            setPeriod();
            return Answer::YesRedisplay;
        });
        onValidate(Debut, [this](FieldCall& call) {
            p_.debut = typedDate(call);
            if (p_.famille == FamilleDADSU::Mensuelle)
                p_.fin =
                    periodOfMonths(DateDepuisJour(p_.debut).mois, DateDepuisJour(p_.debut).annee, 1)
                        .fin;
            else
                p_.fin = std::max(p_.fin.get(), p_.debut.get());
            setTitle();
            return Answer::YesRedisplay;
        });
        onValidate(Fin, [this](FieldCall& call) {
            if (!dateInOrder(typedDate(call), p_.debut))
                return Answer::No;
            p_.fin = typedDate(call);
            setTitle();
            return Answer::YesRedisplay;
        });
    }

    bool check()
    {
        if (declaration_ != 0)
            return true;
        if (daysBetween(p_.debut, p_.fin) + 1 > dureeMaximale) {
            MAIN_AfficheMessage(Boite::Information, TropLongue);
            return false;
        }
        for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
            if (!exclus_.contains(site.NoEnreg) && (p_.sousType != neant || site.ET_DADSUNature))
                return p_.typePeriode != Precedente || compteRenduSeul_ ||
                       MAIN_AfficheMessage(Boite::Question, AnneePassee, p_.libelle) ==
                           Reponse::Oui;
        }
        MAIN_AfficheMessage(Boite::Information, AucunSite);
        return false;
    }

    // How many each establishment employs on the last day.
    std::vector<TParamGenerationDADSU::Effectif> headCounts()
    {
        std::map<QString, int> counts;
        for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
            const TPresenceSociete& there = fiche.FP_Societe_;
            if (there.DateDEmbauche <= p_.fin &&
                (there.DateDepart == 0 || there.DateDepart >= p_.fin))
                ++counts[fiche.FP_Etab_.Code];
        }
        std::vector<TParamGenerationDADSU::Effectif> result;
        for (const auto& [site, count] : counts)
            result.push_back({site, std::int16_t(count)});
        return result;
    }

    // Those that the user left out, and those that his criteria do.
    EnsembleMarques excludedSites()
    {
        constexpr int parEtablissement = 5;
        EnsembleMarques excluded = exclus_;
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
        EnsembleMarques chosen;
        sousProgression([&] {
            parcourt([&] {
                chosen.add(salarie->NoEnreg);
                return true;
            });
        });
        const auto counts = headCounts();
        const F_PSC& societe = parametresSociete();
        p_.entete = enteteDeLaSociete();
        p_.logiciel = LibelleCodeC(68);
        p_.editeur = LibelleCodeC(68);
        p_.version = VersionProgramme.toString().trimmed();
        p_.versionNorme = "02";
        p_.norme = LibelleCodeC(69);
        p_.numeroNorme = LibelleCodeC(70);
        p_.historiqueEtablissements = p_.typePeriode == Precedente;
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
        p_.proprietaire = this;
        p_.effectifs = counts.data();
        p_.nombreEffectifs = int(counts.size());
        p_.declaration = declaration_;

        const std::optional<int> result = generate();
        if (result != 0) {
            call.result = ScreenAnswer::Stay;
            MAIN_AfficheMessage(Boite::Information, result ? Echec : SansModule,
                                QString::number(result.value_or(0) & 0xFFF));
        } else if (!compteRenduSeul_) {
            MAIN_AfficheMessage(Boite::Information, Faite, p_.libelle);
        }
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
        const Sablier wait;
        const Module module(librairieDADSU);
        auto* const entry = module ? module.entry<GenerationDADSU_t>("GenerationDADSU") : nullptr;
        return entry ? std::optional<int>(entry(&p_, this, "")) : std::nullopt;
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
    }

    TParamGenerationDADSU p_;
    const int declaration_;
    const bool compteRenduSeul_;
    EnsembleMarques exclus_;
    QString nomEtablissement_;
    QString sites_;
    bool emetteurExterne_ = false; // the company's, and not the establishment
};

} // namespace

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

void LanceComplementDADSU(int declaration)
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
    declareScreenSample(EcranDADSU::Complement, [] { LanceComplementDADSU(1); });
}

} // namespace ravo
