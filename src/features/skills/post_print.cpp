// The print of job types and of posts: a line for each, or all that it needs and who held it.
#include "core/database/company/bases.h"
#include "core/runtime/calendar.h"
#include "features/skills/posts.h"
#include "features/skills/skill_lines_editor.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/range_print.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { EcranTypes = 1205, EcranPostes = 1140 };
constexpr int groupeDesMasques = 48;
constexpr int masquesParGenre = 3; // summary, detail, export

enum Bloc {
    Entete = 2,
    Competence,
    Profil,
    Historique = 6,
    Details,
    TitreCompetences,
    TitreProfils,
    TitreHistorique,
    CompetenceCommentee,
    ProfilCommente,
    Commentaire,
    CommentaireTitulaire
};

enum Option {
    AvecDetails,
    AvecProfils,
    AvecCompetences,
    AvecHistorique,
    ParDate,
    ParStatut,
    ParType
};

struct Ligne {
    int bloc = Entete;
    F_DESCOMP exigence = {};
    F_TABGCC code = {};
    AncienTitulaire titulaire = {};
};

class EditionPostes : public EditionIntervalle {
public:
    explicit EditionPostes(GenrePoste genre) : genre_(genre), tous_(tousLesPostes(genre))
    {
        declareRange(codesDesPostes(genre), choixDePoste(genre));
        for (const int option : {AvecDetails, AvecProfils, AvecCompetences, AvecHistorique})
            options_.set(option, true);
        declareOptions();
        declareFiltres();

        bindRecord(poste_);
        bind("etat", etat_);
        bindRecord(ligne_.exigence, "exigence");
        bindRecord(ligne_.code, "code");
        bindRecord(ligne_.titulaire.periode, "titulaire");
        bind("titulaire", ligne_.titulaire.nom);
        bind("present", ligne_.titulaire.present);
        bind("emploiTenu", ligne_.titulaire.emploiType);
        bind("superieurAlors", ligne_.titulaire.superieur);
        bindTexts(*this, groupeLibellesPoste,
                  [this](int numero) { return libelleDuPoste(poste_, numero); });
        // A field of a mask has 250 characters at most.
        bindTexts(*this, 203, [this](int numero) {
            const QString texte = numero == 1   ? poste_.PCC_Commentaire
                                  : numero == 2 ? ligne_.exigence.CCC_Commentaire
                                                : ligne_.titulaire.periode.APO_Commentaire;
            return texte.mid(250);
        });
        onLevel(
            0, [this](DemandeFiche demande) { return read(demande); }, [this] { return blocs(); });
    }

private:
    void declareOptions()
    {
        bind("detail", detail_);
        bind("commentaires", commentaires_);
        bind("options", options_);
        bind("pageParPoste", pageParPoste_);
        enum { Contenu = 8, Filtres };
        for (const FieldKey& champ : {FieldKey(detail_), FieldKey(Filtres)})
            onValidate(champ, [](FieldCall&) { return Answer::YesRedisplay; });
        for (const FieldKey& champ : {FieldKey(commentaires_), FieldKey(Contenu)})
            enabledIf(champ, [this] { return detail_ != 0; });
    }

    void declareFiltres()
    {
        bind("creeDu", dates_[0]);
        bind("creeAu", dates_[1]);
        bind("statutDe", statuts_[0]);
        bind("statutA", statuts_[1]);
        dates_[1] = DonneDateDuJour();
        filtre(ParDate, dates_, dateBefore);
        filtre(ParStatut, statuts_, numberBefore);
        types_.declare(*this, "type", choixDePoste(GenrePoste::EmploiType));
        types_.setAllCodes(codesDesPostes(GenrePoste::EmploiType));
        types_.active = [this] { return filtreActif(ParType); };
    }

    bool filtreActif(Option option) const { return options_.test(option); }

    template <typename Value>
    void filtre(Option option, std::array<Value, 2>& bornes, bool (*avant)(ValueRef, ValueRef))
    {
        for (const int rang : {0, 1})
            onField(bornes[rang], [=, this, &bornes](FieldCall& call) {
                if (!call.validating())
                    return filtreActif(option) ? Answer::Yes : Answer::Disabled;
                return validateBorne(call, bornes[1 - rang], rang == 0, avant);
            });
    }

    bool retient(const F_POSTE& poste) const
    {
        if (!inRange(poste.PCC_Poste))
            return false;
        if (genre_ != GenrePoste::Poste)
            return true;
        const Byte etat = options_.test(ParStatut) ? etatDuPoste(poste) : Byte(0);
        return (!options_.test(ParDate) || (!isBefore(poste.PCC_DateCreation, dates_[0]) &&
                                            !isBefore(dates_[1], poste.PCC_DateCreation))) &&
               (!options_.test(ParStatut) || (etat >= statuts_[0] && etat <= statuts_[1])) &&
               (!options_.test(ParType) || types_.contient(poste.PCC_EmploiType));
    }

    bool composeRangs() override
    {
        choisis_.clear();
        std::ranges::copy_if(tous_, std::back_inserter(choisis_),
                             [this](const F_POSTE& poste) { return retient(poste); });
        const int disposition = export_ ? 2 : detail_ ? 1 : 0;
        setMasque(groupeDesMasques,
                  disposition + (genre_ == GenrePoste::Poste ? masquesParGenre : 0));
        return !choisis_.empty() || nothingToPrint();
    }

    // --- What prints

    int read(DemandeFiche demande)
    {
        if (demande == DemandeFiche::NouvellePage) {
            suite_ = ligne_.bloc != Entete;
            return ReponseFiche::Prete;
        }
        suite_ = false;
        bool nouveau = false;
        if (demande == DemandeFiche::Premiere)
            rang_ = 0;
        else if (++rangLigne_ >= lignes_.size())
            ++rang_;
        if (demande == DemandeFiche::Premiere || rangLigne_ >= lignes_.size()) {
            if (rang_ >= choisis_.size())
                return ReponseFiche::Fin;
            poste_ = choisis_[rang_];
            etat_ = genre_ == GenrePoste::Poste ? etatDuPoste(poste_) : Byte(0);
            composeLignes();
            rangLigne_ = 0;
            nouveau = rang_ > 0;
        }
        ligne_ = lignes_[rangLigne_];
        return nouveau && pageParPoste_ && !export_ ? ReponseFiche::SurNouvellePage
                                                    : ReponseFiche::Prete;
    }

    // The post's own line comes back at the top of the pages that its details run over.
    Blocs blocs() const
    {
        Blocs blocs{ligne_.bloc};
        if (suite_ && !export_)
            blocs.set(Entete);
        return blocs;
    }

    void composeLignes()
    {
        lignes_ = {Ligne{}};
        if (!detail_)
            return;
        const bool poste = genre_ == GenrePoste::Poste;
        const auto avec = [&](Option option) { return !poste || options_.test(option); };
        if (poste && avec(AvecDetails) && !export_)
            lignes_.push_back({.bloc = Details});
        if (poste && avec(AvecDetails) && !export_ && !poste_.PCC_Commentaire.isBlank())
            lignes_.push_back({.bloc = Commentaire});
        const auto exigences = exigencesDe(genre_, poste_.PCC_Poste);
        if (avec(AvecCompetences))
            add(exigences[0], TitreCompetences, Competence, CompetenceCommentee);
        if (avec(AvecProfils))
            add(exigences[1], TitreProfils, Profil, ProfilCommente);
        if (!poste || !avec(AvecHistorique))
            return;
        const auto anciens = anciensTitulaires(poste_.PCC_Poste);
        if (!export_ && !anciens.empty())
            lignes_.push_back({.bloc = TitreHistorique});
        for (const AncienTitulaire& titulaire : anciens) {
            lignes_.push_back({.bloc = Historique, .titulaire = titulaire});
            if (!export_ && !titulaire.periode.APO_Commentaire.isBlank())
                lignes_.push_back({.bloc = CommentaireTitulaire, .titulaire = titulaire});
        }
    }

    void add(const ProprietaireCompetences& exigences, int titre, int bloc, int blocCommente)
    {
        const auto enregistrees = competencesEnregistrees(exigences);
        if (!export_ && !enregistrees.empty())
            lignes_.push_back({.bloc = titre});
        for (const F_DESCOMP& exigence : enregistrees) {
            const bool commentee = commentaires_ && !exigence.CCC_Commentaire.isBlank();
            lignes_.push_back({.bloc = commentee || export_ ? blocCommente : bloc,
                               .exigence = exigence,
                               .code = codeDeLaLigne(exigence)});
        }
    }

    const GenrePoste genre_;
    const std::vector<F_POSTE> tous_;
    Byte detail_ = 1;
    Byte commentaires_ = 0;
    Byte pageParPoste_ = 0;
    BitSet<1> options_;
    std::array<Day, 2> dates_;
    std::array<Byte, 2> statuts_{};
    PlageDeCodes types_;

    std::vector<F_POSTE> choisis_;
    std::size_t rang_ = 0;
    F_POSTE poste_;
    Byte etat_ = 0;
    std::vector<Ligne> lignes_;
    std::size_t rangLigne_ = 0;
    Ligne ligne_;
    bool suite_ = false;
};

} // namespace

void EMPTY_E_ImprimeTypesEmploi(GenrePoste genre)
{
    OuvreEcran(genre == GenrePoste::Poste ? EcranPostes : EcranTypes,
               std::make_shared<EditionPostes>(genre));
}

void declarePostPrints()
{
    declareScreenSample(EcranTypes, [] { EMPTY_E_ImprimeTypesEmploi(GenrePoste::EmploiType); });
    declareScreenSample(EcranPostes, [] { EMPTY_E_ImprimeTypesEmploi(GenrePoste::Poste); });
}

} // namespace ravo
