#include "features/skills/skill_codes.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/staff/skill_lines.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

using namespace GenreDeCompetence;

enum Ecran {
    Liste = 517,
    ListeACocher = 947,
    ListeDUnGenre = 1166,
    Competence = 1124,
    Profil = 1167,
    Edition = 1203
};
enum Masque { Imprime, Exporte };
constexpr int groupeDesMasques = 47;
constexpr std::array commandes{395, 396}; // by table
constexpr std::array libelles{95, 96};    // of one code; those of the table are two further

class FicheCodeCompetence : public FicheCodee<F_TABGCC> {
public:
    FicheCodeCompetence(const OptionsFiche& options, int table, int genre, const QString& code = {})
        : FicheCodee(
              options, [](F_TABGCC& fiche) { return ValueRef(fiche.TCC_Code); }, code),
          table_(table), genre_(genre)
    {
        definitMasqueCompetences(table);
        markStubsIn(fiche.ZR_TCC_InfosGenerales);
        enabledIf(fiche.TCC_TypeCompetence, [this] { return genre_ == Tous; });
        if (!creating())
            reserveForWriting([] { return ReserveTraitementListe(2001); });
    }

    void init() override
    {
        FicheCodee::init();
        definitMasqueCompetences(table_);
    }

private:
    void newRecord() override
    {
        FicheCodee::newRecord();
        fiche.TCC_Type = Byte(table_);
        fiche.TCC_TypeCompetence = Byte(genre_ == Tous ? int(Simple) : genre_);
    }
    void recordLoaded() override { setSubtitle(fiche.TCC_Intitule); }
    Neighbour filter() override
    {
        return fichier->TCC_Type == table_ ? Neighbour::Take : Neighbour::Stop;
    }

    int table_;
    int genre_;
};

struct EditionCompetences : EditionIntervalle {
    File<F_TABGCC> code = files().add<F_TABGCC>();

    explicit EditionCompetences(int table) : table_(table)
    {
        std::vector<Borne> codes;
        for (const F_TABGCC& each : records(code, 1)) {
            if (each.TCC_Type == table && !isStub(each.ZR_TCC_InfosGenerales))
                codes.push_back({each.TCC_Code, each.TCC_Intitule});
        }
        declareRange(codes, [table](QString& bound, const QString& depart) {
            const auto choisi = TABGCC_L_ChoisitCode(table, bound, Tous, depart);
            if (choisi)
                bound = choisi->TCC_Code;
            return choisi.has_value();
        });
        bind("titre", titre_);
        bind("genre", genre_);
        // A field of a mask has 250 characters at most.
        bindTexts(*this, 203, [this](int) { return code->TCC_Commentaire.text().mid(250); });
        if (table == TableCompetences::Competences)
            genre_ = programText(u"CARGEN");
        visibleIf(5, [table] { return table == TableCompetences::Competences; });
        titre_ = LibelleCodeC(libelles.at(table) + 2);
        sousTitre = titre_;
        bind("memoDe", memos_[0]);
        bind("memoA", memos_[1]);
        for (const int rang : {0, 1})
            onValidate(memos_[rang], [this, rang](FieldCall& call) {
                return validateBorne(call, memos_[1 - rang], rang == 0, openTextBefore);
            });
        onLevel(0,
                lectureDuFichier(
                    code, 1, [this, table] { return code->TCC_Type == table && retient(code); }),
                [this] {
                    return code->TCC_Commentaire.isBlank() ? Blocs{1} : Blocs{1, 2};
                });
    }

    bool composeRangs() override
    {
        setMasque(groupeDesMasques, export_ ? Exporte : Imprime);
        for (const F_TABGCC& each : records(code, 1)) {
            if (each.TCC_Type == table_ && retient(each))
                return true;
        }
        return nothingToPrint();
    }

private:
    bool retient(const F_TABGCC& each) const
    {
        return !isStub(each.ZR_TCC_InfosGenerales) && inRange(each.TCC_Code) &&
               !codeBefore(each.TCC_Memo, memos_[0]) &&
               (memos_[1].isBlank() || !codeBefore(memos_[1], each.TCC_Memo));
    }

    const int table_;
    std::array<ShortString<5>, 2> memos_;
    QString titre_;
    QString genre_;
};

class ListeCompetences : public ContexteListe {
public:
    const File<F_TABGCC> code = files().add<F_TABGCC>();

    ListeCompetences(ModeListe mode, int table, const QString& courant = {}, int genre = Tous,
                     QString depart = {}, EnsembleMarques* marques = nullptr)
        : table_(table), genre_(genre), depart_(std::move(depart))
    {
        PrepareCleTableCompetences(*code, table, courant);
        FSS_L_InitContexteListe(
            {.fichier = code, .mode = mode, .marques = marques, .choixCoche = marques != nullptr});
        FSS_L_DeclareRecherche(code->TCC_Code, code->TCC_Intitule);
        onListCommand({Commande::Creer, Commande::Modifier}, [this](const OptionsFiche& options) {
            openFiche<FicheCodeCompetence>(
                table_ == TableCompetences::Profils ? Profil : Competence, options, table_, genre_);
        });
        onListCommand(Commande::Imprimer, [this] { TABGCC_E_ImprimeTable(table_); });
        onListCommand(Commande::Supprimer, [this] { deleteFiche(*this, code); });
    }

    void init() override
    {
        ContexteListe::init();
        ecran().setTitle(LibelleCodeC(libelles.at(table_) + 2));
    }

private:
    RowAnswer acceptLigne() override
    {
        if (code->TCC_Type != table_ || codeBefore(code->TCC_Code, depart_))
            return RowAnswer::Stop;
        return acceptIf(!isStub(code->ZR_TCC_InfosGenerales) &&
                        (genre_ == Tous || code->TCC_TypeCompetence == genre_));
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleTableCompetences(*code, table_, bord == Bord::Debut ? depart_ : "__________");
        return true;
    }

    int table_;
    int genre_;
    QString depart_;
};

// The type of a request is the table, or for a skill of one kind that kind plus 10.
constexpr int competenceDuGenre = 10;

// A profile has no kind.
Ecran ecranDeLaListe(int table, int genre = Tous)
{
    return table == TableCompetences::Competences && genre == Tous ? Liste : ListeDUnGenre;
}

int tableDe(int type)
{
    return type >= competenceDuGenre ? TableCompetences::Competences : type;
}

bool chooseCode(const DemandeCode& demande)
{
    const int genre = demande.type >= competenceDuGenre ? demande.type - competenceDuGenre : Tous;
    const auto choisi = TABGCC_L_ChoisitCode(tableDe(demande.type), demande.code.text(), genre);
    if (choisi)
        *demande.owner.files().add<F_TABGCC>() = *choisi;
    return choisi && demande.code.setText(choisi->TCC_Code.text());
}

bool findCode(const DemandeCode& demande)
{
    const auto codes = demande.owner.files().add<F_TABGCC>();
    PrepareCleTableCompetences(*codes, tableDe(demande.type), demande.code.text());
    return found(SCHERCHER(codes, 1)) &&
           (demande.type < competenceDuGenre ||
            codes->TCC_TypeCompetence == demande.type - competenceDuGenre) &&
           takeSpelling(demande, codes->TCC_Code);
}

} // namespace

void TABGCC_L_GereCodes(int table)
{
    EXECUTE2_OuvreListe<ListeCompetences>(commandes.at(table), ecranDeLaListe(table),
                                          ModeListe::Gestion, table);
}

std::optional<F_TABGCC> TABGCC_L_ChoisitCode(int table, const QString& code, int genre,
                                             const QString& depart)
{
    const auto liste =
        chooseInList<ListeCompetences>(commandes.at(table), ecranDeLaListe(table, genre),
                                       ModeListe::Choix, table, code, genre, depart);
    return liste ? std::optional(*liste->code) : std::nullopt;
}

std::vector<F_TABGCC> TABGCC_L_ChoisitCodes(int table)
{
    EnsembleMarques marques;
    std::vector<F_TABGCC> choisis;
    if (!chooseInList<ListeCompetences>(commandes.at(table), ListeACocher, ModeListe::Choix, table,
                                        QString(), int(Tous), QString(), &marques))
        return choisis;
    const auto codes = openFile<F_TABGCC>();
    for (PositionMarque at = 0; SELECT_LitSuivant(at, codes, &marques);)
        choisis.push_back(*codes);
    return choisis;
}

void TABGCC_E_ImprimeTable(int table)
{
    OuvreEcran(Edition, std::make_shared<EditionCompetences>(table));
}

void registerSkillCodes()
{
    for (int table = 0; table < int(commandes.size()); ++table)
        registerCommand({.numero = commandes.at(table),
                         .besoin = table == 0 ? Besoin::SocieteOuPlan : Besoin::Societe,
                         .run = [table] { TABGCC_L_GereCodes(table); }});
    registerChooser(
        NatureCode::Competence,
        {.complet =
             [](const QString& code, int type) {
                 return codeSousSonMasque([=] { definitMasqueCompetences(tableDe(type)); }, code);
             },
         .cherche = findCode,
         .choisit = chooseCode,
         .cree = onTextCode([](QString& code, int type) {
             const int genre = type >= competenceDuGenre ? type - competenceDuGenre : int(Tous);
             manageFiche<FicheCodeCompetence>(
                 tableDe(type) == TableCompetences::Profils ? Profil : Competence, code,
                 OptionsFiche{.mode = ModeFiche::Creation}, tableDe(type), genre, code);
         }),
         .droitCreation = [](int type) { return commandes.at(tableDe(type)) * 100 + 1; }});

    declareScreenSample(Liste, [] { TABGCC_L_GereCodes(TableCompetences::Competences); });
    declareScreenSample(ListeACocher, [] { TABGCC_L_ChoisitCodes(TableCompetences::Competences); });
    declareScreenSample(ListeDUnGenre,
                        [] { TABGCC_L_ChoisitCode(TableCompetences::Competences, {}, Langue); });
    for (const auto& [ecran, table] : {std::pair(Competence, 0), {Profil, 1}})
        declareScreenSample(ecran, [ecran = ecran, table = table] {
            QString code;
            manageFiche<FicheCodeCompetence>(ecran, code, OptionsFiche{.mode = ModeFiche::Creation},
                                             table, int(Tous), code);
        });
    declareScreenSample(Edition, [] { TABGCC_E_ImprimeTable(TableCompetences::Competences); });
}

} // namespace ravo
