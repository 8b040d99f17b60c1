#include "app/shell/company/old_companies.h"

#include "app/shell/company/company_password.h"
#include "app/shell/root/opening_options.h"
#include "app/shell/root/root_screens.h"
#include "core/maintenance/company/company_creation.h"
#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"
#include "toolkit/windows/screen_window.h"

#include <QFileInfo>

namespace ravo {
namespace {

constexpr int dernierSalarie = 250; // that the conversion of raw files can hold
enum Message {
    AutreVersion = 8424,
    Illisible = 8425,
    AucuneAutre = 8420,
    NomObligatoire = 8421,
    FichierExistant = 8422,
    TropDeSalaries = 8423,
    AucuneSociete = 8426
};

bool refuse(Message message, const QString& parameter = {})
{
    bip_erreur();
    MAIN_AfficheMessage(Boite::Information, message, parameter);
    return false;
}

// The folder used last, for the next time.
QString& derniereInstallation()
{
    static QString dossier = dossierDesSocietes();
    return dossier;
}

class ContexteReprise : public ContexteEcran {
public:
    explicit ContexteReprise(FormatAncien format) : format_(format)
    {
        bind("installation", installation_);
        bind("code", code_);
        bind("nom", nom_);
        bind("dossier", dossier_);
        bind("fichier", fichier_);
        onValidate(installation_, [this](FieldCall& call) {
            if (call.changed()) {
                connues_ = 0;
                depart_.clear();
                load(call.value.text());
            }
            return Answer::YesRedisplay;
        });
        onField(Liste, {.display = [](FieldCall&) { return Answer::Refill; }});
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
        rows_ = &MemoryRows::declare(*this, Liste, societes_, [this](const SocieteAncienne& ligne) {
            code_ = ligne.code;
            nom_ = ligne.nom;
            dossier_ = ligne.dossier;
        });
        load(installation_);
    }

    std::optional<RepriseChoisie> choix;

private:
    static constexpr int Liste = 2;
    static constexpr int commandeChercher = 201;

    void load(const QString& installation) { societes_ = societesAnciennes(installation, format_); }

    ScreenAnswer run(int request)
    {
        if (request == commandeChercher) {
            find();
            return ScreenAnswer::Redisplay;
        }
        return request != 1 || validate() ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    // Each search goes on to the next installation, then starts again.
    void find()
    {
        bool arretee = false;
        const auto poursuit = [&](const QString& dossier) {
            arretee = !interaction().showProgress(dossier, 0, 0);
            return !arretee;
        };
        if (depart_.isEmpty())
            depart_ = installation_;
        const auto trouvee = findInstallation(depart_, format_, connues_, poursuit);
        interaction().endProgress();
        if (!trouvee) {
            connues_ = 0;
            if (!arretee)
                refuse(AucuneAutre);
            return;
        }
        ++connues_;
        installation_ = *trouvee;
        load(installation_);
    }

    bool validate()
    {
        const int rang = rows_->current();
        if (rang < 0 || rang >= int(societes_.size()))
            return refuse(AucuneSociete);
        const SocieteAncienne& societe = societes_[rang];
        const IdentiteAncienne identite = MOULV3_Identite(societe, format_);
        if (identite.etat != IdentiteAncienne::Lue)
            return refuse(identite.etat == IdentiteAncienne::Illisible ? Illisible : AutreVersion,
                          societe.nom);
        if (format_ == FormatAncien::Bruts && identite.salaries > dernierSalarie)
            return refuse(TropDeSalaries, QString::number(identite.salaries));
        const QString nom = nomDuFichierSaisi(fichier_);
        if (!isPlainFileName(nom))
            return refuse(NomObligatoire);
        const QString path = resolvePath(nom + ".RVB", dossierDesSocietes());
        if (QFile::exists(path))
            return refuse(FichierExistant, fileNameOf(path));
        if (const QString other = baseDuMemeNom(path); !other.isEmpty())
            return refuse(FichierExistant, fileNameOf(other));
        if (!motPasseConnu(identite))
            return false;
        derniereInstallation() = installation_;
        choix = {societe, format_, path};
        return true;
    }

    static bool motPasseConnu(const IdentiteAncienne& identite)
    {
        return identite.motPasse.isEmpty() ||
               askMotDePasse(identite.raison, [&](const QString& saisie) {
                   return saisie.trimmed() == identite.motPasse;
               });
    }

    const FormatAncien format_;
    QString installation_ = derniereInstallation();
    QString depart_;
    int connues_ = 0;
    std::vector<SocieteAncienne> societes_;
    MemoryRows* rows_ = nullptr;
    QString code_, nom_, dossier_, fichier_;
};

} // namespace

std::optional<RepriseChoisie> MOULV3_ChoisitSocieteAncienne(FormatAncien format)
{
    const auto contexte = std::make_shared<ContexteReprise>(format);
    OuvreEcran(format == FormatAncien::Fichiers ? EcranRepriseCopie : EcranRepriseConversion,
               contexte);
    return contexte->choix;
}

} // namespace ravo
