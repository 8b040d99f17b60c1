// Fills the company from a DADS-U file that the user chooses.
#include "datamodel/company/company.h"
#include "declarations/dadsu-library/file/declaration_import.h"
#include "declarations/dadsu/dadsu_screens.h"
#include "forms/named_values.h"
#include "reports/framework/print_context.h"
#include "runtime/interaction.h"
#include "session/users.h"
#include "ui/screens/screen_audit.h"
#include "ui/screens/standard/standard_context.h"
#include "ui/windows/open_screen.h"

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
        MAIN_AfficheMessage(Boite::Information, Fait,
                            QString("%1 établissements et %2 salariés créés, %3 mis à jour")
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
