#include "features/company/tables/units.h"

#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/input_masks.h"
#include "core/printing/import/exported_line.h"
#include "core/runtime/choice_tables.h"
#include "core/session/commands.h"
#include "core/session/run_mode.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {
namespace {

enum Ecran { Liste = 160, FicheUnite = 161, Edition = 162 };
constexpr int premierTraitement = 111;
constexpr int premierOnglet = 210;
constexpr int typeCount = 4;
constexpr int commandeVentilation = 180;
constexpr int premiereReservation = 2013;
constexpr int tableTypes = 49;
constexpr int tableStatuts = 864;
enum Masque { Imprime = 3, Exporte = 7 };

QString nomDuType(int type)
{
    return LibelleCodeTable(tableTypes, type + 1);
}

void defineCodeMask(int type)
{
    constexpr int masks[] = {NumeroMasque::Departement, NumeroMasque::Service, NumeroMasque::Unite,
                             NumeroMasque::Categorie};
    CopieDefinitionZoneLibre(masks[type], masqueDesCodes);
}

template <typename Affectation>
bool names(const Affectation& fiche, const F_ORG& unite)
{
    const ShortString<10> codes[] = {fiche.OR_Departement, fiche.OR_Service, fiche.OR_Unite,
                                     fiche.OR_Categorie};
    return codes[unite.OR_Type] == unite.OR_Code;
}

class Unite : public FicheCodee<F_ORG> {
public:
    Unite(const OptionsFiche& options, int type, const QString& code = {})
        : FicheCodee(
              options, [](F_ORG& fiche) { return ValueRef(fiche.OR_Code); }, code),
          type_(type)
    {
        defineCodeMask(type);
        markStubsIn(fiche.ZR_HC_FlagInfosgeneral);
        bind(200, 1, statut_);
        onField(fiche.OR_StatutProf, {.display = [this](FieldCall&) { return showStatut(); },
                                      .validate =
                                          [](FieldCall& call) {
                                              return controlCode(call, NatureCode::CodeTable,
                                                                 TypeTable::StatutProfessionnel);
                                          }});
        onValidate(fiche.OR_CategorielConvention, [this](FieldCall& call) {
            if (call.changed())
                setTypeDeCategorie(fiche, int(call.value.integer()));
            return Answer::YesRedisplay;
        });
    }

    void init() override
    {
        FicheCodee::init();
        defineCodeMask(type_);
        recordLoaded();
    }

    static JeuModes modes(int type) { return {0, type == TypeUnite::Categorie ? 1 : 0}; }

private:
    void newRecord() override
    {
        FicheCodee::newRecord();
        fiche.OR_Type = Byte(type_);
        if (type_ == TypeUnite::Categorie)
            setTypeDeCategorie(fiche, TypeCategorie::Employe);
    }

    void recordLoaded() override
    {
        if (isOpen())
            ecran().setTitle(fiche.OR_Intitule.isBlank()
                                 ? nomDuType(type_)
                                 : nomDuType(type_) + " - " + fiche.OR_Intitule);
    }

    Neighbour filter() override
    {
        return fichier->OR_Type == type_ ? Neighbour::Take : Neighbour::Stop;
    }

    Answer showStatut()
    {
        statut_ =
            libelleCode(NatureCode::CodeTable, fiche.OR_StatutProf, TypeTable::StatutProfessionnel);
        return Answer::Yes;
    }

    int type_;
    QString statut_;
};

class EditionUnites : public EditionIntervalle {
public:
    explicit EditionUnites(int type) : type_(type), titre_(nomDuType(type) + 's')
    {
        std::vector<Borne> codes;
        for (const F_ORG& unite : records(unites_, 1)) {
            if (unite.OR_Type == type)
                codes.push_back({unite.OR_Code, unite.OR_Intitule});
        }
        declareRange(codes, std::bind_front(SelectionneUniteOrganisation, type));
        bind(groupeOptions, 10, detaillee_);
        bind(groupeOptions, 12, titre_);
        bind(groupeOptions, 13, codeExport_);
        bind(groupeOptions, 14, statut_);
        sousTitre = titre_;
        onLevel(0, lectureDuFichier(unites_, 1, [this] { return takeUnit(); }),
                [this] { return detaillee_ ? Blocs{2} : Blocs{1}; });
        onLevel(1,
                lectureVentilations(files(), type + 1, [this] { return unites_->OR_Code.text(); }));
    }

private:
    bool takeUnit()
    {
        if (type_ == TypeUnite::Categorie)
            statut_ = statutDe(*unites_);
        exportee_ = exportees_.ligne(codeExport_, *unites_);
        return unites_->OR_Type == type_ && inRange(unites_->OR_Code);
    }

    static QString statutDe(const F_ORG& categorie)
    {
        const QString statut =
            LibelleCodeTable(tableStatuts, categorie.OR_CategorielConvention + 1);
        const QString professionnel = libelleCode(NatureCode::CodeTable, categorie.OR_StatutProf,
                                                  TypeTable::StatutProfessionnel);
        return professionnel.isEmpty() ? statut : statut + ", " + professionnel;
    }

    bool composeRangs() override
    {
        setMasque(4, export_ ? Exporte : Imprime);
        codeExport_ = detaillee_ ? QString('A') + "DSUC"[type_] : QString("O%1").arg(type_ + 1);
        return !detaillee_ || requireVentilations(files(), type_ + 1, [this](const QString& code) {
            return inRange(code);
        });
    }

    File<F_ORG> unites_ = files().add<F_ORG>();
    int type_;
    QString titre_;
    QString statut_;
    QString codeExport_; // tells an import what the line holds
    LignesExportees exportees_;
    bool detaillee_ = false;
};

class ListeUnites : public ContexteListe {
public:
    File<F_ORG> unite = files().add<F_ORG>();

    ListeUnites(ModeListe mode, int type, const QString& code = {}, QString depart = {})
        : type_(type), depart_(std::move(depart))
    {
        PrepareCleOrganisation(unite, Byte(type), code);
        FSS_L_InitContexteListe({.fichier = unite, .mode = mode});
        FSS_L_DeclareRecherche(unite->OR_Code, unite->OR_Intitule);
        onListCommand({Commande::Creer, Commande::Modifier}, [this](const OptionsFiche& options) {
            OuvreEcran(FicheUnite, std::make_shared<Unite>(options, type_),
                       {.modes = Unite::modes(type_), .workspace = true});
        });
        onListCommand(Commande::Imprimer, [this] { EditionUnitesOrganisation(type_); });
        onListCommand(Commande::Supprimer, [this] { deleteFiche(*this, unite); });
        onListCommand(commandeVentilation, [this] {
            if (const Reservation held = ReserveFiche(*this, premiereReservation + type_))
                ANA_VentilationEntite(type_ + 1, unite->OR_Code);
        });
        for (int onglet = 0; onglet < typeCount; ++onglet)
            FIN_STD_DeclareCommande(premierOnglet + onglet, [=, this] { return show(onglet); });
    }

    void init() override
    {
        ContexteListe::init();
        showTab();
    }

private:
    RowAnswer acceptLigne() override
    {
        if (unite->OR_Type != type_ || codeBefore(unite->OR_Code, depart_))
            return RowAnswer::Stop;
        return acceptIf(!isStub(unite->ZR_HC_FlagInfosgeneral));
    }

    // A company made from a plan does not take its breakdowns.
    void ligneChoisie() override
    {
        if (modeExecution() != ModeExecution::Normal)
            MENU_ActiveCommande(false, commandeVentilation);
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleOrganisation(unite, Byte(type_), bord == Bord::Debut ? depart_ : "ZZZZZZZZZZ");
        return true;
    }

    void showTab() { TMyMDIChild::current()->onglets()->SelectionneOnglet(type_); }

    // A list that chooses stays on the kind that was asked for.
    ScreenAnswer show(int type)
    {
        if (modeListe() == ModeListe::Gestion &&
            EXECUTE2_ChangeTraitement(*this, premierTraitement + type)) {
            type_ = type;
            prepareCle(Bord::Debut);
            FSS_L_GardePosition();
            FSS_L_PositionneListe();
        }
        showTab();
        return ScreenAnswer::Redisplay;
    }

    int type_;
    QString depart_;
};

} // namespace

void manageUnitesOrganisation(int type)
{
    EXECUTE2_OuvreListe<ListeUnites>(premierTraitement + type, Liste, ModeListe::Gestion, type);
}

bool SelectionneUniteOrganisation(int type, QString& code, const QString& depart)
{
    const auto liste = chooseInList<ListeUnites>(premierTraitement + type, Liste, ModeListe::Choix,
                                                 type, code, depart);
    if (liste)
        code = liste->unite->OR_Code;
    return bool(liste);
}

void EcranUniteOrganisation(int type, QString& code)
{
    const auto contexte =
        std::make_shared<Unite>(OptionsFiche{.mode = ModeFiche::Creation}, type, code);
    OuvreEcran(FicheUnite, contexte, {.modes = Unite::modes(type)});
    if (!contexte->codeEcrit.isEmpty())
        code = contexte->codeEcrit;
}

void EditionUnitesOrganisation(int type)
{
    OuvreEcran(Edition, std::make_shared<EditionUnites>(type));
}

void registerUnits()
{
    for (int type = 0; type < typeCount; ++type)
        registerCommand(
            {.numero = premierTraitement + type, .run = [=] { manageUnitesOrganisation(type); }});
    registerChooser(
        NatureCode::UniteOrganisation,
        {.complet =
             [](const QString& code, int type) {
                 return codeSousMasqueDeSociete(UTILGA_ConvertitTypeUnite(type), code);
             },
         .cherche =
             [](const DemandeCode& demande) {
                 const auto unites = demande.owner.files().add<F_ORG>();
                 return UTILGA_ChercheTable(unites, demande.type, demande.code.text()) &&
                        takeSpelling(demande, unites->OR_Code);
             },
         .choisit = onTextCode(
             [](QString& code, int type) { return SelectionneUniteOrganisation(type, code); }),
         .cree = onTextCode([](QString& code, int type) { EcranUniteOrganisation(type, code); }),
         .droitCreation = [](int type) { return (premierTraitement + type) * 100 + 1; }});

    declareScreenSample(Liste, [] { manageUnitesOrganisation(TypeUnite::Service); });
    declareScreenSample(FicheUnite, [] {
        QString code;
        EcranUniteOrganisation(TypeUnite::Categorie, code);
    });
    declareScreenSample(Edition, [] { EditionUnitesOrganisation(TypeUnite::Service); });
}

} // namespace ravo
