#include "features/care/server_conversion_assistant.h"

#include "core/database/company/file_types.h"
#include "core/maintenance/conversion/company_files.h"
#include "core/maintenance/conversion/server_conversion.h"
#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/care/registration.h"
#include "features/dadsu/rules/declarations_base.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/step_assistant.h"
#include "toolkit/windows/field_control.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QFileInfo>

namespace ravo {
namespace {

enum Ecran { ChoixSociete = 1224, ChoixBase, Conversion, Erreur };
enum Message { CheminTropLong = 295, RemplaceSociete = 8701, SansSociete = 8703, SansAutreNom };
enum Champ { Boutons = 4, Avancement, CompteRendu };
constexpr int commandeConversion = 27;
constexpr int commandeDemarrer = 200;
constexpr int longestPath = 255;
constexpr qsizetype shownErrors = 5;

void RVBTOSQL_AfficheErreurs(const QStringList& erreurs)
{
    for (QString erreur : erreurs.first(std::min(erreurs.size(), shownErrors))) {
        const auto contexte = std::make_shared<ContexteEcran>();
        contexte->bind("erreur", erreur);
        OuvreEcran(Erreur, contexte, {.alwaysModal = true});
    }
}

class ContexteConversionSQL : public ContexteEcran {
public:
    ContexteConversionSQL(AccesAuxSocietes acces, const QString& source)
        : acces_(std::move(acces)), source_(source)
    {
        bind("nouvelleSociete", nouvelleSociete_);
        bind("source", source_);
        bind("cible", cible_);
        bind("base", base_);
        bind("serveur", serveur_);
        bind("corrige", corrige_);
        bind("baseCreee", avancees_[int(Avancee::BaseCreee)]);
        bind("scriptsPasses", avancees_[int(Avancee::ScriptsPasses)]);
        bind("duplicatasImportes", avancees_[int(Avancee::DuplicatasImportes)]);
        bind("donneesTransferees", avancees_[int(Avancee::DonneesTransferees)]);
        bind("ligne", ligne_);
        proposeTarget();

        onValidate(nouvelleSociete_, [this](FieldCall& call) {
            if (call.changed()) {
                nouvelleSociete_ = call.value.integer() != 0;
                proposeTarget();
            }
            return Answer::YesRedisplay;
        });
        onValidate(source_, [this](FieldCall& call) {
            const QString path = call.value.text();
            // Still empty, it doesn't keep the user from ticking the box.
            if (!path.isEmpty() && !QFileInfo(path).isFile()) {
                if (const TEditChamps* control = call.field.controle)
                    showHint(*control, programText(u"CNVFIC"));
                return Answer::No;
            }
            if (path != source_) {
                source_ = path;
                proposeTarget();
            }
            return Answer::YesRedisplay;
        });
        onField(cible_, {.display =
                             [this](FieldCall&) {
                                 return nouvelleSociete_ ? Answer::Yes : Answer::Disabled;
                             },
                         .validate =
                             [this](FieldCall& call) {
                                 if (call.value.text().isEmpty())
                                     return Answer::No;
                                 if (call.changed())
                                     call.value.setText(companyFile(call.value.text()));
                                 base_ = GetDataBaseNameFromRvb(call.value.text());
                                 return Answer::YesRedisplay;
                             }});
        onField(Boutons, FieldEvents{.display = [this](FieldCall&) {
                    showButtons();
                    return Answer::Yes;
                }});
        enabledIf(Avancement, [] { return false; });
        enabledIf(corrige_, [this] { return !finished_; });
        visibleIf(CompteRendu, [this] { return !compteRendu_.isEmpty(); });
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

    void init() override
    {
        MemoryRows::declare(
            *this, 1, [this] { return int(compteRendu_.size()); },
            [this](int row) { ligne_ = compteRendu_.value(row); });
    }

private:
    // Beside the other company unless a folder was typed. Without ".RVB" no list or dialog would
    // show the new one.
    QString companyFile(const QString& typed) const
    {
        const QString suffix = '.' + extensionOf(FileType::Company);
        return resolvePath(typed.endsWith(suffix, Qt::CaseInsensitive) ? typed : typed + suffix,
                           QFileInfo(source_).path());
    }

    // A company that stays where it is needs another name beside it.
    void proposeTarget()
    {
        cible_ = nouvelleSociete_ && !source_.isEmpty() ? withoutExtension(source_) + "_SERVEUR.RVB"
                                                        : source_;
        base_ = GetDataBaseNameFromRvb(cible_);
    }

    void showButtons() const
    {
        SUNT_ActiveBouton(!serveur_.isEmpty() && !source_.isEmpty() && !finished_,
                          commandeDemarrer);
        SUNT_ActiveBouton(!finished_, Commande::Fermer);
        SUNT_ActiveBouton(!finished_, Commande::Precedente);
        SUNT_ActiveBouton(finished_, Commande::Valider);
    }

    ScreenAnswer run(int request)
    {
        switch (request) {
        case Commande::Precedente:
            etapes_.Precedent();
            return ScreenAnswer::Redisplay;
        case Commande::Suivante:
            return nextStep() ? ScreenAnswer::Redisplay : ScreenAnswer::Stay;
        case commandeDemarrer:
            convert();
            return ScreenAnswer::Redisplay;
        default:
            return ScreenAnswer::Close;
        }
    }

    bool nextStep()
    {
        if (source_.isEmpty()) {
            MAIN_AfficheMessage(Boite::Information, SansSociete);
            return false;
        }
        if (etapes_.Courante()->ecran() == ChoixBase && !mayConvert())
            return false;
        etapes_.Suivant();
        if (etapes_.Courante()->ecran() == Conversion)
            connect();
        return true;
    }

    bool mayConvert() const
    {
        const QString folder = TConvertRvbToSql::ConversionFolder(source_, cible_);
        if (folder.size() > longestPath) {
            MAIN_AfficheMessage(Boite::Information, CheminTropLong, folder);
            return false;
        }
        if (nouvelleSociete_ && isInPlace()) {
            MAIN_AfficheMessage(Boite::Information, SansAutreNom);
            return false;
        }
        return isInPlace() || !QFileInfo::exists(cible_) ||
               MAIN_AfficheMessage(Boite::Question, RemplaceSociete,
                                   QFileInfo(cible_).fileName()) == Reponse::Oui;
    }

    bool isInPlace() const { return QFileInfo(cible_) == QFileInfo(source_); }

    bool connect()
    {
        const Sablier sablier;
        if (!converter_.IsConnected() && !converter_.Connect())
            return false;
        serveur_ = converter_.serveur();
        return true;
    }

    // A failed run has left the server.
    void convert()
    {
        if (!connect())
            return;
        avancees_ = {};
        const auto work = [this] {
            const Sablier sablier;
            finished_ = converter_.Convertit({.source = source_,
                                              .cible = isInPlace() ? source_ : cible_,
                                              .corrigeErreurs = corrige_,
                                              .autorise = acces_.autorise},
                                             [this](Avancee avancee) {
                                                 avancees_[int(avancee)] = true;
                                                 ecran().Reaffiche();
                                             });
        };
        // The user leaves the company for that time, and then finds it where it is.
        if (GSOC_BasesOuvertes() && QFileInfo(GSOC_CheminBase()) == QFileInfo(source_))
            acces_.horsSociete(work);
        else
            work();
        // The first opening takes the declarations to the server.
        if (finished_)
            BaseDADSU declarations(cible_);
        compteRendu_ = converter_.ecartes();
        if (finished_)
            compteRendu_ << programText(u"CNVRES") << converter_.restes();
        RVBTOSQL_AfficheErreurs(converter_.erreurs());
    }

    const AccesAuxSocietes acces_;
    TAssistant etapes_{ChoixSociete, ChoixBase, Conversion};
    TConvertRvbToSql converter_;

    bool nouvelleSociete_ = false;
    QString source_;
    QString cible_;
    QString base_;
    QString serveur_;
    bool corrige_ = true;
    std::array<bool, 4> avancees_{};
    bool finished_ = false;
    QStringList compteRendu_;
    QString ligne_;
};

// The open company is the one that the user most likely means, unless it is on a server already.
void RVBTOSQL_ConvertitBase(const AccesAuxSocietes& acces)
{
    const QString source = GSOC_ModeSQL() ? QString() : GSOC_CheminBase();
    OuvreEcran(ChoixSociete, std::make_shared<ContexteConversionSQL>(acces, source));
}

} // namespace

void registerServerConversion(const AccesAuxSocietes& acces)
{
    registerCommand({.numero = commandeConversion,
                     .prealables = {Prealable::FermerTout},
                     .besoin = Besoin::Rien,
                     .portee = Portee::Programme,
                     .run = [acces] { RVBTOSQL_ConvertitBase(acces); },
                     .droit = commandeConversion * 100});
    for (const int ecran : {ChoixSociete, ChoixBase, Conversion})
        declareScreenSample(ecran, [ecran] {
            OuvreEcran(ecran, std::make_shared<ContexteConversionSQL>(AccesAuxSocietes{},
                                                                      GSOC_CheminBase()));
        });
    declareScreenSample(
        Erreur, [] { RVBTOSQL_AfficheErreurs({programText(u"CNVUTI").arg(GSOC_NomBase())}); });
}

} // namespace ravo
