// The training periods, with what an hour costs for each category of employees.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/training/session_costs.h"
#include "core/printing/import/exported_line.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "features/training/training.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { Liste = 840, FicheDeLaPeriode, Edition, DatesDuCalcul = 1267 };
constexpr int recalculerLesBudgets = 351;
constexpr int traitement = CommandeFormation::Periodes;
constexpr int tableDesMasques = 7256;
constexpr int dernierePeriode = 255;

F_PARFOR_PER periodeDe(int numero)
{
    F_PARFOR_PER periode;
    return numero != 0 && Get_PARFOR(numero, periode) ? periode : F_PARFOR_PER();
}

// The sessions of the open exercises that name the period in one of their years.
bool periodeUtilisee(int numero, std::size_t annees)
{
    return anyRecord<F_FORMATION>([&](const F_FORMATION& session) {
        return !estClose(session) &&
               std::any_of(session.FO_.begin(), session.FO_.begin() + annees,
                           [&](const auto& annee) { return annee.PeriodeDeCalcul == numero; });
    });
}

// --- The record

class FichePeriode : public Fiche<F_PARFOR_PER> {
public:
    explicit FichePeriode(const OptionsFiche& options) : Fiche(options)
    {
        bindRecord(taux_);
        bind("categorie", categorie_);
        rows_ = &MemoryRows::declare(*this, 1, lignes_, [this](const F_PARCAL& ligne) {
            taux_ = ligne;
            const auto sienne =
                std::ranges::find(categories_, ligne.FC_CodeCategorie, &EffectifPrevu::categorie);
            categorie_ = sienne == categories_.end() ? QString() : sienne->intitule;
        });
        declareTaux();
        onValidate(fiche.FT_.FORM_.DateDebutPeriode, [this](FieldCall& call) {
            const DayNumber fin = fiche.FT_.FORM_.DateFinPeriode;
            return yesIf(fin == 0 || !isBefore(fin, DayNumber(call.value.integer())));
        });
        onValidate(fiche.FT_.FORM_.DateFinPeriode, [this](FieldCall& call) {
            return yesIf(call.value.integer() == 0 || !isBefore(DayNumber(call.value.integer()),
                                                                fiche.FT_.FORM_.DateDebutPeriode));
        });
        FIN_STD_DeclareCommande(201, [this] { return compute(); });
        beforeSaving([this](CommandCall&) {
            recalcule_ = otherChanges() && !creating() &&
                         periodeUtilisee(fiche.FT_IndiceFiche, 1) &&
                         MAIN_AfficheMessage(Boite::Question, recalculerLesBudgets) == Reponse::Oui;
            return Check::GoOn;
        });
        editBeside<std::vector<F_PARCAL>>(programText(u"FORTAU"), lignes_, lus_,
                                          [this] { return readTaux(); });
        whileSaving([this] {
            return writeTauxDeLaPeriode(fiche.FT_IndiceFiche, lignes_) &&
                   (!recalcule_ || recomputeBudgets(fiche.FT_IndiceFiche));
        });
    }

private:
    // A deductible rate never exceeds its rate: lowering one lowers the other, a rate that was all
    // deductible stays so, and raising the deductible part beyond is refused unless there was no
    // rate yet.
    void declareTaux()
    {
        struct Paire {
            int champ;
            Real F_PARCAL::*taux;
            Real F_PARCAL::*deductible;
        };
        constexpr Paire paires[] = {
            {22, &F_PARCAL::FC_TauxSal_Budgete, &F_PARCAL::FC_TauxSal_Deductible},
            {24, &F_PARCAL::FC_TauxPat_Budgete, &F_PARCAL::FC_TauxPat_Deductible}};
        for (const Paire& paire : paires) {
            onValidate(paire.champ, [=, this](FieldCall& call) {
                const double avant = call.before.number();
                if (avant != 0 && taux_.*paire.deductible == avant) // all of it was
                    taux_.*paire.deductible = call.value.number();
                taux_.*paire.taux = call.value.number();
                limitTauxDeductibles(taux_);
                return keep(call);
            });
            onValidate(paire.champ + 1, [=, this](FieldCall& call) {
                if (taux_.*paire.taux == 0)
                    taux_.*paire.taux = call.value.number();
                else if (call.value.number() > taux_.*paire.taux)
                    return Answer::No;
                taux_.*paire.deductible = call.value.number();
                return keep(call);
            });
        }
    }

    Answer keep(const FieldCall& call)
    {
        if (call.value.number() < 0)
            return Answer::No;
        lignes_[rows_->current()] = taux_;
        return Answer::YesRedisplay;
    }

    ScreenAnswer compute()
    {
        const auto anneeAvant = [](DayNumber jour) {
            const CalendarDate date = DateDepuisJour(jour);
            const Periode mois = periodOfMonths(date.mois, date.annee, 1);
            return jour == mois.fin ? periodOfMonths(date.mois, date.annee - 1, 1).fin
                                    : JourDepuisDate(date.jour, date.mois, date.annee - 1);
        };
        const auto& dates = fiche.FT_.FORM_;
        if (dates.DateDebutPeriode == 0 || dates.DateFinPeriode == 0) {
            bip_erreur();
            return ScreenAnswer::Stay;
        }
        const auto demande = std::make_shared<ContexteStandard>();
        Day du = anneeAvant(dates.DateDebutPeriode);
        Day au = anneeAvant(dates.DateFinPeriode);
        demande->bind("du", du);
        demande->bind("au", au);
        if (OuvreEcran(DatesDuCalcul, demande) != Commande::Valider)
            return ScreenAnswer::Stay;
        progression_.pendant([&] {
            const int total = int(SFINFO(openFile<F_SAL>()).used);
            int faits = 0;
            const auto calcules = computeTauxDeLaPeriode(fiche.FT_IndiceFiche, {du, au}, [&] {
                return progression_.avance(++faits, total);
            });
            if (calcules)
                lignes_ = *calcules;
        });
        return ScreenAnswer::Redisplay;
    }

    void newRecord() override
    {
        PARFOR_PrepareClePeriode(fiche, 1);
        for (int numero = 1; numero <= dernierePeriode; ++numero) {
            F_PARFOR_PER prise;
            if (Get_PARFOR(numero, prise))
                continue;
            fiche.FT_IndiceFiche = Byte(numero);
            break;
        }
    }

    void recordLoaded() override
    {
        setSubtitle(fiche.FT_.FORM_.IntitulePeriode);
        lus_ = lignes_ = readTaux();
    }

    // One for each category.
    std::vector<F_PARCAL> readTaux() const
    {
        std::vector<F_PARCAL> lignes;
        const std::vector<F_PARCAL> stockes = tauxDeLaPeriode(fiche.FT_IndiceFiche);
        for (const EffectifPrevu& categorie : categories_) {
            const auto sien =
                std::ranges::find(stockes, categorie.categorie, &F_PARCAL::FC_CodeCategorie);
            F_PARCAL& ligne = lignes.emplace_back(sien == stockes.end() ? F_PARCAL() : *sien);
            ligne.FC_CodePeriode = fiche.FT_IndiceFiche;
            ligne.FC_CodeCategorie = categorie.categorie;
        }
        return lignes;
    }

    Neighbour filter() override
    {
        return fichier->FT_TypeFiche == TypeFiche::Periode ? Neighbour::Take : Neighbour::Stop;
    }

    bool otherChanges() override { return lignes_ != lus_; }

    // The budgets of the individual pay lines, from each session's own headcounts. A session takes
    // its rates from the period of its first year.
    static bool recomputeBudgets(int periode)
    {
        for (const F_FORMATION& fiche : records(openFile<F_FORMATION>(), 1)) {
            if (fiche.FO_[0].PeriodeDeCalcul != periode || estClose(fiche))
                continue;
            SessionDeFormation session = readSession(fiche);
            computeCouts(session.couts, reglesDe(session));
            if (!writeCoutsDeLaSession(fiche.FO_Code, session.couts))
                return false;
        }
        return true;
    }

    const std::vector<EffectifPrevu> categories_ = categoriesDeSalaries();
    std::vector<F_PARCAL> lignes_;
    std::vector<F_PARCAL> lus_;
    F_PARCAL taux_;
    QString categorie_;
    MemoryRows* rows_;
    bool recalcule_ = false;
    Progression progression_{*this};
};

// --- The print

struct EditionPeriodes : EditionIntervalle {
    struct Ligne {
        F_PARFOR_PER periode;
        F_PARCAL taux;
        QString categorie;
        int bloc = 1;
    };

    EditionPeriodes()
    {
        std::vector<Borne> codes;
        for (const F_PARFOR_PER& periode : periodes())
            codes.push_back(
                {numberCode(periode.FT_IndiceFiche), periode.FT_.FORM_.IntitulePeriode});
        declareRange(codes, [](QString& code, const QString&) {
            int periode = code.toInt();
            const bool choisie = PARCAL_L_ChoisitPeriode(periode);
            code = numberCode(periode);
            return choisie;
        });
        bindRecord(ligne_.periode);
        bindRecord(ligne_.taux);
        bind("categorie", ligne_.categorie);
        onLevel(0,
                lectureDuTableau(lignes_,
                                 [this](const Ligne& ligne) {
                                     ligne_ = ligne;
                                     exportee_ = ligne.bloc == 1
                                                     ? exportees_.ligne("FT", ligne.periode)
                                                     : exportees_.ligne("FR", ligne.taux);
                                 }),
                [this] { return Blocs{ligne_.bloc}; });
    }

    static std::vector<F_PARFOR_PER> periodes()
    {
        std::vector<F_PARFOR_PER> lues;
        const auto fichier = openFile<F_PARFOR_PER>();
        PARFOR_PrepareClePeriode(*fichier, 0);
        for (const F_PARFOR_PER& periode : recordsOf(fichier, 1, &F_PARFOR_PER::FT_TypeFiche))
            lues.push_back(periode);
        return lues;
    }

    bool composeRangs() override
    {
        setMasque(tableDesMasques, export_);
        lignes_.clear();
        const std::vector<EffectifPrevu> categories = categoriesDeSalaries();
        for (const F_PARFOR_PER& periode : periodes()) {
            if (!inRange(numberCode(periode.FT_IndiceFiche)))
                continue;
            lignes_.push_back({.periode = periode});
            const std::vector<F_PARCAL> taux = tauxDeLaPeriode(periode.FT_IndiceFiche);
            for (const EffectifPrevu& categorie : categories) {
                const auto sien =
                    std::ranges::find(taux, categorie.categorie, &F_PARCAL::FC_CodeCategorie);
                if (export_ && sien == taux.end())
                    continue;
                Ligne& ligne = lignes_.emplace_back(
                    Ligne{.periode = periode, .categorie = categorie.intitule, .bloc = 2});
                if (sien != taux.end())
                    ligne.taux = *sien;
                ligne.taux.FC_CodeCategorie = categorie.categorie;
            }
        }
        return !lignes_.empty() || nothingToPrint();
    }

    std::vector<Ligne> lignes_;
    Ligne ligne_;
    const LignesExportees exportees_;
};

// --- The list

struct ListePeriodes : ContexteListe {
    File<F_PARFOR_PER> periode = files().add<F_PARFOR_PER>();

    explicit ListePeriodes(ModeListe mode, int numero = 0)
    {
        PARFOR_PrepareClePeriode(periode, Byte(numero));
        FSS_L_InitContexteListe({.fichier = periode, .mode = mode});
        FSS_L_DeclareRecherche(periode->FT_IndiceFiche, periode->FT_.FORM_.IntitulePeriode);
        onListCommand({Commande::Creer, Commande::Modifier}, [](OptionsFiche options) {
            options.serie = false;
            OuvreEcran(FicheDeLaPeriode, std::make_shared<FichePeriode>(options),
                       {.workspace = true});
        });
        onListCommand(Commande::Imprimer,
                      [] { OuvreEcran(Edition, std::make_shared<EditionPeriodes>()); });
        onListCommand(Commande::Supprimer, [this] {
            const int numero = periode->FT_IndiceFiche;
            FSS_S_OuvreFiche(*this, periode,
                             {.test =
                                  [=] {
                                      return SocieteCourante->DonneParforPG().DonnePeriodeRef() !=
                                                 numero &&
                                             !periodeUtilisee(numero, F_FORMATION().FO_.size());
                                  },
                              .after =
                                  [=] {
                                      std::vector<F_PARCAL> aucun;
                                      return writeTauxDeLaPeriode(numero, aucun);
                                  },
                              .reserve = reserveDeletion,
                              .designation = periode->FT_.FORM_.IntitulePeriode,
                              .testFirst = true});
        });
    }

    RowAnswer acceptLigne() override
    {
        if (periode->FT_TypeFiche != TypeFiche::Periode)
            return RowAnswer::Stop;
        return acceptIf(!isStub(periode->ZR_FT_FlagInfosGenerales));
    }

    bool prepareCle(Bord bord) override
    {
        PARFOR_PrepareClePeriode(periode, bord == Bord::Debut ? 0 : dernierePeriode);
        return true;
    }
};

} // namespace

QString libellePeriode(int periode)
{
    const auto& dates = periodeDe(periode).FT_.FORM_;
    return dates.DateDebutPeriode == 0
               ? QString()
               : FormateDate(dates.DateDebutPeriode) + " - " + FormateDate(dates.DateFinPeriode);
}

void PARCAL_L_GerePeriodes()
{
    EXECUTE2_OuvreListe<ListePeriodes>(traitement, Liste, ModeListe::Gestion);
}

bool PARCAL_L_ChoisitPeriode(int& periode)
{
    const auto liste = chooseInList<ListePeriodes>(traitement, Liste, ModeListe::Choix, periode);
    if (liste)
        periode = liste->periode->FT_IndiceFiche;
    return bool(liste);
}

void registerTrainingPeriods()
{
    registerCommand(
        {.numero = traitement, .prealables = {Prealable::Societe}, .run = PARCAL_L_GerePeriodes});
    declareScreenSample(Liste, PARCAL_L_GerePeriodes);
    declareScreenSample(FicheDeLaPeriode, [] {
        OuvreEcran(FicheDeLaPeriode, std::make_shared<FichePeriode>(OptionsFiche{
                                         .record = EditionPeriodes::periodes().front().NoEnreg}));
    });
    declareScreenSample(DatesDuCalcul, FicheDeLaPeriode, {.number = 201});
    declareScreenSample(Edition, [] { OuvreEcran(Edition, std::make_shared<EditionPeriodes>()); });
}

} // namespace ravo
