#include "features/ducs/rules/ducs_computation.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/past_elsewhere.h"
#include "core/payroll/owner_files.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/payroll/selection/sort_environment.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "features/ducs/rules/ducs_annual.h"
#include "features/ducs/rules/ducs_declared.h"
#include "features/ducs/rules/ducs_lines.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"

namespace ravo {
namespace {

struct Cotisation {
    DayNumber debut = 0; // the day after the contribution before
    DayNumber date = 0;
    int bulletin = 0; // the rank of the payslip
    double base = 0;
    double taux = 0;
    double montant = 0;
    double horsTaux = 0; // of the amount: what somebody typed or corrected

    bool estNulle() const { return base == 0 && montant == 0; }
};
using Cotisations = std::vector<Cotisation>;

// What an amount has beside its base times its rate, which the payslip rounds to the cent. One that
// was typed on the payslip has no rate.
double horsTaux(double base, double taux, double montant)
{
    constexpr double cent = 0.010001;
    const double ecart = montant - base * taux / 100;
    return std::abs(ecart) <= cent ? 0 : ecart;
}

// Split code, rate index, order, code, commune, nominal flag and rate: as stored lines are ordered.
using CleLigne = std::tuple<int, int, int, QString, QString, int, double>;

struct Declaration {
    F_DUCS1 entete;
    Periode periode;         // what it holds
    bool dansLAnnee = false; // and no declaration of its own
    F_ETC rattachement;
    std::map<CleLigne, LigneDUCS> lignes;
    std::map<CleLigne, std::set<int>> assures;
    std::set<int> salaries;
    std::map<int, std::vector<double>> tauxAT; // by rate index: each has its order number
    std::map<QString, F_DUCS1EFF> effectifs;
    double total = 0; // of the payslips
};

// What one establishment, fund and group have still to declare.
struct SourceDUCS {
    F_DUCS1 entete;
    DusParMois dus = {};
    PeriodesADeclarer reste = {};
};

class Calcul {
public:
    Calcul(const OptionsDUCS& options, const SuiviDUCS& suivi, const AccordDUCS& accord)
        : options_(options), suivi_(suivi), accord_(accord), tables_(options.rupture)
    {
        if (!options.neant)
            options_.plage = options.plage.avecRegroupements(tables_);
    }

    BilanDUCS run()
    {
        if (options_.neant)
            createEmpty();
        else if (!choosePeriods() || !gather())
            return bilan_;
        if (reads_.failed()) {
            bilan_.issue = BilanDUCS::Echec;
            return bilan_;
        }
        askBeforeReplacing();
        write();
        bilan_.periode = options_.periode;
        for (const auto& [key, entete] : incompletes_) {
            if (bilan_.issue != BilanDUCS::Echec && !kept_.contains(key))
                name(bilan_.incompletes, entete);
        }
        return bilan_;
    }

private:
    GenreDUCS genreOf(const F_ETC& rattachement) const
    {
        if (options_.genre != GenreDUCS::SelonCaisse)
            return options_.genre;
        const int caisse = TablesDUCS::caisseDeclarante(rattachement);
        if (const F_ETC* own = tables_.rattachement(rattachement.ET_Code, caisse))
            return genreDePeriodicite(own->EC_PDUCS_.Periodicite);
        const F_KES* fiche = tables_.caisse(caisse);
        return genreDePeriodicite(
            (fiche ? fiche->KE_DUCS_.P_ : rattachement.EC_PDUCS_).Periodicite);
    }
    GenreDUCS genreOf(const F_KES& caisse) const
    {
        return options_.genre != GenreDUCS::SelonCaisse
                   ? options_.genre
                   : genreDePeriodicite(caisse.KE_DUCS_.P_.Periodicite);
    }
    // A declaration is of a whole period: it holds what comes before the day typed too.
    Periode periodeOf(GenreDUCS genre) const
    {
        return {periodeContenant(options_.periode.debut, genre).debut, options_.periode.fin};
    }

    // What this run declares for that establishment, fund and group; none when nothing is left.
    std::optional<Periode> periodeOf(const F_DUCS1& source, GenreDUCS genre) const
    {
        if (options_.genre != GenreDUCS::SelonCaisse)
            return periodeOf(genre);
        const auto at = sources_.find({keyOf(source), genre});
        return at != sources_.end() && at->second.reste.prochaine
                   ? std::optional(PeriodeDUCS(*at->second.reste.prochaine))
                   : std::nullopt;
    }

    // Each fund's own period, when the user leaves it to the program: the oldest that is closed and
    // not declared or, when there is none anywhere, the current one. False when all is declared.
    bool choosePeriods()
    {
        if (options_.genre != GenreDUCS::SelonCaisse)
            return true;
        findUndeclared();
        if (bilan_.issue == BilanDUCS::Echec)
            return false;
        for (const DayNumber jusquAu : {dernierJourClos(), finDesPaies()}) {
            options_.periode = {finDesPaies(), 0};
            for (auto& [key, source] : sources_) {
                source.reste =
                    periodesADeclarer(source.entete, key.second, source.dus, jusquAu, tables_);
                if (!confirme(source.reste.confirmees)) {
                    bilan_.issue = BilanDUCS::Echec;
                    return false;
                }
                // Of the open month there is nothing to declare before its payslips are calculated.
                if (jusquAu != dernierJourClos() && !source.dus.contains(DonneDebutDeMois(jusquAu)))
                    source.reste = {};
                if (!source.reste.prochaine)
                    continue;
                const Periode periode = PeriodeDUCS(*source.reste.prochaine);
                options_.periode = {std::min(options_.periode.debut, periode.debut),
                                    std::max(options_.periode.fin, periode.fin)};
                std::ranges::copy(source.reste.suivantes, std::back_inserter(bilan_.suivantes));
                std::ranges::copy(source.reste.anterieures, std::back_inserter(bilan_.anterieures));
            }
            if (options_.periode.fin != 0)
                return true;
        }
        if (!sources_.empty())
            bilan_.toutDeclare = awaitsPayslips() ? dernierJourClos() : finDesPaies();
        return false;
    }

    // They need not be compared again.
    static bool confirme(const std::vector<F_DUCS1>& declarations)
    {
        if (declarations.empty())
            return true;
        Transaction transaction;
        const auto entetes = openFile<F_DUCS1>();
        return std::ranges::all_of(declarations,
                                   [&](const F_DUCS1& entete) {
                                       if (!found(readRecord(entetes, entete.NoEnreg)))
                                           return false;
                                       entetes->ZR_D1_FlagInfosGenerales &= Byte(~bulletinsARevoir);
                                       return written(SMODIFIER(entetes));
                                   }) &&
               transaction.commit();
    }

    // Fills sources_ with what the payslips owe since the oldest month that may not be declared.
    void findUndeclared()
    {
        std::set<std::pair<QString, int>> seen;
        options_.periode = SocieteCourante->DonnePAI().DonneMoisDePaie();
        for (const F_RUB& rubrique : tables_.cotisations) {
            const F_KES* caisse = tables_.caisse(rubrique.RU_Caisse);
            for (const auto& [code, site] : tables_.etablissements) {
                const F_ETC* rattachement = tables_.rattachement(code, rubrique.RU_Caisse);
                if (!caisse || !rattachement || !options_.plage.contient(site) ||
                    !options_.plage.contient(*caisse) ||
                    !seen.emplace(code, caisse->KE_Code).second)
                    continue;
                F_DUCS1 source;
                source.ET_Etablissement = tables_.declarant(*rattachement)->ET_Code;
                source.EC_Caisse = TablesDUCS::caisseDeclarante(*rattachement);
                options_.periode.debut =
                    std::min(options_.periode.debut,
                             premierMoisADeclarer(source, genreOf(*rattachement), tables_));
            }
        }
        walk(options_.periode, [this](const F_RUB& rubrique) { addDue(rubrique); });
        // Nobody may be paid any more for what was declared.
        for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
            if (const auto source = currentSource(entete);
                source &&
                (!isBefore(PeriodeDUCS(entete).fin, dernierJourClos()) || estARevoir(entete)))
                sources_.try_emplace({keyOf(source->first), source->second}, source->first);
        }
    }

    void addDue(const F_RUB& rubrique)
    {
        const F_KES* caisse = tables_.caisse(rubrique.RU_Caisse);
        const F_ETC* rattachement = tables_.rattachement(site_->ET_Code, rubrique.RU_Caisse);
        if (!caisse || !options_.plage.contient(*caisse) || !rattachement || !isDeclared(rubrique))
            return;
        const Cotisations cotisations = paid(rubrique, lue_);
        if (cotisations.empty())
            return;
        const F_DUCS1 entete = sourceOf(rubrique, *rattachement);
        DusParMois& dus =
            sources_.try_emplace({keyOf(entete), genreOf(*rattachement)}, entete).first->second.dus;
        for (const Cotisation& cotisation : cotisations) {
            DuAuxCaisses& du = dus[DonneDebutDeMois(cotisation.date)];
            du.total += cotisation.montant;
            du.declare |= enCentimes(cotisation.montant) != 0;
        }
    }

    bool isDeclared(const F_RUB& rubrique) const
    {
        return !rubrique.RU_CodeDUCS.isBlank() && tables_.code(rubrique);
    }

    // The last closed one, unless the company has none yet.
    Periode emptyPeriod(GenreDUCS genre) const
    {
        if (options_.genre != GenreDUCS::SelonCaisse)
            return periodeOf(genre);
        const Periode derniere = dernierePeriodeFinie(genre);
        return isBefore(derniere.fin, premierMoisPaye()) ? DUCS_E_CalculeBornes(genre) : derniere;
    }

    void createEmpty()
    {
        for (const auto& [code, site] : tables_.etablissements) {
            for (const auto& [numero, caisse] : tables_.caisses) {
                const F_ETC* rattachement = tables_.rattachement(code, numero);
                if (!options_.plage.contient(site) || !options_.plage.contient(caisse) ||
                    (!rattachement && options_.genre == GenreDUCS::SelonCaisse))
                    continue;
                F_DUCS1 image;
                image.ET_CodeAPE = site.ET_APE;
                image.ET_Etablissement = site.ET_Code;
                image.EC_Caisse = caisse.KE_Code;
                image.D1_TypeDUCS = options_.edi ? TypeDUCS::NeantEDI : TypeDUCS::NeantPapier;
                const GenreDUCS genre = rattachement ? genreOf(*rattachement) : options_.genre;
                setPeriodeDUCS(image, genre, emptyPeriod(genre));
                empty_.push_back(image);
            }
        }
    }

    bool gather()
    {
        return walk(
            periodToRead(), [this](const F_RUB& rubrique) { take(rubrique); }, suivi_);
    }

    // Gives `visit` each item for each employee, at each of the sites.
    bool walk(const Periode& lue, const std::function<void(const F_RUB&)>& visit,
              const SuiviDUCS& suivi = {})
    {
        const SELGA_Suspend everybody; // a list printed earlier leaves its selection in force
        FileOwner owner;
        const File<F_SEL> selection = ownerFile<F_SEL>(owner);
        TRIS_RazCriteres(*selection);
        Critere* sites = TRIS_InsereCritere(*selection, GenreCritere::Etablissement, 1);
        if (sites) {
            sites->BorneInf = options_.plage.premierEtablissement;
            sites->BorneSup = options_.plage.dernierEtablissement;
        }
        TClasseEnvironnementTri tri(owner);
        lue_ = lue;
        tri.FixePeriodeDebut(lue_.debut);
        tri.FixePeriodeFin(lue_.fin);
        if (!sites || !tri.Prepare()) {
            bilan_.issue = BilanDUCS::Echec;
            return false;
        }
        selection_ = tri.fichier();
        const auto salaries = openFile<F_SAL>();
        const int total = tri.nombre();
        for (const F_SAL& copie : records(selection_, IndexSelection::Tri)) {
            if (!readRecordOf(salaries, copie) || !read(owner, *salaries))
                continue;
            site_ = tables_.etablissement(copie.ET_Etablissement);
            if (site_ && options_.plage.contient(*site_)) {
                for (const F_RUB& rubrique : tables_.cotisations)
                    visit(rubrique);
            }
            if (suivi && !suivi(*salaries, total)) {
                bilan_.issue = BilanDUCS::Interrompue;
                return false;
            }
        }
        return true;
    }

    static bool readRecordOf(const File<F_SAL>& salaries, const F_SAL& copie)
    {
        return found(ChercheSalarie(salaries, copie.SA_Matricule));
    }

    bool read(FileOwner& owner, const F_SAL& salarie)
    {
        TBaseF& files = owner.files();
        const auto fiche = files.add<F_RENSSAL>();
        if (!LIRE_SAL(files, salarie.SA_No_Salarie, LireSal::Fiche))
            return false;
        salarie_ = &salarie;
        fiche_ = &*fiche;
        constexpr bool cotisationsSeules = true;
        paie_.read(salarie, lue_, cotisationsSeules);
        sansBulletin_ = joursSansBulletin(*fiche_, lue_);
        return true;
    }

    // What was paid at this establishment.
    Cotisations paid(const F_RUB& rubrique, const Periode& periode) const
    {
        Cotisations found;
        int rank = 0;
        for (const BulletinPaye& bulletin : paie_.bulletins()) {
            ++rank;
            const LignePayee* ligne = bulletin.ligne(rubrique.RU_Rubrique);
            const DayNumber date = bulletin.affectation.HA_Date;
            if (!ligne || isBefore(date, periode.debut) || isBefore(periode.fin, date) ||
                bulletin.affectation.ET_Etablissement != site_->ET_Code)
                continue;
            const auto valeur = [&](Element element) {
                return ligne->valeurs[std::size_t(element)];
            };
            const DayNumber debut = found.empty() ? periode.debut : addDays(found.back().date, 1);
            Cotisation& paid = found.emplace_back(debut, date, rank, valeur(Element::Base));
            for (const auto& [taux, montant] :
                 {std::pair(valeur(Element::TauxSalarial), valeur(Element::MontantSalarial)),
                  std::pair(valeur(Element::TauxPatronal), valeur(Element::MontantPatronal))}) {
                paid.taux += taux;
                paid.montant += montant;
                paid.horsTaux += horsTaux(paid.base, taux, montant);
            }
            if (paid.taux == 0) // it declares its amount, whatever it is
                paid.horsTaux = 0;
        }
        std::erase_if(found, [](const Cotisation& cotisation) { return cotisation.estNulle(); });
        if (rubrique.RU_gain) {
            for (Cotisation& cotisation : found) {
                cotisation.montant = -cotisation.montant;
                cotisation.horsTaux = -cotisation.horsTaux;
            }
        }
        return found;
    }

    void notDeclared(const F_RUB& rubrique, MontantNonDeclare::Raison raison,
                     const Cotisations& cotisations)
    {
        double montant = 0;
        for (const Cotisation& cotisation : cotisations)
            montant += cotisation.montant;
        if (enCentimes(montant) != 0)
            bilan_.oublis[{site_->ET_Code, rubrique.RU_Rubrique, raison}] += montant;
    }

    // A fund that does not exist is in no range: a run on all of them names it.
    static bool coversEveryFund(const PlageDUCS& plage)
    {
        const PlageDUCS whole = PlageDUCS::entiere();
        return plage.premiereCaisse == whole.premiereCaisse &&
               plage.derniereCaisse == whole.derniereCaisse;
    }

    void take(const F_RUB& rubrique)
    {
        const F_KES* caisse = tables_.caisse(rubrique.RU_Caisse);
        if (!caisse && everyFund_)
            notDeclared(rubrique, MontantNonDeclare::SansCaisse, paid(rubrique, options_.periode));
        if (!caisse || !options_.plage.contient(*caisse))
            return;
        const F_ETC* rattachement = tables_.rattachement(site_->ET_Code, rubrique.RU_Caisse);
        const GenreDUCS genre = rattachement ? genreOf(*rattachement) : genreOf(*caisse);
        if (!rattachement || !isDeclared(rubrique)) {
            notDeclared(rubrique,
                        rubrique.RU_CodeDUCS.isBlank() ? MontantNonDeclare::SansCode
                        : !rattachement                ? MontantNonDeclare::SansRattachement
                                                       : MontantNonDeclare::CodeInconnu,
                        paid(rubrique, periodeOf(genre)));
            return;
        }
        const F_DUCS1 source = sourceOf(rubrique, *rattachement);
        const std::optional<Periode> periode = periodeOf(source, genre);
        if (!periode)
            return;
        for (const PlanDUCS::Partie& partie :
             planOf(asked(source, *rattachement, genre, *periode)).parties)
            take(rubrique, *caisse, *tables_.code(rubrique), partie);
    }

    void take(const F_RUB& rubrique, const F_KES& caisse, const F_TAB& code,
              const PlanDUCS::Partie& partie)
    {
        const Cotisations cotisations = paid(rubrique, partie.periode);
        // An electronic declaration is only remade for what the payslip holds.
        if (cotisations.empty() && options_.edi &&
            !paie_.contient(rubrique.RU_Rubrique, partie.periode))
            return;
        Declaration& declaration = declarationOf(partie);
        if (!cotisations.empty() && lacksPayslips(partie))
            incompletes_.emplace(keyOf(partie.entete), partie.entete);
        const Famille famille = familyOf(rubrique, caisse, partie.periode);
        for (Cotisation cotisation : cotisations) {
            const double apart = isForfait(&code) ? 0 : cotisation.horsTaux;
            cotisation.montant -= apart;
            add(declaration, rubrique, caisse, code, famille, cotisation);
            if (apart == 0)
                continue;
            // An accident rate is paid with the next code of its family.
            const F_TAB* next = rubrique.RU_DASRisque != 0
                                    ? tables_.codeSuivant(code, caisse.KE_DUCS_.Racine)
                                    : nullptr;
            cotisation.base = cotisation.taux = 0;
            cotisation.montant = apart;
            add(declaration, rubrique, caisse, next ? *next : code, famille, cotisation, true);
        }
    }

    // He was employed in the period, and no payslip tells of its first days.
    bool lacksPayslips(const PlanDUCS::Partie& partie) const
    {
        return partie.duDepuis != 0 &&
               !isBefore(sansBulletin_.fin, std::max(sansBulletin_.debut, partie.duDepuis));
    }

    // Where the contributions of this establishment are declared.
    const F_ETA& declarant(const F_RUB& rubrique, const F_ETC& rattachement)
    {
        const F_ETA* candidate = tables_.declarant(rattachement);
        const int rupture = tables_.rupture(rattachement);
        if (rupture == RuptureDUCS::Societe && site_->ET_Code != rattachement.EC_CodeEtabDeposant) {
            const QString start = options_.plage.premierEtablissement;
            const F_ETA* first = tables_.etablissement(start);
            return candidate != site_ && candidate->ET_Code.text() >= start ? *candidate
                   : first                                                  ? *first
                                                                            : *site_;
        }
        const bool takesPart = candidate != site_ && options_.plage.contient(*candidate) &&
                               (rupture != RuptureDUCS::GroupeInterne ||
                                isPaidAt(rubrique.RU_Rubrique, candidate->ET_Code));
        return takesPart ? *candidate : *site_;
    }

    // Whether a selected employee of that establishment has the item on his payslip.
    bool isPaidAt(int rubrique, const QString& site)
    {
        if (!paidItems_) {
            paidItems_.emplace();
            const RecordNumber current = selection_.recordNumber();
            HistoriqueDePaie paie;
            for (const F_SAL& copie : records(selection_, IndexSelection::Tri)) {
                paie.read(copie, options_.periode, true);
                for (const BulletinPaye& bulletin : paie.bulletins()) {
                    for (const LignePayee& ligne : bulletin.lignes)
                        paidItems_->emplace(ligne.rubrique, bulletin.affectation.ET_Etablissement);
                }
            }
            readRecord(selection_, current);
            SCHERCHER(selection_, IndexSelection::Tri);
        }
        return paidItems_->contains({rubrique, site});
    }

    using Cle = std::tuple<QString, QString, int, QString, int, int, int>;
    static Cle keyOf(const F_DUCS1& entete)
    {
        return {entete.ET_CodeAPE.text(), entete.ET_Etablissement.text(),
                int(entete.EC_Caisse),    entete.D1_GroupeInterne.text(),
                int(entete.D1_Annee),     int(entete.D1_Trimestre),
                int(entete.D1_Mois)};
    }

    // The establishment, fund and group that declare these contributions, without a period.
    F_DUCS1 sourceOf(const F_RUB& rubrique, const F_ETC& rattachement)
    {
        const F_ETA& site = declarant(rubrique, rattachement);
        F_DUCS1 entete;
        entete.ET_CodeAPE = site.ET_APE;
        entete.ET_Etablissement = site.ET_Code;
        entete.EC_Caisse = TablesDUCS::caisseDeclarante(rattachement);
        if (tables_.parGroupe(rattachement))
            entete.D1_GroupeInterne = rubrique.RU_GroupeInterneDUCS;
        return entete;
    }

    // The declaration that the contributions of an attachment are asked for.
    F_DUCS1 asked(F_DUCS1 entete, const F_ETC& rattachement, GenreDUCS genre,
                  const Periode& periode)
    {
        setPeriodeDUCS(entete, genre, periode);
        if (tables_.parGroupe(rattachement) || entete.ET_Etablissement != site_->ET_Code ||
            entete.EC_Caisse != rattachement.EC_NoCaisse) {
            F_DUCS1 own = entete;
            own.ET_CodeAPE = site_->ET_APE;
            own.ET_Etablissement = site_->ET_Code;
            own.D1_GroupeInterne.clear();
            replaced_.emplace(keyOf(own), own);
            own.EC_Caisse = rattachement.EC_NoCaisse;
            replaced_.emplace(keyOf(own), own);
        }
        return entete;
    }

    const PlanDUCS& planOf(const F_DUCS1& demandee)
    {
        const auto [at, isNew] = plans_.try_emplace(keyOf(demandee));
        if (isNew) {
            const DayNumber fin = options_.genre == GenreDUCS::SelonCaisse
                                      ? std::min(PeriodeDUCS(demandee).fin, finDesPaies())
                                      : options_.periode.fin;
            at->second = planDUCS(demandee, fin, tables_);
            if (at->second.dejaDeclaree)
                name(bilan_.dejaDeclarees, demandee);
            if (at->second.declareeAilleurs)
                name(bilan_.ailleurs, demandee);
        }
        return at->second;
    }

    // The payslips of a longer declaration that follows are read with those of the period.
    Periode periodToRead()
    {
        Periode read = options_.periode;
        const auto extendTo = [&read](const Periode& periode) {
            read.debut = std::min(read.debut, periode.debut);
            read.fin = std::max(read.fin, periode.fin);
        };
        // Those that nobody is paid for any more follow too.
        for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
            if (const std::optional<F_DUCS1> demandee = askedFor(entete)) {
                for (const PlanDUCS::Partie& partie : planOf(*demandee).parties)
                    extendTo(partie.periode);
            }
        }
        const Periode annee =
            TObjetDates::DonneBornesPeriode(TypePeriode::Annee, options_.periode.fin, false);
        const bool settlesYear = std::ranges::any_of(tables_.etablissements, [&](const auto& site) {
            return std::ranges::any_of(tables_.caisses, [&](const auto& caisse) {
                const F_ETC* own = tables_.rattachement(site.first, caisse.first);
                return own && demandeRegularisation(own->EC_PDUCS_.Periodicite);
            });
        });
        if (settlesYear && DonneFinDeMois(options_.periode.fin) == annee.fin)
            extendTo(annee);
        return read;
    }

    Declaration& declarationOf(const PlanDUCS::Partie& partie)
    {
        const auto [at, isNew] = declarations_.try_emplace(keyOf(partie.entete));
        if (isNew) {
            at->second.entete = partie.entete;
            at->second.periode = partie.periode;
            at->second.dansLAnnee = partie.dansLAnnee;
            at->second.rattachement =
                rattachementDUCS(partie.entete.ET_Etablissement, partie.entete.EC_Caisse);
        }
        return at->second;
    }

    // The codes that begin alike share the accident rate of one of them.
    struct Famille {
        int indice = sansIndice;
        Cotisations accidents;
    };

    Famille familyOf(const F_RUB& rubrique, const F_KES& caisse, const Periode& periode) const
    {
        const int racine = caisse.KE_DUCS_.Racine;
        if (racine == 0)
            return {};
        if (rubrique.RU_DASRisque != 0)
            return {rubrique.RU_DASRisque, paid(rubrique, periode)};
        const QString root = codeDucs(rubrique.RU_CodeDUCS).left(racine);
        for (const F_RUB& other : tables_.cotisations) {
            if (other.RU_DASRisque == 0 || other.RU_Caisse != rubrique.RU_Caisse ||
                !codeDucs(other.RU_CodeDUCS).startsWith(root) ||
                other.RU_CodeCommunePourCodeDucs != rubrique.RU_CodeCommunePourCodeDucs ||
                other.RU_TauxNominalPourCodeDucs != rubrique.RU_TauxNominalPourCodeDucs)
                continue;
            Cotisations accidents = paid(other, periode);
            if (!accidents.empty() || paie_.contient(other.RU_Rubrique, periode))
                return {other.RU_DASRisque, std::move(accidents)};
        }
        return {};
    }

    // Each accident rate of a declaration has an order number, which gathers the bases paid at it.
    int orderOf(Declaration& declaration, const Famille& famille,
                const Cotisation& cotisation) const
    {
        if (famille.indice == sansIndice || famille.accidents.empty())
            return 0;
        auto same =
            std::ranges::find(famille.accidents, cotisation.bulletin, &Cotisation::bulletin);
        if (same == famille.accidents.end())
            same = std::prev(famille.accidents.end());
        const double taux = arrondiDUCS(same->taux, declaration.rattachement.EC_PDUCS_.Taux);
        std::vector<double>& known = declaration.tauxAT[famille.indice];
        const auto at = std::ranges::find(known, taux);
        const int order = int(at - known.begin());
        if (at == known.end())
            known.push_back(taux);
        return order;
    }

    // `telQuel`: an amount alone, which no rate gives.
    void add(Declaration& declaration, const F_RUB& rubrique, const F_KES& caisse,
             const F_TAB& code, const Famille& famille, const Cotisation& cotisation,
             bool telQuel = false)
    {
        const QString organisme = caisse.KE_DUCS_.CodeOrganisme;
        const bool forfait = isForfait(&code);
        const double taux =
            forfait ? 0 : arrondiDUCS(cotisation.taux, declaration.rattachement.EC_PDUCS_.Taux);
        const int ordre = orderOf(declaration, famille, cotisation);
        declaration.total += cotisation.montant;
        const int ventilation = options_.edi ? TABLE_DonneIndiceCodeDUCS(code) : 0;
        const CleLigne key(ventilation, famille.indice, ordre, codeDucs(code.TA_Code),
                           options_.edi ? codeDucs(rubrique.RU_CodeCommunePourCodeDucs) : QString(),
                           options_.edi ? int(rubrique.RU_TauxNominalPourCodeDucs) : 0, taux);

        const auto [at, isNew] = declaration.lignes.try_emplace(key);
        LigneDUCS& ligne = at->second;
        ligne.rubriques.insert(rubrique.RU_Rubrique);
        ligne.bulletins.emplace(salarie_->SA_No_Salarie, cotisation.bulletin);
        ligne.couvre({std::min(cotisation.debut, cotisation.date), cotisation.date});
        F_DUCS2& fiche = ligne.fiche;
        if (isNew) {
            fiche.D2_VentilationAOT = Byte(ventilation);
            fiche.D2_IndiceTaux = Byte(famille.indice);
            fiche.D2_NumeroOrdre = Byte(ordre);
            fiche.D2_CodeOrganisme = organisme;
            fiche.D2_CodeDUCS = telQuel ? code.TA_Code.text() : rubrique.RU_CodeDUCS.text();
            fiche.D2_Taux = taux;
            fiche.D2_IntituleDUCS = code.TA_Intitule;
            fiche.D2_CaissePourCodeDUCS = rubrique.RU_Caisse;
            fiche.D2_LigneDeclarationAT = rubrique.RU_DASRisque != 0 && !telQuel;
            fiche.D2_DateChangementTaux = cotisation.date;
            if (famille.indice != sansIndice)
                fiche.D2_EtabCodeDUCS = site_->ET_Code;
            if (options_.edi) {
                fiche.D2_CodeCommune = rubrique.RU_CodeCommunePourCodeDucs;
                fiche.D2_TauxNominal = rubrique.RU_TauxNominalPourCodeDucs;
                if (TObjetDUCS::EstCaisse(organisme))
                    fiche.D2_CodeCSC = code.TA_Variable.CodeTableLiee.isBlank()
                                           ? ShortString<10>("SCS")
                                           : code.TA_Variable.CodeTableLiee;
            }
        }
        if (isBefore(cotisation.date, fiche.D2_DateChangementTaux))
            fiche.D2_DateChangementTaux = cotisation.date;
        countEmployee(declaration, organisme);
        if (fiche.D2_LigneDeclarationAT) {
            ligne.baseAT += cotisation.base;
            ligne.montantAT += cotisation.montant;
            return;
        }
        // Of these funds, a flat line's base is the first amount it was given.
        if (!forfait || !TObjetDUCS::EstCaisse(organisme))
            fiche.D2_BaseDUCS2 += cotisation.base;
        else if (isNew)
            fiche.D2_BaseDUCS2 = cotisation.montant;
        fiche.D2_Montant += cotisation.montant;
        declaration.assures[key].insert(salarie_->SA_No_Salarie);
        fiche.D2_NbAssures = int(declaration.assures[key].size());
    }

    void countEmployee(Declaration& declaration, const QString& organisme)
    {
        if (!declaration.salaries.insert(salarie_->SA_No_Salarie).second)
            return;
        enum { Apprenti, Ouvrier, Employe, Cadre, AgentDeMaitrise };
        const int categorie = fiche_->FP_DUCS_CategorieEffectifs;
        const DayNumber fin = PeriodeDUCS(declaration.entete).fin;
        const auto& societe = fiche_->FP_Societe_;
        const bool present = !isBefore(fin, societe.DateDEmbauche) &&
                             (societe.DateDepart == 0 || !isBefore(societe.DateDepart, fin));
        const bool counted = present && (!declaration.rattachement.EC_PDUCS_.ExclureApprenti ||
                                         categorie != Apprenti);
        const bool woman = salarie_->SA_Civilite != 0;
        auto& effectifs = declaration.entete.D1_Effectifs_;
        if (counted) {
            ++(woman ? effectifs.Femmes : effectifs.Hommes);
            ++effectifs.Total;
        }
        if (categorie == Apprenti)
            ++effectifs.Apprentis;
        else if (categorie == Ouvrier)
            ++effectifs.Ouvriers;
        else if (categorie == Employe || categorie == AgentDeMaitrise)
            ++effectifs.ETAM;
        else if (categorie == Cadre)
            ++effectifs.Cadres;
        ++effectifs.NbAssures;

        if (counted && TObjetDUCS::EstASSEDIC(organisme) &&
            site_->ET_Code != declaration.entete.ET_Etablissement) {
            F_DUCS1EFF& place = declaration.effectifs[site_->ET_Code];
            place.D1E_Etablissement = site_->ET_Code;
            ++(woman ? place.D1E_Effectifs_Femmes : place.D1E_Effectifs_Hommes);
        }
    }

    // Whether the run makes that declaration itself.
    bool isMade(const F_DUCS1& entete) const
    {
        const auto at = declarations_.find(keyOf(entete));
        return at != declarations_.end() && !at->second.dansLAnnee && !at->second.lignes.empty();
    }

    static bool isPurged(const F_DUCS1& entete)
    {
        return (entete.ZR_D1_FlagInfosGenerales & bulletinsPurges) != 0;
    }

    // Before anything is written.
    void askBeforeReplacing()
    {
        const auto look = [&](const F_DUCS1& entete) {
            const std::optional<F_DUCS1> stored = findDUCS(entete);
            if (stored && !estIntacte(*stored, tables_))
                kept_.emplace(keyOf(entete), *stored);
        };
        for (const auto& [key, declaration] : declarations_) {
            if (isMade(declaration.entete))
                look(declaration.entete);
        }
        for (const auto& [key, plan] : plans_) {
            for (const auto& annee : {plan.annee, plan.recapitulatif}) {
                if (annee)
                    look(*annee);
            }
        }
        if (kept_.empty())
            return;

        const std::map<Cle, double> due = dueInTheirPlace();
        QStringList shown, outdated;
        for (const auto& [key, stored] : kept_) {
            const double declared = sommeDesLignes(stored);
            const auto at = due.find(key);
            if (at == due.end() || enCentimes(at->second - declared) == 0) {
                name(shown, stored);
                continue;
            }
            outdated << programText(u"DUCECA").arg(tables_.source(stored), formatAmount(declared),
                                                   formatAmount(at->second));
            if (isPurged(stored)) // it is right, and the payslips are not all there
                name(bilan_.purgees, stored);
            else
                bilan_.depassees << outdated.back();
        }
        if (accord_ && accord_(outdated + shown)) {
            kept_.clear();
            bilan_.depassees = bilan_.purgees = {};
            return;
        }
        if (!accord_) {
            for (const auto& [key, stored] : kept_)
                name(bilan_.autres, stored);
        }
    }

    // What the payslips lead to for those that the user may keep. A longer declaration follows from
    // the shorter ones as they are stored, so all are written, read and taken back.
    std::map<Cle, double> dueInTheirPlace()
    {
        std::map<Cle, double> due;
        const BilanDUCS before = bilan_;
        const std::map<Cle, F_DUCS1> kept = std::exchange(kept_, {});
        {
            const Transaction neverCommitted;
            if (removeOutdated() && writeDeclarations() && writeYears()) {
                for (const auto& [key, stored] : kept) {
                    if (const std::optional<F_DUCS1> made = findDUCS(stored))
                        due[key] = sommeDesLignes(*made);
                }
            }
        }
        kept_ = kept;
        bilan_ = before;
        return due;
    }

    // Everything that follows is in the run's one transaction.
    void write()
    {
        Transaction transaction;
        bool done = true;
        if (options_.neant) {
            for (F_DUCS1& image : empty_) {
                if (!findDUCS(image)) {
                    done = done && DUCS_E_CreeEnteteNeant(image, true);
                    ++bilan_.declarations;
                }
            }
        } else {
            done = removeOutdated() && writeDeclarations() && writeYears();
            nameOthers();
        }
        if (!done || !transaction.commit())
            bilan_ = {.issue = BilanDUCS::Echec};
        else
            bilan_.issue =
                bilan_.declarations > 0 || !kept_.empty() ? BilanDUCS::Calculee : BilanDUCS::Rien;
    }

    // What the payslips, as they now are, no longer lead to would be declared and paid twice. So
    // would the month that was paid in a way that its quarter doesn't deduct.
    bool removeOutdated()
    {
        others_.clear();
        std::vector<F_DUCS1> outdated;
        for (const auto& [key, own] : replaced_) {
            const std::optional<F_DUCS1> stored = findDUCS(own);
            if (stored && !isMade(own))
                outdated.push_back(*stored);
        }
        for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
            const std::optional<F_DUCS1> demandee = askedFor(entete);
            if (!demandee || isMade(entete) || estRecapitulatif(entete, tables_))
                continue;
            const PlanDUCS& plan = planOf(*demandee);
            const Periode periode = PeriodeDUCS(entete);
            if (plan.annee && PeriodeDUCS(*plan.annee) == periode)
                continue; // written with the years
            bool itself = PeriodeDUCS(*demandee) == periode;
            bool part = false;
            bool deducted = plan.annee.has_value();
            for (const PlanDUCS::Partie& partie : plan.parties) {
                const bool within = !partie.dansLAnnee && covers(partie.entete, entete);
                itself |= !partie.dansLAnnee && PeriodeDUCS(partie.entete) == periode;
                part |= within;
                deducted |= within && isMade(partie.entete);
            }
            if (itself)
                outdated.push_back(entete);
            else if (part && !deducted)
                others_.push_back(entete);
        }
        return std::ranges::all_of(outdated, [this](const F_DUCS1& entete) {
            if (!findDUCS(entete))
                return true;
            if (estIntacte(entete, tables_))
                return deleteDUCS(entete);
            others_.push_back(entete);
            return true;
        });
    }

    void nameOthers()
    {
        for (const F_DUCS1& entete : others_) {
            const std::optional<F_DUCS1> stored = findDUCS(entete);
            name(stored && stored->D1_DUCSPrincipale != 0 ? bilan_.deduites
                 : isPurged(entete)                       ? bilan_.purgees
                                                          : bilan_.autres,
                 entete);
        }
    }

    // The shortest periods first: the longer ones deduct them.
    bool writeDeclarations()
    {
        for (const GenreDUCS genre : {GenreDUCS::Mois, GenreDUCS::Trimestre, GenreDUCS::Annee}) {
            for (auto& [key, declaration] : declarations_) {
                if (genreDeDeclaration(declaration.entete) != genre || !isMade(declaration.entete))
                    continue;
                if (kept_.contains(key)) {
                    if (!noteKept(declaration))
                        return false;
                    continue;
                }
                DeclarationEntiere entiere = finish(declaration);
                if (!writeDUCS(entiere.entete, entiere.lignes, entiere.effectifs) ||
                    !noteRegroupees(entiere.entete, entiere.entete, tables_))
                    return false;
                ++bilan_.declarations;
            }
        }
        return true;
    }

    // The declarations of a year follow those of its periods.
    bool writeYears()
    {
        return std::ranges::all_of(plans_, [this](const auto& entry) {
            const PlanDUCS& plan = entry.second;
            if (plan.annee && !kept_.contains(keyOf(*plan.annee)))
                return writeYear(plan);
            if (!plan.recapitulatif || kept_.contains(keyOf(*plan.recapitulatif)))
                return true;
            const auto former = dejaDeclare(*plan.recapitulatif, tables_).recapitulatif;
            if (!options_.edi && (!former || !isAnnualEDI(former->D1_TypeDUCS)))
                return writeRecapitulatif(*plan.recapitulatif, options_, tables_);
            if (former) // how its rates changed is known to its own run alone
                name(bilan_.recapitulatifs, *former);
            return true;
        });
    }

    bool writeYear(const PlanDUCS& plan)
    {
        std::vector<DeclarationEntiere> reste;
        for (const PlanDUCS::Partie& partie : plan.parties) {
            const auto at = declarations_.find(keyOf(partie.entete));
            if (!partie.dansLAnnee || at == declarations_.end() || at->second.lignes.empty())
                continue;
            reste.push_back(finish(at->second));
            if (isBefore(partie.periode.fin, PeriodeDUCS(plan.demandee).debut))
                bilan_.reprises << tables_.source(partie.entete) + " : " +
                                       FormateDate(partie.periode.debut) + " - " +
                                       FormateDate(partie.periode.fin);
        }
        if (!writeRegularisation(*plan.annee, reste, options_, tables_))
            return false;
        const std::optional<F_DUCS1> annee = findDUCS(*plan.annee);
        bilan_.declarations += annee ? 1 : 0;
        return std::ranges::all_of(reste, [&](const DeclarationEntiere& periode) {
            return noteRegroupees(periode.entete, *annee, tables_);
        });
    }

    void name(QStringList& names, const F_DUCS1& entete) const
    {
        const QString source = tables_.source(entete);
        if (!names.contains(source))
            names << source;
    }

    // What declares now what that declaration did, and its kind of periods; none when the run has
    // another scope.
    std::optional<std::pair<F_DUCS1, GenreDUCS>> currentSource(const F_DUCS1& entete) const
    {
        const F_ETA* site = tables_.etablissement(entete.ET_Etablissement);
        const F_KES* caisse = tables_.caisse(entete.EC_Caisse);
        const bool kind =
            entete.D1_TypeDUCS == TypeDUCS::Papier || entete.D1_TypeDUCS == TypeDUCS::EDI;
        if (!kind || !site || !caisse || !options_.plage.contient(*site) ||
            !options_.plage.contient(*caisse))
            return std::nullopt;
        const F_ETC* rattachement = tables_.rattachement(site->ET_Code, entete.EC_Caisse);
        F_DUCS1 source;
        source.ET_CodeAPE = site->ET_APE; // what was paid under another code is deducted
        source.ET_Etablissement = site->ET_Code;
        source.EC_Caisse = caisse->KE_Code;
        source.D1_GroupeInterne = entete.D1_GroupeInterne;
        return std::pair(source, rattachement ? genreOf(*rattachement) : genreOf(*caisse));
    }

    // That of the period in hand, of the same source.
    std::optional<F_DUCS1> askedFor(const F_DUCS1& entete) const
    {
        const auto source = currentSource(entete);
        const auto periode = source ? periodeOf(source->first, source->second) : std::nullopt;
        if (!periode)
            return std::nullopt;
        F_DUCS1 asked = source->first;
        setPeriodeDUCS(asked, source->second, *periode);
        return asked;
    }

    // What it counts of the payslips, or would if the user let it.
    void setCounted(F_DUCS1& entete, const Declaration& declaration)
    {
        const DayNumber comptes = awaitsPayslips(entete) ? dernierJourClos() : finDesPaies();
        entete.D1_BulletinsJusquAu = std::min(declaration.periode.fin, comptes);
        entete.D1_TotalBulletins = enCentimes(declaration.total);
        entete.ZR_D1_FlagInfosGenerales &= Byte(~bulletinsARevoir);
        if (isBefore(dernierJourClos(), entete.D1_BulletinsJusquAu))
            entete.ZR_D1_FlagInfosGenerales |= bulletinsARevoir;
    }

    bool awaitsPayslips()
    {
        if (!sitesACalculer_) {
            sitesACalculer_.emplace();
            for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
                if (attendSonCalcul(salarie))
                    sitesACalculer_->insert(salarie.ET_Etablissement);
            }
        }
        return !sitesACalculer_->empty();
    }

    // Whether somebody whose contributions it declares is still to be calculated.
    bool awaitsPayslips(const F_DUCS1& entete)
    {
        if (!awaitsPayslips())
            return false;
        return sitesACalculer_->contains(entete.ET_Etablissement) ||
               std::ranges::any_of(tables_.declaresA(entete.ET_Etablissement, entete.EC_Caisse),
                                   [this](const F_ETC& rattachement) {
                                       return sitesACalculer_->contains(rattachement.ET_Code);
                                   });
    }

    // The user has seen what the payslips give, and keeps his: it isn't offered again.
    bool noteKept(const Declaration& declaration)
    {
        const auto entetes = openFile<F_DUCS1>();
        if (!accord_ || !found(readRecord(entetes, kept_.at(keyOf(declaration.entete)).NoEnreg)))
            return true;
        setCounted(*entetes, declaration);
        return written(SMODIFIER(entetes));
    }

    // Its lines as they are declared, and what it pays.
    DeclarationEntiere finish(const Declaration& declaration)
    {
        DeclarationEntiere entiere{declaration.entete, {}, {}};
        F_DUCS1& entete = entiere.entete;
        const F_KES& caisse = *tables_.caisse(entete.EC_Caisse);
        const QString organisme = caisse.KE_DUCS_.CodeOrganisme;
        DUCS_E_RemplitEntete(entete, declaration.rattachement, caisse);
        entete.D1_.DateDeclaration = std::min(declaration.periode.fin, finDesPaies());
        setCounted(entete, declaration);
        entete.D1_TypeDUCS = Byte(DUCS_E_TypeDeclaration(options_, organisme));
        entete.ZR_D1_FlagInfosGenerales |= calculeeEtIntacte;

        std::vector<LigneDUCS> lignes;
        for (const auto& [key, ligne] : declaration.lignes)
            lignes.push_back(ligne);
        for (const LigneDUCS& lost :
             DUCS_E_RegroupeLignes(lignes, tables_, caisse.KE_DUCS_.Racine,
                                   declaration.rattachement.EC_PDUCS_, options_.edi))
            reportLostRate(entete, lost);
        const bool tellsParts =
            entete.D1_TypeDUCS == TypeDUCS::EDI && TObjetDUCS::EstConnu(organisme);
        const Periode whole = PeriodeDUCS(entete);
        for (const LigneDUCS& ligne : lignes) {
            F_DUCS2& fiche = entiere.lignes.emplace_back(ligne.fiche);
            if (tellsParts &&
                (ligne.periode.debut != whole.debut || ligne.periode.fin != whole.fin)) {
                fiche.D2_DebutPeriode = ligne.periode.debut;
                fiche.D2_FinPeriode = ligne.periode.fin;
            }
        }
        for (const auto& [site, effectif] : declaration.effectifs)
            entiere.effectifs.push_back(effectif);
        if (!totalDUCS(entete, entiere.lignes, declaration.rattachement, organisme, tables_))
            name(bilan_.sansPaiement, entete);
        return entiere;
    }

    void reportLostRate(const F_DUCS1& entete, const LigneDUCS& ligne)
    {
        const auto item = std::ranges::find_if(tables_.cotisations, [&](const F_RUB& rubrique) {
            return rubrique.RU_Caisse == ligne.fiche.D2_CaissePourCodeDUCS &&
                   rubrique.RU_CodeDUCS == ligne.fiche.D2_CodeDUCS && rubrique.RU_DASRisque != 0;
        });
        bilan_.oublis[{entete.ET_Etablissement,
                       item == tables_.cotisations.end() ? 0 : int(item->RU_Rubrique),
                       MontantNonDeclare::TauxSansLigne}] += ligne.montantAT;
    }

    OptionsDUCS options_;
    const SuiviDUCS& suivi_;
    const AccordDUCS& accord_;
    // First: without a table nothing would seem to be owed, and what is declared would go.
    const ReadGuard reads_;
    const TablesDUCS tables_;
    const bool everyFund_ = coversEveryFund(options_.plage); // as asked
    BilanDUCS bilan_;
    std::map<std::pair<Cle, GenreDUCS>, SourceDUCS> sources_; // when each has its own period
    std::map<Cle, PlanDUCS> plans_;                           // by the declaration asked for
    std::map<Cle, Declaration> declarations_;
    std::map<Cle, F_DUCS1> kept_; // the user's, which he doesn't let go
    std::map<Cle, F_DUCS1> incompletes_;
    // Those that an establishment made by itself, or a fund, of what is now declared with others.
    std::map<Cle, F_DUCS1> replaced_;
    std::vector<F_DUCS1> others_; // that stay, though they are not of this run
    std::vector<F_DUCS1> empty_;
    File<F_SAL> selection_;
    std::optional<std::set<std::pair<int, QString>>> paidItems_;
    std::optional<std::set<QString>> sitesACalculer_;

    // The employee in hand, at one of the places where he was paid.
    const F_SAL* salarie_ = nullptr;
    const F_RENSSAL* fiche_ = nullptr;
    const F_ETA* site_ = nullptr;
    Periode lue_;
    HistoriqueDePaie paie_;
    Periode sansBulletin_;
};

} // namespace

BilanDUCS DUCS_E_LanceCalcul(const OptionsDUCS& options, const SuiviDUCS& suivi,
                             const AccordDUCS& accord)
{
    return options.recapitulatif() ? DUCS_E_LanceRecapitulatifs(options)
                                   : Calcul(options, suivi, accord).run();
}

bool attendSonCalcul(const F_SAL& salarie)
{
    return DonneEtatPaieAffiche(salarie) == EtatPaie::ACalculer;
}

int DUCS_E_TypeDeclaration(const OptionsDUCS& options, const QString& organisme)
{
    if (options.neant)
        return options.edi ? TypeDUCS::NeantEDI : TypeDUCS::NeantPapier;
    if (!options.edi)
        return TypeDUCS::Papier;
    if (options.recapitulatifUrssaf && TObjetDUCS::EstURSSAF(organisme))
        return TypeDUCS::AnnuelleUrssaf;
    if (options.recapitulatifAssedic && TObjetDUCS::EstASSEDIC(organisme))
        return TypeDUCS::AnnuelleAssedic;
    return TypeDUCS::EDI;
}

} // namespace ravo
