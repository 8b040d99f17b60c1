#include "features/company/tables/hr_tables.h"

#include "core/datamodel/records/F_PARFOR_PG.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_commands.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "features/company/tables/code_table_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

enum Ecran { Liste = 775, ListeACocher = 963, FicheCode = 5800 };

// Each table of training has its command from this one on.
constexpr int premiereCommandeFormation = 7210;

bool isOfFormation(int type)
{
    return type >= Domaine && type <= MotifRefusReport && !titreTableGRH(type).isEmpty();
}

class FicheTableGRH : public FicheCodee<F_TABGRH> {
public:
    FicheTableGRH(const OptionsFiche& options, int type, const QString& code = {})
        : FicheCodee(
              options, [](F_TABGRH& fiche) { return ValueRef(fiche.TG_Table); }, code),
          type_(type)
    {
        TABGRH_DefinitMasqueCode(type);
        markStubsIn(fiche.ZR_TG_FlagInfosGenerales);
        declareCode(NatureCode::UniteOrganisation, uniteCategorie, fiche.TG_.AffectCat,
                    "libelleCategorie", categorie_);
        declareCode(NatureCode::CodeTableGRH, Bareme, fiche.TG_.AffectBar, "libelleBareme",
                    bareme_);
        declareCode(NatureCode::CodeTableGRH, Domaine, fiche.TG_.Domaine, "libelleDomaine",
                    domaine_);
        declareCode(NatureCode::CodeTableGRH, RegroupementNatures, fiche.TG_.CodeRegroupement,
                    "libelleGroupe", groupe_);
        declareCode(NatureCode::NatureEvenement, 0, fiche.TG_.NatureAbsenceSociete,
                    "libelleAbsence", absence_);
        declareCode(NatureCode::NatureEvenement, 0, fiche.TG_.NatureHorsTempsTravail,
                    "libelleHorsTravail", horsTravail_);
    }

    void init() override
    {
        FicheCodee::init();
        TABGRH_DefinitMasqueCode(type_);
        recordLoaded();
    }

private:
    static constexpr int uniteCategorie = 3;

    struct CodeLie {
        NatureCode nature;
        int type;
        ValueRef code;
        QString& libelle;
    };

    void declareCode(NatureCode nature, int type, ValueRef code, const char* nom, QString& libelle)
    {
        lies_.push_back({nature, type, code, libelle});
        bind(nom, libelle);
        onValidate(FieldKey::value(code), [this, lie = lies_.back()](FieldCall& call) {
            if (lie.nature == NatureCode::CodeTableGRH && !call.value.text().trimmed().isEmpty())
                call.value.setText(codeGRHComplet(lie.type, call.value.text().trimmed()));
            const Answer answer = controlCode(call, lie.nature, lie.type);
            if (accepts(answer))
                lie.libelle = libelleCode(lie.nature, call.value.text(), lie.type);
            return answer;
        });
    }

    void newRecord() override
    {
        FicheCodee::newRecord();
        fiche.TG_TypeTable = Byte(type_);
    }

    // One screen serves all the tables.
    void recordLoaded() override
    {
        const QString table = auSingulier(titreCodesGRH(type_));
        if (isOpen())
            ecran().setTitle(fiche.TG_Intitule.isBlank() ? table
                                                         : table + " - " + fiche.TG_Intitule);
    }

    void showRecord() override
    {
        for (const CodeLie& lie : lies_)
            lie.libelle = libelleCode(lie.nature, lie.code.text(), lie.type);
    }

    Neighbour filter() override
    {
        return TABGRH_EstDeType(fichier, type_) ? Neighbour::Take : Neighbour::Stop;
    }

    int type_;
    std::vector<CodeLie> lies_;
    QString categorie_;
    QString bareme_;
    QString domaine_;
    QString groupe_;
    QString absence_;
    QString horsTravail_;
};

class ListeTableGRH : public ContexteListe {
public:
    File<F_TABGRH> code = files().add<F_TABGRH>();

    ListeTableGRH(ModeListe mode, int type, const QString& courant = {}, QString depart = {},
                  EnsembleMarques* marques = nullptr)
        : type_(type), depart_(std::move(depart))
    {
        TABGRH_PrepareCle(code, type, courant);
        FSS_L_InitContexteListe({.fichier = code, .mode = mode, .marques = marques});
        FSS_L_DeclareRecherche(code->TG_Table, code->TG_Intitule);
        if (marques)
            return;
        onListCommand({Commande::Creer, Commande::Modifier}, [this](const OptionsFiche& options) {
            openFiche<FicheTableGRH>(FicheCode, options, type_);
        });
        onListCommand(Commande::Imprimer, [this] { TABGRH_E_ImprimeTable(type_); });
        onListCommand(Commande::Supprimer, [this] { deleteFiche(*this, code); });
    }

    void init() override
    {
        ContexteListe::init();
        ecran().setTitle(titreCodesGRH(type_));
    }

private:
    RowAnswer acceptLigne() override
    {
        if (!TABGRH_EstDeType(code, type_) || codeBefore(code->TG_Table, depart_))
            return RowAnswer::Stop;
        return acceptIf(!isStub(code->ZR_TG_FlagInfosGenerales));
    }

    bool prepareCle(Bord bord) override
    {
        TABGRH_PrepareCle(code, type_, bord == Bord::Debut ? depart_ : "__________");
        return true;
    }

    int type_;
    QString depart_;
};

bool chooseCode(const DemandeCode& demande)
{
    const auto choisi = TABGRH_L_ChoisitCode(demande.type, demande.code.text());
    if (choisi)
        *demande.owner.files().add<F_TABGRH>() = *choisi;
    return choisi && demande.code.setText(choisi->TG_Table.text());
}

} // namespace

QString titreCodesGRH(int type)
{
    F_PARFOR_PG parametres;
    QString titre;
    if (type >= PremierCritereEvaluation && type <= DernierCritereEvaluation &&
        Get_PARFOR(parametres))
        titre = parametres.PF_.FORM_.Evaluation[type - PremierCritereEvaluation];
    return titre.isEmpty() ? titreTableGRH(type) : titre;
}

void TABGRH_L_GereCodes(int type)
{
    EXECUTE2_OuvreListe<ListeTableGRH>(commandeDeTableGRH(type), Liste, ModeListe::Gestion, type);
}

std::optional<F_TABGRH> TABGRH_L_ChoisitCode(int type, const QString& code, const QString& depart)
{
    const auto liste = chooseInList<ListeTableGRH>(commandeDeTableGRH(type), Liste,
                                                   ModeListe::Choix, type, code, depart);
    return liste ? std::optional(*liste->code) : std::nullopt;
}

bool TABGRH_L_MarqueCodes(int type, EnsembleMarques& marques)
{
    EnsembleMarques choix = marques;
    const bool chosen =
        bool(chooseInList<ListeTableGRH>(commandeDeTableGRH(type), ListeACocher, ModeListe::Choix,
                                         type, QString(), QString(), &choix));
    if (chosen)
        marques = choix;
    return chosen;
}

void GereCodeTableGRH(int type, QString& code)
{
    manageFiche<FicheTableGRH>(FicheCode, code, OptionsFiche{.mode = ModeFiche::Creation}, type,
                               code);
}

void registerHrTables()
{
    for (int type = TypeDePret; type <= Garantie; ++type)
        registerCommand(
            {.numero = commandeDeTableGRH(type), .run = [type] { TABGRH_L_GereCodes(type); }});
    for (int type = Domaine; type <= MotifRefusReport; ++type) {
        if (isOfFormation(type))
            registerCommand({.numero = premiereCommandeFormation + type,
                             .prealables = {Prealable::Societe},
                             .run = [type] { TABGRH_L_GereCodes(type); },
                             .droit = commandeDeTableGRH(type) * 100});
    }
    registerChooser(
        NatureCode::CodeTableGRH,
        {.complet = [](const QString& code, int type) { return codeGRHComplet(type, code); },
         .cherche =
             [](const DemandeCode& demande) {
                 const auto codes = demande.owner.files().add<F_TABGRH>();
                 return TABGRH_ChercheCode(codes, demande.type, demande.code.text()) &&
                        takeSpelling(demande, codes->TG_Table);
             },
         .choisit = chooseCode,
         .cree = onTextCode([](QString& code, int type) { GereCodeTableGRH(type, code); }),
         .droitCreation =
             [](int type) {
                 const int traitement = commandeDeTableGRH(type);
                 return traitement == 0 ? 0 : traitement * 100 + 1;
             }});

    declareScreenSample(Liste, [] { TABGRH_L_GereCodes(TypeDePret); });
    declareScreenSample(ListeACocher, [] {
        EnsembleMarques marques;
        TABGRH_L_MarqueCodes(ObjetDuPret, marques);
    });
    declareScreenSample(FicheCode, [] {
        QString code;
        GereCodeTableGRH(TypeDePret, code);
    });
}

} // namespace ravo
