// The record of a nature, with what its events feed.
#include "features/time/parameters/natures.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/parameters/constants/groups/cumul_chooser.h"
#include "features/time/parameters/table_fields.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/common/bounded_fields.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/screens/lists/memory_rows.h"

#include <algorithm>

namespace ravo {

namespace {

using namespace OptionNature;

constexpr int ecranNature = 1093;
constexpr int reservationEcriture = 2001;
constexpr int LastPrintCumul = 10;
enum Message { SuivanteRetiree = 352, UtiliseeEnFormation = 445 };
enum Groupe { Libelles = 210, LigneCumul = 213 };
enum CommandeNature { ChoisirCumuls = 205, RetirerCumul, Ventiler };
enum Operation : Byte { Ajouter = 0, Aucune, Soustraire };

// clang-format off
enum Champ { Valeur = 4, NombreSaisissable = 10, Reaffiche = 19, Options = 24, Compteur = 51,
             NombreAlimente = 76, Soldes = 78, SiArret = 80, OptionDeGrille = 82, SiAbsence };
enum Libelle { DuGroupe = 2, DuMotif, DeLaSuivante, DeLaRubriqueSuivie, DeLaRubriqueVentilee,
               DuCumulVentile, DeLaRubrique = 19, DesIndemnites };
// clang-format on

Operation operationOf(const BitSet<8>& plus, const BitSet<8>& moins, int member)
{
    return plus.test(member) ? Ajouter : moins.test(member) ? Soustraire : Aucune;
}

void setOperation(BitSet<8>& plus, BitSet<8>& moins, int member, long long operation)
{
    plus.set(member, operation == Ajouter);
    moins.set(member, operation == Soustraire);
}

QString intituleRubrique(int code)
{
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, code);
    return code != 0 && found(SCHERCHER(rubriques, 2)) ? rubriques->RU_Intitule.text() : QString();
}

class FicheNature : public FicheCodee<F_GHR> {
public:
    explicit FicheNature(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_GHR& nature) { return ValueRef(nature.NE_Code); }, code)
    {
        markStubsIn(fiche.ZR_NE_FlagInfosGenerales);
        bindTexts(*this, Libelles, [this](int numero) { return libelle(numero); });
        declareGeneral();
        declareOptions();
        declareGrid();
        declareCumuls();
        declareItem();
        declareControls();
        declareBreakdown();
        if (planEnLectureSeule())
            beforeSaving(refuseDansLePlan);
        reserveForWriting([] { return ReserveTraitementListe(reservationEcriture); });
        editBeside<CumulsDeNature>(programText(u"TPSALI"), lignes_, stored_,
                                   [this] { return GHR_M_LitCumuls(fiche.NE_Code); });
        whileSaving([this] {
            return GHR_M_EcritCumuls(fiche.NE_Code, lignes_) &&
                   (source_.isEmpty() || GHR_M_CopieVentilations(source_, fiche.NE_Code));
        });
    }

private:
    bool has(int option) const { return fiche.NE_BaseDeCalcul.test(option); }

    void newRecord() override
    {
        source_ = copying() ? fiche.NE_Code : ShortString<4>();
        FicheCodee::newRecord();
        fiche.ZR_NE_FlagInfosGenerales = 0;
        if (copying())
            return;
        fiche.NE_TypeNombre = fiche.NE_SousType = 1;
        fiche.NE_EnPlusRubrique = fiche.NE_RepartitionRubrique = 1;
        fiche.NE_BaseDeCalcul.set(DansLaGrille);
        fiche.NE_BaseDeCalcul.set(GenereeAuReel);
    }

    void recordLoaded() override
    {
        setSubtitle((fiche.NE_Code.text() + ' ' + fiche.NE_Intitule.text()).trimmed());
        const ShortString<4> code = creating() ? source_ : fiche.NE_Code;
        lignes_ = stored_ = code.isEmpty() ? CumulsDeNature() : GHR_M_LitCumuls(code);
    }

    void written() override
    {
        stored_ = lignes_;
        source_.clear();
    }

    bool otherChanges() override { return lignes_ != stored_; }

    Answer saisieDuCode(FieldCall& call) override
    {
        if (call.validating() && !call.value.text().isEmpty())
            call.value.setText(call.value.text().rightJustified(fiche.NE_Code.capacity, '0'));
        return FicheCodee::saisieDuCode(call);
    }

    // The values that the screen shows in another form than the record's.
    void showRecord() override
    {
        saisissable_ = !(fiche.NE_NombreDefaut.flags & NombreNonSaisissable);
        monetaire_ = fiche.NE_NombreDefaut.flags & NombreMonetaire;
        grille_ = has(GenereeAuPrevu) ? 2 : has(GenereeAuReel);
        for (int total = 0; total < int(effets_.size()); ++total)
            effets_[total] =
                operationOf(fiche.NE_TravailAAjouter, fiche.NE_TravailASoustraire, total);
        cumulVentile_ = {};
        if (const F_CST* cumul = cumulVentileDe(donnees_, fiche))
            cumulVentile_.setCode(cumul->CT_Code);
    }

    QString libelle(int numero)
    {
        switch (numero) {
        case DuGroupe:
            return intituleTableTemps(TableTemps::Groupes, fiche.GT_CodeRegroupement);
        case DuMotif:
            return libelleCode(NatureCode::CodeTable, fiche.TA_MotifArret, TypeTable::MotifAbsence);
        case DeLaSuivante:
            return intituleNature(fiche.NE_CodeSuivante);
        case DeLaRubriqueSuivie:
            return intituleRubrique(fiche.NE_EditionApresRUB);
        case DeLaRubriqueVentilee:
            return intituleRubrique(fiche.RU_RubriqueAnalytique);
        case DuCumulVentile:
            return intituleConstante(cumulVentile_);
        case DeLaRubrique:
            return intituleRubrique(lignes_.rubrique.ACG_Rubrique);
        default:
            return intituleRubrique(fiche.NE_RubriqueIJSSEstimees);
        }
    }

    static Answer saisieRubrique(FieldCall& call)
    {
        return controlCode(call, NatureCode::Rubrique);
    }
    static Answer saisieValeur(FieldCall& call) { return CST_ControleCodeConstante(call); }

    void declareGeneral()
    {
        const auto entered = [this] { return !has(GenerationAutomatique); };
        bind("saisissable", saisissable_);
        bind("monetaire", monetaire_);
        onValidate(Valeur, saisieValeur);
        onField(Reaffiche, reaffiche);
        onField(fiche.NE_TypeNombre, [this](FieldCall& call) {
            if (call.displaying())
                offreLesTypes(call);
            if (call.validating() && call.changed())
                fiche.NE_SousType = call.value.integer() != 0;
            return reaffiche(call);
        });
        onField(fiche.NE_SousType, [this](FieldCall& call) {
            if (call.displaying())
                offreLesSousTypes(call, fiche.NE_TypeNombre, programText(u"TPSAUC"));
            return Answer::Yes;
        });
        onValidate(fiche.GT_CodeRegroupement,
                   [](FieldCall& call) { return saisieTableTemps(call, TableTemps::Groupes); });
        onValidate(NombreSaisissable, [this](FieldCall& call) {
            ValueCopy(call.value).storeInto(call.field.donnee);
            Byte& flags = fiche.NE_NombreDefaut.flags;
            flags &= Byte(~(NombreNonSaisissable | NombreMonetaire));
            flags |= (saisissable_ ? 0 : NombreNonSaisissable) | (monetaire_ ? NombreMonetaire : 0);
            return Answer::Yes;
        });
        champSi(*this, fiche.NE_NombreParJour, entered);
        champSi(*this, fiche.NE_PeriodiciteAuto, std::not_fn(entered));
        champSi(*this, fiche.NE_CodeSuivante, entered, [this](FieldCall& call) {
            return saisieNature(call,
                                [this](const F_GHR& n) { return n.NE_Code != fiche.NE_Code; });
        });
        champSi(
            *this, fiche.TA_MotifArret, [this] { return fiche.NE_SaisieMotifArret != MotifAbsent; },
            [](FieldCall& call) {
                return controlCode(call, NatureCode::CodeTable, TypeTable::MotifAbsence);
            });
        const auto rounding = [this](const Byte& type, Operand& value) {
            onField(value, [&type](FieldCall& call) {
                if (type == 0)
                    return call.displaying() ? Answer::Disabled : yesIf(call.validating());
                return saisieValeur(call);
            });
        };
        rounding(fiche.NE_TypeArrondiHeureArrivee, fiche.NE_ValeurArrondiHeureArrivee);
        rounding(fiche.NE_TypeArrondiHeureDepart, fiche.NE_ValeurArrondiHeureDepart);
        champSi(
            *this, Soldes, [this] { return fiche.NE_NatureActiveFluxConges; }, saisieValeur);
        champSi(*this, fiche.NE_ArretsDeTravail, [this] { return has(AbsenceReelle); });
        champSi(*this, SiArret, [this] { return fiche.NE_ArretsDeTravail; });
        champSi(
            *this, fiche.NE_RubriqueIJSSEstimees, [this] { return fiche.NE_ArretsDeTravail; },
            saisieRubrique);
        champSi(
            *this, fiche.NE_ImpactDirect, [this] { return mayActDirectly(); },
            [this](FieldCall& call) { return changeImpact(call); });
        champSi(
            *this, fiche.NE_EditionApresRUB, [this] { return has(Commentaire); }, saisieRubrique);
        onValidate(fiche.NE_CumulEdition, upTo(LastPrintCumul));
    }

    bool mayActDirectly() const
    {
        return parametresTemps().ImpactDirectSurBulletin || has(AbsenceReelle) ||
               has(AbsencePrevue) || fiche.NE_ImpactDirect;
    }

    static bool hasRecordedEvents()
    {
        FileOwner apart;
        ContexteEvaluation contexte(apart);
        for (const F_SAL& salarie : records(apart.files().add<F_SAL>(), 1)) {
            if (salarie.SA_Etat_Paie != EtatPaie::Cloture &&
                LIRE_SAL(apart.files(), salarie.SA_No_Salarie, LireSal::Fiche) &&
                hasEnregistrementADefaire(contexte))
                return true;
        }
        return false;
    }

    // Closed payslips took them, and no recording has passed over them yet.
    bool hasDirectEventsToRecord() const
    {
        const File<F_GHRSAL> evenements = openFile<F_GHRSAL>();
        for (const F_RENSSAL& salarie : records(openFile<F_RENSSAL>(), 1)) {
            const DayNumber first = addDays(salarie.FP_GHR_DateDerEnreg, 1);
            const DayNumber paid = dernierJourPaye(salarie);
            for (const F_GHRSAL& evenement :
                 evenementsValides(evenements, salarie.SA_No_Salarie, first, paid)) {
                if (evenement.NE_CodeNature == fiche.NE_Code && !isCancelled(evenement))
                    return true;
            }
        }
        return false;
    }

    // An event that has counted in one way must not count in the other.
    Answer changeImpact(const FieldCall& call)
    {
        if (creating() || !call.changed() || parametresTemps().ImpactDirectSurBulletin)
            return Answer::YesRedisplay;
        const bool recorded = hasRecordedEvents();
        if (!recorded && (call.value.integer() != 0 || !hasDirectEventsToRecord()))
            return Answer::YesRedisplay;
        MAIN_AfficheBoite(Boite::Information, programText(recorded ? u"TPSDIR" : u"TPSIND"));
        return Answer::No;
    }

    void declareOptions()
    {
        const auto validate = [this](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            BitSet<2> options;
            ValueCopy(call.value).storeInto(options);
            const auto clears = [&](int option) { return has(option) && !options.test(option); };
            if (has(AbsenceDeFormation) &&
                (clears(AbsenceReelle) || clears(AbsenceDeFormation) || clears(AbsencePrevue)) &&
                natureDansLesTablesRH(fiche.NE_Code)) {
                MAIN_AfficheMessage(Boite::Information, UtiliseeEnFormation);
                return Answer::No;
            }
            // The grid would count once more what the generation counts.
            const bool generated =
                options.test(GenerationAutomatique) && !has(GenerationAutomatique);
            fiche.NE_BaseDeCalcul = options;
            if (generated)
                fiche.NE_BaseDeCalcul.set(DansLaGrille, false);
            followOptions();
            ValueCopy(fiche.NE_BaseDeCalcul).storeInto(call.value);
            return Answer::YesRedisplay;
        };
        onValidate(Options, validate);
        champSi(
            *this, OptionDeGrille, [this] { return has(DansLaGrille); }, validate);
        champSi(
            *this, SiAbsence, [this] { return has(AbsenceReelle); }, validate);
    }

    // Empties what depends on an option that is off.
    void followOptions()
    {
        if (!has(Commentaire))
            fiche.NE_EditionApresRUB = 0;
        if (!has(VentileRubrique))
            fiche.RU_RubriqueAnalytique = 0;
        if (!has(VentileConstante))
            setBrokenDownCumul(0);
        if (!has(AbsenceReelle)) {
            fiche.NE_ArretsDeTravail = 0;
            fiche.NE_BaseDeCalcul.set(AbsenceDeFormation, false);
        }
        if (!has(DansLaGrille)) {
            setGridLine(0);
            fiche.NE_TravailAAjouter = fiche.NE_TravailASoustraire = {};
        }
        if (has(GenerationAutomatique)) {
            fiche.NE_NombreParJour = 0;
            if (!std::exchange(fiche.NE_CodeSuivante, {}).isEmpty())
                MAIN_AfficheMessage(Boite::Information, SuivanteRetiree);
        }
        showRecord();
    }

    void setGridLine(long long choice)
    {
        fiche.NE_BaseDeCalcul.set(GenereeAuReel, choice >= 1);
        fiche.NE_BaseDeCalcul.set(GenereeAuPrevu, choice == 2);
    }

    void declareGrid()
    {
        const auto hasOwnLine = [this] {
            return has(DansLaGrille) &&
                   (fiche.NE_Code.isEmpty() || (fiche.NE_Code != parametresTemps().NatureHTrav &&
                                                fiche.NE_Code != parametresTemps().NaturePause));
        };
        bind("grille", grille_);
        bind("surLeTravail", effets_[0]);
        bind("surLaPause", effets_[1]);
        champSi(*this, grille_, hasOwnLine, [this](FieldCall& call) {
            setGridLine(call.value.integer());
            return Answer::Yes;
        });
        for (int total = 0; total < int(effets_.size()); ++total)
            champSi(*this, effets_[total], hasOwnLine, [=, this](FieldCall& call) {
                setOperation(fiche.NE_TravailAAjouter, fiche.NE_TravailASoustraire, total,
                             call.value.integer());
                return Answer::Yes;
            });
    }

    void declareCumuls()
    {
        bindRecord(constante_, "cumul");
        bindGroup(LigneCumul, [this](int numero) -> ValueRef {
            F_ACUMULERGHR& ligne = cumuls_.hasCurrent() ? lignes_.cumuls[cumuls_.current()] : none_;
            return std::array<ValueRef, 3>{ligne.ACG_Operation, ligne.ACG_Nombre,
                                           ligne.ACG_NombreParJour}[numero - 1];
        });
        FIN_STD_DeclareCommande(ChoisirCumuls, [this] {
            chooseCumuls();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(RetirerCumul, [this] {
            if (cumuls_.hasCurrent())
                lignes_.cumuls.erase(lignes_.cumuls.begin() + cumuls_.current());
            return ScreenAnswer::Redisplay;
        });
    }

    void loadCumul(int row)
    {
        const F_CST* cumul = donnees_.constanteDuCumul(lignes_.cumuls[row].ACG_Constante);
        constante_ = cumul ? *cumul : F_CST();
    }

    void chooseCumuls()
    {
        EnsembleCumuls plus, moins;
        for (const F_ACUMULERGHR& ligne : lignes_.cumuls) {
            if (ligne.ACG_Operation != Aucune)
                BSEL_D_AjouteCumulEnsemble(ligne.ACG_Operation == Ajouter ? plus : moins,
                                           ligne.ACG_Constante);
        }
        if (!CUMCST_ModifieEnsembles(plus, &moins))
            return;
        const std::vector<F_ACUMULERGHR> former = std::exchange(lignes_.cumuls, {});
        for (const auto& [numero, cumul] : donnees_.constantesDesCumuls()) {
            const bool adds = BSEL_D_CumulDansEnsemble(plus, numero);
            if (!adds && !BSEL_D_CumulDansEnsemble(moins, numero))
                continue;
            const auto kept =
                std::ranges::find(former, numero, [](auto& l) { return int(l.ACG_Constante); });
            F_ACUMULERGHR ligne = kept != former.end() ? *kept : F_ACUMULERGHR();
            ligne.ACG_Constante = numero;
            ligne.ACG_Operation = adds ? Ajouter : Soustraire;
            lignes_.cumuls.push_back(ligne);
        }
    }

    bool feeds(int rubrique, long long element)
    {
        const F_RUB* item = donnees_.rubrique(rubrique);
        return item && acceptsEvents(item->RU_type, item->RU_Formule, Element(element));
    }

    void declareItem()
    {
        F_ACUMULERGHR& ligne = lignes_.rubrique;
        const auto hasItem = [&ligne] { return ligne.ACG_Rubrique != 0; };
        bindRecord(ligne, "rubrique");
        onValidate(ligne.ACG_Rubrique, [&ligne, this](FieldCall& call) {
            const Answer answer = saisieRubrique(call);
            const int rubrique = int(call.value.integer());
            if (!accepts(answer) || rubrique == ligne.ACG_Rubrique)
                return answer;
            ligne.ACG_Operation = AjouteALaRubrique;
            if (!feeds(rubrique, ligne.ACG_Element))
                ligne.ACG_Element =
                    int(feeds(rubrique, 0) ? Element::Nombre : Element::MontantSalarial);
            if (has(Commentaire) && fiche.NE_EditionApresRUB == 0)
                fiche.NE_EditionApresRUB = rubrique;
            return answer;
        });
        champSi(*this, ligne.ACG_Element, hasItem, [&ligne, this](FieldCall& call) {
            return !call.changed() || feeds(ligne.ACG_Rubrique, call.value.integer())
                       ? Answer::Yes
                       : refuseAvec(call, programText(u"TPSELE"));
        });
        champSi(*this, NombreAlimente, hasItem, [](FieldCall& call) {
            return call.value.operand() ? saisieValeur(call) : Answer::Yes;
        });
    }

    void declareControls()
    {
        bindRecord(compteur_, "compteur");
        bind("operation", operation_);
        MemoryRows::declare(*this, 2, compteurs_, [this](const F_CST& compteur) {
            compteur_ = compteur;
            operation_ =
                operationOf(fiche.NE_CtrlAAjouter, fiche.NE_CtrlASoustraire, compteur.CT_Operande1);
        });
        onValidate(Compteur, [this](FieldCall& call) {
            setOperation(fiche.NE_CtrlAAjouter, fiche.NE_CtrlASoustraire, compteur_.CT_Operande1,
                         call.value.integer());
            return Answer::Yes;
        });
    }

    void setBrokenDownCumul(int numero)
    {
        EnsembleCumuls ensemble;
        BSEL_D_AjouteCumulEnsemble(ensemble, numero);
        fiche.NE_CstesAnalytiques = ensemble[0];
        fiche.NE_CstesAnalytiquesBis = ensemble[1];
        fiche.NE_CstesAnalytiquesUtilis = ensemble[2];
    }

    void declareBreakdown()
    {
        bind("cumulVentile", cumulVentile_);
        enabledIf(fiche.NE_AffectationAnalytique, [this] { return fiche.NE_Axes.test(0); });
        champSi(
            *this, fiche.RU_RubriqueAnalytique, [this] { return has(VentileRubrique); },
            saisieRubrique);
        champSi(*this, fiche.NE_RepartitionRubrique, [this] { return has(VentileRubrique); });
        champSi(
            *this, cumulVentile_, [this] { return has(VentileConstante); },
            [this](FieldCall& call) {
                const auto isCumul = [](const F_CST& c) { return c.CT_TypeCst == ConstanteCumul; };
                if (!needsCheck(call))
                    return Answer::Yes;
                if (!accepts(CST_ControleCodeConstante(call, isCumul)))
                    return Answer::No;
                const F_CST* cumul = donnees_.BSEL_D_LitConstante(call.value.operand()->code());
                setBrokenDownCumul(cumul && isCumul(*cumul) ? int(cumul->CT_Operande1) : 0);
                return Answer::YesRedisplay;
            });
        // A nature that is not stored yet has nothing to attach its breakdown to.
        FIN_STD_DeclareTestCommande(
            Ventiler, [this](CommandCall& call) { return creating() ? call.stay() : Check::GoOn; });
        FIN_STD_DeclareCommande(Ventiler, [this] {
            ANA_VentilationEntite(GenreVentilation::Nature, fiche.NE_Code);
            return ScreenAnswer::Stay;
        });
    }

    DonneesDePaie donnees_;
    ShortString<4> source_; // of a copy
    CumulsDeNature lignes_;
    CumulsDeNature stored_;
    F_ACUMULERGHR none_;
    F_CST constante_;
    MemoryRows cumuls_{*this, 1, [this] { return int(lignes_.cumuls.size()); },
                       [this](int row) { loadCumul(row); }};
    std::vector<F_CST> compteurs_ = cumulsDeControle();
    F_CST compteur_;
    Byte operation_ = Aucune;

    bool saisissable_ = true;
    bool monetaire_ = false;
    Byte grille_ = 0;
    std::array<Byte, 2> effets_{}; // on the hours worked, and on the break
    Operand cumulVentile_;
};

} // namespace

std::vector<F_CST> cumulsDeControle()
{
    std::vector<F_CST> cumuls;
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumulControle, 0);
    for (const F_CST& constante : recordsOf(constantes, 2, &F_CST::CT_TypeCst)) {
        if (constante.CT_Operande1 >= F_GHR().NE_CtrlAAjouter.capacity)
            break;
        cumuls.push_back(constante);
    }
    return cumuls;
}

const F_CST* cumulVentileDe(DonneesDePaie& donnees, const F_GHR& nature)
{
    const EnsembleCumuls ventiles{nature.NE_CstesAnalytiques, nature.NE_CstesAnalytiquesBis,
                                  nature.NE_CstesAnalytiquesUtilis};
    const F_CST* found = nullptr;
    for (const auto& [numero, cumul] : donnees.constantesDesCumuls()) {
        if (BSEL_D_CumulDansEnsemble(ventiles, numero))
            found = &cumul;
    }
    return found;
}

void GHR_M_OuvreFiche(const OptionsFiche& options)
{
    openFiche<FicheNature>(ecranNature, options);
}

void GHR_M_CreeNature(QString& code)
{
    manageFiche<FicheNature>(ecranNature, code, OptionsFiche{.mode = ModeFiche::Creation}, code);
}

} // namespace ravo
