// The record of a job type or of a post, and the creation of a series of posts.
#include "core/database/transaction.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/reservations.h"
#include "features/skills/posts.h"
#include "features/skills/skill_lines_editor.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

enum Ecran {
    EcranTypeEmploi = 1125,
    EcranCompetence = 1126,
    EcranProfil = 1127,
    EcranPoste = 1128,
    EcranSerie = 1262,
    EcranCodesDeLaSerie = 7001
};
constexpr int libelleTitulaires = 23;
constexpr int premiereCommande = 260;
constexpr int listeDesAnciens = 13;
constexpr int messageSerieIncomplete = 7001;
constexpr int messagePereDeSoi = 7002;

// --- A series

class DemandeSerie : public ContexteEcran {
public:
    explicit DemandeSerie(SerieDePostes& serie)
    {
        bind("nombre", serie.nombre);
        bind("depuisCode", serie.depuisCode);
        bind("code", serie.code);
        onValidate(FieldKey::value(serie.nombre), [](FieldCall& call) {
            call.value.setNumber(std::clamp<long long>(call.value.integer(), 1, 255));
            return Answer::YesRedisplay;
        });
        onValidate(serie.depuisCode, [](FieldCall&) { return Answer::YesRedisplay; });
        onField(serie.code, [&serie](FieldCall& call) {
            if (call.validating())
                return Answer::Yes;
            definitMasqueDesPostes(GenrePoste::Poste);
            ReformateChamp(call.field);
            return serie.depuisCode ? Answer::Yes : Answer::Disabled;
        });
    }
};

// Shows the codes before any post is written.
class CodesDeLaSerie : public ContexteEcran {
public:
    explicit CodesDeLaSerie(std::vector<QString> codes) : codes_(std::move(codes))
    {
        bind("code", code_);
        MemoryRows::declare(*this, 1, codes_, [this](const QString& code) { code_ = code; });
    }

private:
    const std::vector<QString> codes_;
    QString code_;
};

void createRest(const F_POSTE& premier, int nombre)
{
    const std::vector<QString> codes = codesDeLaSerie(premier.PCC_Poste, nombre);
    if (std::ssize(codes) < nombre) {
        MAIN_AfficheMessage(Boite::Information, messageSerieIncomplete,
                            premier.PCC_Poste.text().trimmed());
        return;
    }
    if (nombre > 0 &&
        OuvreEcran(EcranCodesDeLaSerie, std::make_shared<CodesDeLaSerie>(codes)) ==
            Commande::Valider &&
        !createSerieDePostes(premier, codes))
        MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
}

// --- The record

class FichePoste : public FicheCodee<F_POSTE> {
public:
    FichePoste(const OptionsFiche& options, GenrePoste genre, const QString& code = {},
               const SerieDePostes& serie = {}, Reservation reservation = {})
        : FicheCodee(
              options, [](F_POSTE& fiche) { return ValueRef(fiche.PCC_Poste); }, code),
          genre_(genre), serie_(serie), reservation_(std::move(reservation))
    {
        definitMasqueDesPostes(genre);
        markStubsIn(fiche.ZR_PCC_InfosGenerales);
        whileSaving([this] { return competences_.validate() && profils_.validate(); });
        afterClosing([this](CommandCall& call) { finish(call); });
        if (genre == GenrePoste::Poste)
            declarePoste();
    }

    void init() override
    {
        FicheCodee::init();
        definitMasqueDesPostes(genre_);
    }

private:
    // --- The lines

    ProprietaireCompetences lignes(int feuille) const
    {
        return exigencesDe(genre_, fiche.PCC_Poste).at(feuille);
    }

    EditeurCompetences::Options editeur(int feuille)
    {
        return {.liste = 11 + feuille,
                .ecran = feuille == 0 ? EcranCompetence : EcranProfil,
                .commande = premiereCommande + 3 * feuille,
                .proprietaire = [this, feuille] { return lignes(feuille); },
                .modifiable = [this] { return FIN_STD_FicheModifiable() && aUnCode(); }};
    }

    // Until a new post has a code of its own, its lines would be those of somebody else.
    bool aUnCode() const { return !creating() || codeReserved(); }

    bool otherChanges() override
    {
        return lignesCopiees_ || competences_.isModified() || profils_.isModified();
    }

    void oublieLignes()
    {
        lignesCopiees_ = false;
        competences_.oublieModifications();
        profils_.oublieModifications();
    }

    bool copyLignes(GenrePoste genre, const QString& code)
    {
        const auto source = exigencesDe(genre, code);
        Transaction transaction;
        for (int feuille = 0; feuille < std::ssize(source); ++feuille) {
            if (!copyCompetences(source[feuille], lignes(feuille)))
                return false;
        }
        if (!transaction.commit())
            return false;
        return lignesCopiees_ = true;
    }

    // A new code starts with none of the lines that a crash may have left under it.
    bool commenceLignes()
    {
        Transaction transaction;
        return deleteCompetences(lignes(0)) && deleteCompetences(lignes(1)) &&
               (!copying() || copyLignes(genre_, source_)) &&
               (fiche.PCC_EmploiType.isBlank() || copying() ||
                copyLignes(GenrePoste::EmploiType, fiche.PCC_EmploiType)) &&
               transaction.commit();
    }

    // --- The record

    void newRecord() override
    {
        source_ = fiche.PCC_Poste;
        FicheCodee::newRecord();
        oublieLignes();
        fiche.PCC_Type = Byte(genre_);
        if (!copying())
            fiche.PCC_DateCreation = DonneDateDuJour();
        // Nobody holds it yet.
        if (genre_ == GenrePoste::Poste && fiche.PCC_Statut == StatutPoste::Pourvu)
            fiche.PCC_Statut = StatutPoste::APourvoir;
        if (serie_.nombre > 0 && serie_.depuisCode)
            fiche.PCC_Poste = serie_.code;
    }

    void recordLoaded() override
    {
        setSubtitle(fiche.PCC_Intitule);
        oublieLignes();
        // What a crash left of an earlier edit.
        if (!creating() && FIN_STD_FicheModifiable() &&
            !(competences_.cancel() && profils_.cancel()))
            bip_erreur();
        if (genre_ == GenrePoste::Poste) {
            readTitulaires();
            etat_ = etatDuPoste(fiche);
        }
    }

    Neighbour filter() override
    {
        if (genreDe(fichier) != genre_)
            return Neighbour::Stop;
        return fichier->ZR_PCC_InfosGenerales & 1 ? Neighbour::Skip : Neighbour::Take;
    }

    Answer saisieDuCode(FieldCall& call) override
    {
        const bool avant = codeReserved();
        const Answer answer = FicheCodee::saisieDuCode(call);
        if (!avant && codeReserved() && !commenceLignes())
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        return answer;
    }

    void finish(CommandCall& call)
    {
        if (call.outcome == Outcome::Done) {
            oublieLignes();
            if (const int suite = std::exchange(serie_.nombre, 0); suite > 1)
                createRest(fiche, suite - 1);
        } else if (call.outcome == Outcome::NotWritten && FIN_STD_FicheModifiable() && aUnCode()) {
            Transaction transaction;
            const auto rend = [this](EditeurCompetences& editeur, int feuille) {
                return creating() ? deleteCompetences(lignes(feuille)) : editeur.cancel();
            };
            if (!rend(competences_, 0) || !rend(profils_, 1) || !transaction.commit())
                bip_erreur();
            oublieLignes();
        }
    }

    // --- What only a post has

    void declarePoste()
    {
        // As in the lists: what its holders make of it.
        bind("etat", etat_);
        onValidate(etat_, [this](FieldCall& call) {
            if (call.changed())
                fiche.PCC_Statut = Byte(call.value.integer());
            return Answer::Yes;
        });
        onField(fiche.PCC_EmploiType, [this](FieldCall& call) { return enterType(call); });
        onField(fiche.PCC_CodePere, [this](FieldCall& call) { return enterSuperieur(call); });
        onValidate(fiche.PCC_Etablissement,
                   [](FieldCall& call) { return controlCode(call, NatureCode::Etablissement); });
        int type = 0;
        for (auto* unite :
             {&fiche.PCC_Departement, &fiche.PCC_Service, &fiche.PCC_Unite, &fiche.PCC_Categorie}) {
            onValidate(*unite, [type](FieldCall& call) {
                return controlCode(call, NatureCode::UniteOrganisation, type);
            });
            ++type;
        }
        bindTexts(*this, groupeLibellesPoste, [this](int numero) {
            return numero == libelleTitulaires ? titulaires_ : libelleDuPoste(fiche, numero);
        });
        bindRecord(ancien_.periode, "titulaire");
        bind("titulaire", ancien_.nom);
        bind("present", ancien_.present);
        bind("emploiTenu", ancien_.emploiType);
        bind("superieurAlors", ancien_.superieur);
        MemoryRows::declare(*this, listeDesAnciens, anciens_,
                            [this](const AncienTitulaire& ancien) { ancien_ = ancien; });
    }

    static void masque(FieldCall& call, GenrePoste genre)
    {
        definitMasqueDesPostes(genre);
        ReformateChamp(call.field);
    }

    // A new post takes what its first job type needs.
    Answer enterType(FieldCall& call)
    {
        if (!call.validating()) {
            masque(call, GenrePoste::EmploiType);
            return Answer::Yes;
        }
        const bool premier = fiche.PCC_EmploiType.isBlank() && creating() && codeReserved();
        const Answer answer = controlCode(call, NatureCode::TypeEmploi);
        const QString type = call.value.text();
        if (answer == Answer::YesRedisplay && premier && !type.trimmed().isEmpty() &&
            !copyLignes(GenrePoste::EmploiType, type))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        return answer;
    }

    // Whether a post is that one, or stands below it.
    static bool dependsOn(QString code, const QString& superieur)
    {
        QSet<QString> vus;
        while (!code.isEmpty() && code != superieur && !vus.contains(code)) {
            vus.insert(code);
            const std::optional<F_POSTE> poste = readPoste(GenrePoste::Poste, code);
            code = poste ? poste->PCC_CodePere.text().trimmed() : QString();
        }
        return !code.isEmpty() && code == superieur;
    }

    Answer enterSuperieur(FieldCall& call)
    {
        if (!call.validating()) {
            masque(call, GenrePoste::Poste);
            return Answer::Yes;
        }
        const Answer answer = controlCode(call, NatureCode::Poste);
        const QString code = call.value.text().trimmed();
        if (!accepts(answer) || !dependsOn(code, fiche.PCC_Poste.text().trimmed()))
            return answer;
        MAIN_AfficheMessage(Boite::Information, messagePereDeSoi);
        return Answer::No;
    }

    void readTitulaires()
    {
        QStringList noms;
        anciens_.clear();
        if (!creating()) {
            anciens_ = anciensTitulaires(fiche.PCC_Poste);
            for (const F_RENSSAL& personne : titulairesDuPoste(fiche.PCC_Poste))
                noms << personne.FP_Identite_.Nom.text() + ' ' +
                            personne.FP_Identite_.Prenom.text() + " (" +
                            personne.SA_Matricule.text().trimmed() + ')';
        }
        titulaires_ = noms.join(", ");
    }

    const GenrePoste genre_;
    SerieDePostes serie_;
    const Reservation reservation_;
    QString source_; // of a copy
    bool lignesCopiees_ = false;
    EditeurCompetences competences_{*this, editeur(0)};
    EditeurCompetences profils_{*this, editeur(1)};
    QString titulaires_;
    Byte etat_ = 0;
    std::vector<AncienTitulaire> anciens_;
    AncienTitulaire ancien_;
};

int ecranDe(GenrePoste genre)
{
    return genre == GenrePoste::Poste ? EcranPoste : EcranTypeEmploi;
}

} // namespace

QString libelleDuPoste(const F_POSTE& poste, int numero)
{
    const std::array<const ShortString<10>*, 4> unites{&poste.PCC_Departement, &poste.PCC_Service,
                                                       &poste.PCC_Unite, &poste.PCC_Categorie};
    switch (numero) {
    case LibelleTypeEmploi:
        return libelleCode(NatureCode::TypeEmploi, poste.PCC_EmploiType);
    case LibelleSuperieur:
        return libelleCode(NatureCode::Poste, poste.PCC_CodePere);
    case LibelleEtablissement:
        return libelleCode(NatureCode::Etablissement, poste.PCC_Etablissement);
    default:
        const int type = numero - PremierLibelleUnite;
        return libelleCode(NatureCode::UniteOrganisation, *unites.at(type), type);
    }
}

bool askSerieDePostes(SerieDePostes& serie)
{
    serie.nombre = std::max(serie.nombre, 1);
    return OuvreEcran(EcranSerie, std::make_shared<DemandeSerie>(serie)) == Commande::Valider;
}

void EMPTY_G_GereTypeEmploi(GenrePoste genre, const OptionsFiche& options,
                            const SerieDePostes& serie)
{
    Reservation reservation = ReserveTraitementListe(serie.nombre > 0 ? 2531 : 2530);
    if (reservation)
        openFiche<FichePoste>(ecranDe(genre), options, genre, QString(), serie,
                              std::move(reservation));
}

void EMPTY_G_CreeTypeEmploi(GenrePoste genre, QString& code)
{
    if (Reservation reservation = ReserveTraitementListe(2530))
        manageFiche<FichePoste>(ecranDe(genre), code, OptionsFiche{.mode = ModeFiche::Creation},
                                genre, code, SerieDePostes(), std::move(reservation));
}

void declarePostScreens()
{
    for (const GenrePoste genre : {GenrePoste::EmploiType, GenrePoste::Poste})
        declareScreenSample(ecranDe(genre), [genre] {
            const std::vector<F_POSTE> tous = tousLesPostes(genre);
            OptionsFiche options{.mode = ModeFiche::Creation};
            if (!tous.empty())
                options = {.record = tous.front().NoEnreg};
            EMPTY_G_GereTypeEmploi(genre, options);
        });
    declareScreenSample(EcranSerie, [] {
        SerieDePostes serie;
        askSerieDePostes(serie);
    });
    declareScreenSample(EcranCodesDeLaSerie, [] {
        OuvreEcran(EcranCodesDeLaSerie,
                   std::make_shared<CodesDeLaSerie>(std::vector<QString>{"MENUIS2", "MENUIS3"}));
    });
}

} // namespace ravo
