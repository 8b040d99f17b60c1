// The prepared records of the DAS, which the user corrects before the file is written.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/fee_amounts.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "features/das/rules/das_zones.h"
#include "features/das/screens/das/das_screens.h"
#include "features/das/screens/das/declaration_panel.h"
#include "features/das/screens/fees/fee_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"

#include <QLocale>

namespace ravo {
namespace {

enum Ecran {
    ListeSalaries = 352,
    FicheSalarie = 451,
    ListeEtablissements = 453,
    FicheEtablissement = 454,
    ListeHonorairesDeclares = 6604,
    FicheHonoraires = 6608
};

template <typename Date, typename Heure>
void stampNow(Date& date, Heure& heure)
{
    const TDateHeure now = DECL_UT_MomentDeCorrection(date, heure);
    date = now.date;
    heure = now.heure;
}

bool noteCorrection(int etape)
{
    const auto parametres = openFile<F_DAS0>();
    if (!ChargeParametresDAS(parametres))
        return false;
    parametres->DO_.DateHeure[etape] = DECL_UT_Maintenant();
    return written(SMODIFIER(parametres));
}

class SalarieDAS : public Fiche<F_DAS> {
public:
    explicit SalarieDAS(const OptionsFiche& options) : Fiche(options)
    {
        constexpr int champBase = 42;
        // They make the key.
        const auto typedOnce = [this](FieldHandler validate) {
            return [=, this](FieldCall& call) {
                if (call.validating())
                    return validate(call);
                return creating() ? Answer::Yes : Answer::Disabled;
            };
        };
        onField(fiche.SA_Matricule,
                typedOnce([this](FieldCall& call) { return takeEmployee(call); }));
        onField(fiche.ET_Etablissement, typedOnce([](FieldCall& call) {
                    return controlCode(call, NatureCode::Etablissement);
                }));
        beforeSaving([this](CommandCall& call) {
            if (fiche.SA_Matricule.isBlank() || fiche.ET_Etablissement.isBlank())
                return Check::Confirm;
            return creating() && exists() ? call.stay() : Check::GoOn;
        });
        bind("base1", bases_[0]);
        bind("base2", bases_[1]);
        for (int rang = 0; rang < std::ssize(avantages_); ++rang) {
            bind("avantage" + QString(lettres[rang]), avantages_[rang]);
            onValidate(avantages_[rang], [this, rang](FieldCall& call) {
                QString kinds = fiche.DS_NAvantagesNature.text().remove(lettres[rang]);
                if (call.value.integer() != 0)
                    kinds += lettres[rang];
                fiche.DS_NAvantagesNature = kinds;
                return Answer::Yes;
            });
        }
        declareNumeroSecu(*this, fiche.FP_NumeroSecu, fiche.DS_CleSecu);
        onValidate(fiche.DS_CodeAbsenceMontant, [](FieldCall& call) {
            const QString code = call.value.text().trimmed();
            return yesIf(code.isEmpty() || QStringView(u"ADIKPS").contains(code));
        });
        declarePeriods();
        for (const FieldKey& champ : {FieldKey(fiche.DS_AgglomerantPayeur), FieldKey(champBase)})
            onField(champ, [this](FieldCall& call) {
                if (call.displaying())
                    showBases();
                return call.validating() ? Answer::YesRedisplay : Answer::Yes;
            });
        whileSaving(
            [this] { return spreadPayer() && noteCorrection(EtapeDeclaration::SalariesCorriges); });
    }

private:
    static constexpr QStringView lettres = u"NLVATC";
    enum Payeur : Byte { Ailleurs = 0, Agglomerant = 1, Paye = 2, Seul = 3 };

    // The employee gives his identity, once: it may be corrected here.
    Answer takeEmployee(FieldCall& call)
    {
        if (!creating() || (!call.changed() && !call.zoom()))
            return Answer::Yes;
        const Answer answer = controlCode(call, NatureCode::Salarie);
        const auto salarie = openFile<F_SAL>();
        const auto personne = openFile<F_RENSSAL>();
        if (answer == Answer::No || !found(ChercheSalarie(salarie, call.value.text())))
            return answer;
        if (!exigeSalarieVisible(salarie->SA_Matricule, 100 * CommandeDAS::Salaries))
            return Answer::No;
        PrepareCleFichePersonnel(personne, salarie->SA_CompteurNumero);
        if (!found(SCHERCHER(personne, 1)))
            return Answer::No;
        fiche.SA_NumeroSal = salarie->SA_No_Salarie;
        fiche.SA_No_Salarie = salarie->SA_Nom.text().left(decltype(fiche.SA_No_Salarie)::capacity);
        fiche.FP_NumeroSecu = personne->FP_Secu_.Numero;
        fiche.DS_CleSecu = personne->FP_Secu_.Cle;
        return Answer::YesRedisplay;
    }

    // He is declared once for an establishment.
    bool exists() const
    {
        const auto others = openFile<F_DAS>();
        DAS_PrepareCleSalarie(others, fiche.FP_NumeroSecu, fiche.SA_No_Salarie, fiche.SA_Matricule,
                              fiche.ET_Etablissement);
        constexpr int byPerson = 2;
        if (!found(SCHERCHER(others, byPerson)))
            return false;
        MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeUtilise);
        return true;
    }

    // Each date needs the one before it, and comes after it; clearing one clears the next ones.
    void declarePeriods()
    {
        Day* const dates[] = {&fiche.DS_PeriodeDebutDas1, &fiche.DS_PeriodeFinDas1,
                              &fiche.DS_PeriodeDebutDas2, &fiche.DS_PeriodeFinDas2};
        for (int rang = 0; rang < int(std::size(dates)); ++rang) {
            const auto before = rang == 0 ? nullptr : dates[rang - 1];
            const std::vector<Day*> next(std::begin(dates) + rang + 1, std::end(dates));
            onField(*dates[rang], [=](FieldCall& call) {
                if (!call.validating())
                    return !before || *before != 0 ? Answer::Yes : Answer::Disabled;
                const DayNumber date = typedDate(call);
                // A stay may last one day; the second one starts later than the first ended.
                const int gap = rang == 2 ? 1 : 0;
                if (date != 0 && before && !dateInOrder(date, addDays(*before, gap)))
                    return Answer::No;
                if (date == 0) {
                    for (Day* const each : next)
                        *each = 0;
                }
                return Answer::YesRedisplay;
            });
        }
    }

    // His bases in all his establishments, which the one that is taxed for him declares.
    void showBases()
    {
        const Byte payer = fiche.DS_AgglomerantPayeur;
        const bool declared = payer == Agglomerant || payer == Seul;
        bases_[0] = declared ? ailleurs_[0] + fiche.DS_BaseImposableTaux1 : 0;
        bases_[1] = declared ? ailleurs_[1] + fiche.DS_BaseImposableTaux2 : 0;
    }

    void recordLoaded() override
    {
        setSubtitle(fiche.SA_No_Salarie);
        payer_ = fiche.DS_AgglomerantPayeur;
        ailleurs_ = {};
        forOthers([this](const File<F_DAS>& other) {
            ailleurs_[0] += other->DS_BaseImposableTaux1;
            ailleurs_[1] += other->DS_BaseImposableTaux2;
            return true;
        });
        showBases();
    }

    void showRecord() override
    {
        for (int rang = 0; rang < std::ssize(avantages_); ++rang)
            avantages_[rang] = fiche.DS_NAvantagesNature.text().contains(lettres[rang]);
    }

    void beforeWrite() override
    {
        if (fiche.DS_CodeAbsenceMontant.isEmpty())
            fiche.DS_CodeAbsenceMontant = " ";
        stampNow(fiche.DS_DateDerniereModif, fiche.DS_HeureDerniereModif);
    }

    // His records in the other establishments, until `act` answers false.
    bool forOthers(const std::function<bool(const File<F_DAS>&)>& act) const
    {
        const auto others = openFile<F_DAS>();
        DAS_PrepareCleSalarie(others, fiche.FP_NumeroSecu, fiche.SA_No_Salarie, {}, {});
        constexpr int byPerson = 2;
        for (const F_DAS& other :
             recordsOf(others, byPerson, &F_DAS::FP_NumeroSecu, &F_DAS::SA_No_Salarie)) {
            if (other.ET_Etablissement != fiche.ET_Etablissement && !act(others))
                return false;
        }
        return true;
    }

    // Once he is taxed here, his records elsewhere are not.
    bool spreadPayer()
    {
        const Byte payer = fiche.DS_AgglomerantPayeur;
        if (payer == payer_ || (payer != Agglomerant && payer != Seul))
            return true;
        const bool spread = forOthers([](const File<F_DAS>& other) {
            const bool taxed =
                other->DS_BaseImposableTaux1 != 0 || other->DS_BaseImposableTaux2 != 0;
            other->DS_AgglomerantPayeur = taxed ? Paye : Ailleurs;
            return written(SMODIFIER(other));
        });
        if (!spread)
            return false;
        payer_ = payer;
        return true;
    }

    std::array<bool, lettres.size()> avantages_{};
    std::array<double, 2> bases_{};
    std::array<double, 2> ailleurs_{};
    Byte payer_ = 0;
};

// A list by code, which may be put in the order of the last corrections.
class ListeParModification : public ContexteListe {
protected:
    ListeParModification()
    {
        bind("heure", heure_);
        for (const bool parModification : {false, true})
            onListCommand(parModification ? ParModification : ParCode, Needs::Nothing,
                          [this, parModification] {
                              changeSource(fichierListe(),
                                           parModification ? tri_.second : tri_.first);
                              parModification_ = parModification;
                          });
    }

    void setTri(int parCode, int parModification) { tri_ = {parCode, parModification}; }
    void showHeure(int heure) { heure_ = heureDeModification(heure); }

    void ligneChoisie() override
    {
        MENU_CocheCommande(!parModification_, ParCode);
        MENU_CocheCommande(parModification_, ParModification);
    }

private:
    enum CommandeTri { ParCode = 200, ParModification = 201 };

    std::pair<int, int> tri_;
    bool parModification_ = false;
    QString heure_;
};

struct ListeSalariesDAS : ListeParModification {
    File<F_DAS> das = files().add<F_DAS>();

    explicit ListeSalariesDAS(ModeListe mode)
    {
        constexpr int byMatricule = 4;
        setTri(byMatricule, 3);
        bind("etablissement", etablissement_);
        FSS_L_InitContexteListe({.fichier = das, .index = byMatricule, .mode = mode});
        FSS_L_DeclareRecherche(das->SA_Matricule, das->SA_No_Salarie);
        onListCommand({Commande::Creer, Commande::Modifier}, [](OptionsFiche options) {
            options.serie = false;
            corrigeFiche<SalarieDAS>(FicheSalarie, options);
        });
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(!isStub(das->ZR_DS_FlagInfosGenerales) &&
                        !caches_.contains(das->SA_Matricule));
    }
    void loadLigne() override
    {
        showHeure(das->DS_HeureDerniereModif);
        etablissement_ = titreEtablissement(das->ET_Etablissement);
    }

private:
    const SalariesCaches caches_ = salariesHorsDeVue();
    QString etablissement_;
};

class EtablissementDAS : public Fiche<F_DAS2> {
public:
    explicit EtablissementDAS(const OptionsFiche& options) : Fiche(options)
    {
        bind("nom", nom_);
        bind("jour", jour_);
        const auto parametres = openFile<F_DAS0>();
        if (ChargeParametresDAS(parametres) && parametres->D0_FinPeriode != 0)
            jour_ = "le " +
                    QLocale("fr").toString(toQDate(parametres->D0_FinPeriode), "dddd d MMMM yyyy");
        onField(fiche.ET_Code, [this](FieldCall& call) {
            if (!call.validating())
                return creating() ? Answer::Yes : Answer::Disabled;
            const Answer answer = controlCode(call, NatureCode::Etablissement);
            if (answer != Answer::No)
                readEstablishment(call.value.text());
            return answer;
        });
        // The establishment that declares for the company pays the tax of all.
        enabledIf(fiche.DE_TaxeSalaire, [this] { return fiche.DE_Deposant != 0; });
        onValidate(fiche.DE_SectionEtablissement,
                   [](FieldCall& call) { return yesIf(call.value.text().size() != 1); });
        beforeSaving([this](CommandCall& call) {
            const auto sites = openFile<F_DAS2>();
            DAS_PrepareCleEtablissement(sites, fiche.ET_Code);
            if (fiche.ET_Code.isBlank())
                return Check::Confirm;
            if (!creating() || !found(SCHERCHER(sites, 1)))
                return Check::GoOn;
            MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeUtilise);
            return call.stay();
        });
        whileSaving([] { return noteCorrection(EtapeDeclaration::EtablissementsCorriges); });
    }

private:
    // Its accident risks stand beside what was counted for them.
    void readEstablishment(const QString& code)
    {
        if (!ChercheEtablissement(etablissement_, code))
            SVIDER(etablissement_);
        nom_ = etablissement_->ET_Intitule;
    }

    void recordLoaded() override
    {
        readEstablishment(fiche.ET_Code);
        setSubtitle(nom_);
    }

    void beforeWrite() override
    {
        stampNow(fiche.DE_DateDerniereModif, fiche.DE_HeureDerniereModif);
    }

    const File<F_ETA> etablissement_ = files().add<F_ETA>();
    QString nom_;
    QString jour_;
};

struct ListeEtablissementsDAS : ListeParModification {
    File<F_DAS2> das = files().add<F_DAS2>();
    QString nom;

    explicit ListeEtablissementsDAS(ModeListe mode)
    {
        setTri(1, 2);
        FSS_L_InitContexteListe({.fichier = das, .mode = mode});
        FSS_L_DeclareRecherche(das->ET_Code, nom);
        bind("nom", nom);
        onListCommand({Commande::Creer, Commande::Modifier}, [](OptionsFiche options) {
            options.serie = false;
            corrigeFiche<EtablissementDAS>(FicheEtablissement, options);
        });
    }

    RowAnswer acceptLigne() override { return acceptIf(!isStub(das->ZR_DE_FlagInfosGenerales)); }
    void loadLigne() override
    {
        nom = libelleCode(NatureCode::Etablissement, das->ET_Code);
        showHeure(das->DE_HeureDerniereModif);
    }
};

// What is declared as paid to a beneficiary in the year. The fees themselves stay as they are.
class HonoraireDAS : public Fiche<F_DASHONO> {
public:
    explicit HonoraireDAS(const OptionsFiche& options) : Fiche(options)
    {
        bind("beneficiaire", nom_);
        bind("etablissement", etablissement_);
    }

private:
    void recordLoaded() override
    {
        nom_ = nomDuBeneficiaire(fiche.BN_Beneficiaire);
        etablissement_ = libelleCode(NatureCode::Etablissement, fiche.ET_Etablissement);
        setSubtitle(nom_);
    }

    QString nom_;
    QString etablissement_;
};

struct ListeHonorairesDAS : ContexteListe {
    File<F_DASHONO> das = files().add<F_DASHONO>();
    QString nom;
    QString etablissement;
    double total = 0;

    explicit ListeHonorairesDAS(ModeListe mode)
    {
        FSS_L_InitContexteListe({.fichier = das, .mode = mode});
        FSS_L_DeclareRecherche(das->BN_Beneficiaire, nom);
        onListCommand(Commande::Modifier, [](const OptionsFiche& options) {
            corrigeFiche<HonoraireDAS>(FicheHonoraires, options);
        });
        bind("nom", nom);
        bind("etablissement", etablissement);
        bind("total", total);
    }

    void loadLigne() override
    {
        nom = nomDuBeneficiaire(das->BN_Beneficiaire);
        etablissement = titreEtablissement(das->ET_Etablissement);
        total = totalVerse(*das);
    }
};

} // namespace

void DAS_L_OuvreListe()
{
    EXECUTE2_OuvreListe<ListeSalariesDAS>(CommandeDAS::Salaries, ListeSalaries, ModeListe::Gestion);
}

void DAS_L2_OuvreListe()
{
    EXECUTE2_OuvreListe<ListeEtablissementsDAS>(CommandeDAS::Etablissements, ListeEtablissements,
                                                ModeListe::Gestion);
}

void DASHONO_L_OuvreListe()
{
    constexpr int traitementHonoraires = 208;
    EXECUTE2_OuvreListe<ListeHonorairesDAS>(traitementHonoraires, ListeHonorairesDeclares,
                                            ModeListe::Gestion);
}

void declareDasRecordSamples()
{
    declareScreenSample(ListeSalaries, DAS_L_OuvreListe);
    declareScreenSample(ListeEtablissements, DAS_L2_OuvreListe);
    declareScreenSample(ListeHonorairesDeclares, DASHONO_L_OuvreListe);
    declareScreenSample(FicheHonoraires, [] {
        openFiche<HonoraireDAS>(FicheHonoraires, OptionsFiche{.mode = ModeFiche::Creation});
    });
    declareScreenSample(FicheSalarie, [] {
        openFiche<SalarieDAS>(FicheSalarie, OptionsFiche{.mode = ModeFiche::Creation});
    });
    declareScreenSample(FicheEtablissement, [] {
        openFiche<EtablissementDAS>(FicheEtablissement, OptionsFiche{.mode = ModeFiche::Creation});
    });
}

} // namespace ravo
