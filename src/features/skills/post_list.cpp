// The lists of job types and of posts, which also choose one.
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/skills/posts.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/skills/organisation_chart.h"
#include "features/skills/posts.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

enum Ecran { ListeTypes = 945, ListePostes = 946 };
constexpr int organigramme = 200;
constexpr int creerUneSerie = 201;
constexpr int droitCreerPoste = 39801;

int traitementDe(GenrePoste genre)
{
    return genre == GenrePoste::Poste ? 398 : 397;
}

int ecranDe(GenrePoste genre)
{
    return genre == GenrePoste::Poste ? ListePostes : ListeTypes;
}

class ListeDesPostes : public ContexteListe {
public:
    const File<F_POSTE> poste = files().add<F_POSTE>();

    ListeDesPostes(ModeListe mode, GenrePoste genre, const QString& courant = {},
                   QString depart = {})
        : genre_(genre), depart_(std::move(depart))
    {
        PrepareClePoste(*poste, int(genre), courant);
        FSS_L_InitContexteListe({.fichier = poste, .mode = mode});
        FSS_L_DeclareRecherche(poste->PCC_Poste, poste->PCC_Intitule);
        bind("emploiType", emploiType_);
        bind("posteSuperieur", superieur_);
        bind("etat", etat_);
        onListCommand(
            {Commande::Creer, Commande::Modifier, Commande::Dupliquer},
            [this](const OptionsFiche& options) { EMPTY_G_GereTypeEmploi(genre_, options); });
        onListCommand(Commande::Imprimer, [this] { EMPTY_E_ImprimeTypesEmploi(genre_); });
        onListCommand(Commande::Supprimer, [this] { remove(); });
        if (genre != GenrePoste::Poste)
            return;
        onListCommand(organigramme, [this] { ImprimeOrganigrammePostes(poste->PCC_Poste); });
        onListCommand(creerUneSerie, Needs::Nothing, [this] {
            SerieDePostes serie;
            if (requireRight(droitCreerPoste) && askSerieDePostes(serie))
                EMPTY_G_GereTypeEmploi(genre_, {.mode = ModeFiche::Creation}, serie);
        });
    }

private:
    RowAnswer acceptLigne() override
    {
        if (genreDe(poste) != genre_ || codeBefore(poste->PCC_Poste, depart_))
            return RowAnswer::Stop;
        return acceptIf(!isStub(poste->ZR_PCC_InfosGenerales) || diagnosticMode());
    }

    bool prepareCle(Bord bord) override
    {
        PrepareClePoste(*poste, int(genre_), bord == Bord::Debut ? depart_ : "__________");
        return true;
    }

    void loadLigne() override
    {
        emploiType_ = libelleCode(NatureCode::TypeEmploi, poste->PCC_EmploiType);
        superieur_ = libelleCode(NatureCode::Poste, poste->PCC_CodePere);
        if (genre_ == GenrePoste::Poste)
            etat_ = etatDuPoste(*poste);
    }

    void remove() { deleteFiche(*this, poste); }

    QString emploiType_;
    QString superieur_;
    Byte etat_ = StatutPoste::Pourvu;
    const GenrePoste genre_;
    const QString depart_;
};

void saveListe(GenrePoste genre, NatureCode nature)
{
    registerCommand({.numero = traitementDe(genre), .run = [genre] { EMPTY_L_GerePostes(genre); }});
    declareScreenSample(ecranDe(genre), [genre] { EMPTY_L_GerePostes(genre); });
    registerChooser(
        nature,
        {.complet =
             [genre](const QString& code, int) {
                 return codeSousSonMasque([genre] { definitMasqueDesPostes(genre); }, code);
             },
         .cherche =
             [genre](const DemandeCode& demande) {
                 const auto postes = demande.owner.files().add<F_POSTE>();
                 PrepareClePoste(*postes, int(genre), demande.code.text());
                 return found(SCHERCHER(postes, 1)) && !isStub(postes->ZR_PCC_InfosGenerales) &&
                        takeSpelling(demande, postes->PCC_Poste);
             },
         .choisit =
             [genre](const DemandeCode& demande) {
                 const auto choisi = EMPTY_L_ChoisitTypeEmploi(genre, demande.code.text());
                 return choisi && demande.code.setText(choisi->PCC_Poste.text());
             },
         .cree = onTextCode([genre](QString& code, int) { EMPTY_G_CreeTypeEmploi(genre, code); }),
         .droitCreation = [genre](int) { return traitementDe(genre) * 100 + 1; }});
}

} // namespace

void EMPTY_L_GerePostes(GenrePoste genre)
{
    EXECUTE2_OuvreListe<ListeDesPostes>(traitementDe(genre), ecranDe(genre), ModeListe::Gestion,
                                        genre);
}

std::optional<F_POSTE> EMPTY_L_ChoisitTypeEmploi(GenrePoste genre, const QString& code,
                                                 const QString& depart)
{
    const auto liste = chooseInList<ListeDesPostes>(traitementDe(genre), ecranDe(genre),
                                                    ModeListe::Choix, genre, code, depart);
    return liste ? std::optional(*liste->poste) : std::nullopt;
}

std::vector<PlageDeCodes::Code> codesDesPostes(GenrePoste genre)
{
    std::vector<PlageDeCodes::Code> codes;
    for (const F_POSTE& poste : tousLesPostes(genre))
        codes.push_back({poste.PCC_Poste, poste.PCC_Intitule});
    return codes;
}

PlageDeCodes::Choix choixDePoste(GenrePoste genre)
{
    return [genre](QString& code, const QString& depart) {
        const auto choisi = EMPTY_L_ChoisitTypeEmploi(genre, code, depart);
        if (choisi)
            code = choisi->PCC_Poste;
        return choisi.has_value();
    };
}

void registerPosts()
{
    saveListe(GenrePoste::EmploiType, NatureCode::TypeEmploi);
    saveListe(GenrePoste::Poste, NatureCode::Poste);
    registerCommand(
        {.numero = droitCreerPoste,
         .prealables = {Prealable::Societe},
         .run = [] { EMPTY_G_GereTypeEmploi(GenrePoste::Poste, {.mode = ModeFiche::Creation}); },
         .droit = droitCreerPoste});
    declarePostScreens();
    declarePostPrints();
}

} // namespace ravo
