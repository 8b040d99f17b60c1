#include "features/documents/letter_screens.h"

#include "core/datamodel/employee/full_name.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/letters/employee_entities.h"
#include "core/payroll/letters/word_document.h"
#include "core/platform/paths.h"
#include "core/printing/file_dialogs.h"
#include "core/runtime/interaction.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/preview/documents.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

#include <QDir>

namespace ravo {
namespace {

constexpr int ecranCourriers = 6201;
constexpr int messageEchec = 6214;
constexpr int messageSansProgramme = 6215;
constexpr int questionParti = 6219;

class EcranCourriers : public ContexteStandard {
public:
    explicit EcranCourriers(const F_SAL& salarie) : salarie_(salarie)
    {
        setSubtitle(identiteSalarie(salarie));
        bind("modele", shown_);
        rows_.beforeFill = [this] { readTemplates(); };
        FIN_STD_DeclareCommande(
            Ecrire, [this] { return rows_.hasCurrent() ? write(current()) : ScreenAnswer::Stay; });
        FIN_STD_DeclareCommande(AutreModele, [this] {
            QString path = folder_.filePath("*.docx");
            return DemandeNomFichier(ModeFichier::Ouvrir, path) ? write(path) : ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(ModifierModele, [this] {
            if (rows_.hasCurrent())
                open(current());
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Commande::Fermer, [] { return ScreenAnswer::Close; });
    }

private:
    enum { Ecrire = 1, AutreModele = 201, ModifierModele = 202 };

    static void open(const QString& path)
    {
        if (OuvreDocument(path) != OuvertureDocument::Ouvert)
            MAIN_AfficheMessage(Boite::Information, messageSansProgramme, path);
    }

    void readTemplates()
    {
        templates_.clear();
        for (const QString& name :
             folder_.entryList({"*.docx", "*.doc"}, QDir::Files, QDir::Name | QDir::LocaleAware)) {
            if (!name.startsWith('~')) // what a word processor leaves beside an open document
                templates_.push_back(name);
        }
    }
    QString current() const { return folder_.filePath(templates_[rows_.current()]); }

    ScreenAnswer write(const QString& path)
    {
        PublipostageSalarie(salarie_, path);
        return ScreenAnswer::Stay;
    }

    const F_SAL salarie_;
    const QDir folder_{productPath("COURRIER")};
    std::vector<QString> templates_;
    QString shown_;
    MemoryRows& rows_ = MemoryRows::declare(*this, 1, templates_, [this](const QString& name) {
        shown_ = QFileInfo(name).completeBaseName();
    });
};

} // namespace

bool PublipostageSalarie(const F_SAL& salarie, const QString& modele)
{
    if (const DossierSalarie dossier(salarie);
        estParti(dossier.fiche()) &&
        MAIN_AfficheMessage(Boite::Question, questionParti,
                            FormateDate(dossier.fiche().FP_Societe_.DateDepart)) != Reponse::Oui)
        return false;
    const QString title = QFileInfo(modele).completeBaseName();
    const QString document = nomDeCourrier(title + " - " + nomComplet(salarie));
    TQNOLEWord letter;
    bool done = false;
    {
        const Sablier busy;
        if (letter.Ouvre(modele)) {
            DossierSalarie dossier(salarie);
            TDataCollection values(letter.champs());
            addEntitesSalarie(values, dossier);
            values.EcritEnregistrement();
            values.Ferme();
            done = letter.Fusionne(values.fichier(), document);
        }
    }
    if (!done)
        MAIN_AfficheMessage(Boite::Information, messageEchec, letter.erreur());
    else if (OuvreDocument(document) != OuvertureDocument::Ouvert)
        MAIN_AfficheMessage(Boite::Information, messageSansProgramme, document);
    return done;
}

void EcranCourriersSalarie(const F_SAL& salarie)
{
    OuvreEcran(ecranCourriers, std::make_shared<EcranCourriers>(salarie));
}

} // namespace ravo
