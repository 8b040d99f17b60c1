// Fills the company from a DADS-U file that the user chooses.
#include "core/datamodel/company/company.h"
#include "core/forms/named_values.h"
#include "core/report-objects/report.h"
#include "core/runtime/interaction.h"
#include "core/session/users.h"
#include "features/dadsu/rules/file/declaration_import.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

#include <QFileInfo>

namespace ravo {
namespace {

enum Message { SansFichier = 6820, Refuse = 6821, Fait = 6822 };

class ImportDeclaration : public ContexteStandard {
public:
    ImportDeclaration()
    {
        bind("fichier", fichier_);
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return run(); });
    }

private:
    ScreenAnswer run()
    {
        if (!QFileInfo(fichier_).isFile()) {
            MAIN_AfficheMessage(Boite::Information, SansFichier);
            return ScreenAnswer::Stay;
        }
        const ImportDADSU result = [this] {
            const Sablier wait;
            return importeDADSU(fichier_);
        }();
        if (result.refuse) {
            MAIN_AfficheMessage(Boite::Information, Refuse, result.rapport.front());
            return ScreenAnswer::Stay;
        }
        SocieteCourante->ChargeParametres();
        MAIN_AfficheMessage(
            Boite::Information, Fait,
            QString("Établissements créés : %1. Salariés créés : %2, mis à jour : %3")
                .arg(result.etablissements)
                .arg(result.salaries)
                .arg(result.misAJour));
        print(result.rapport);
        return ScreenAnswer::Close;
    }

    void print(const QStringList& lines)
    {
        const std::vector<QString> rows(lines.begin(), lines.end());
        QString line;
        NamedValues values;
        values.bind("ligne", line);
        values.bind("fichier", fichier_);
        IMPRESS_FixeLectureFiche(
            0, lectureDuTableau(rows, [&line](const QString& each) { line = each; }));
        IMPRESS_FixeChoixBlocs(0, {});
        IMPRESS_LanceEdition("RAPPIMPDADSU", std::cref(values));
    }

    QString fichier_;
};

} // namespace

void importeDeclarationDADSU()
{
    OuvreEcran(EcranDADSU::Import, std::make_shared<ImportDeclaration>(), {.alwaysModal = true});
}

void declareImportSample()
{
    declareScreenSample(EcranDADSU::Import, importeDeclarationDADSU);
}

} // namespace ravo
