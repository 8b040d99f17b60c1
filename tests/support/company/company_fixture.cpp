#include "support/company/company_fixture.h"

#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/runtime/dates.h"
#include "support/database/sql_server.h"

#include <QDir>

namespace ravo::test {
namespace {

// A constructor cannot end a test with an assertion.
void require(bool succeeded, const char* step)
{
    if (!succeeded)
        throw std::runtime_error(std::string("cannot ") + step);
}

} // namespace

OpenCompany::OpenCompany(int annee, int mois) : path_(QDir::current().filePath("ESSAI.RVB"))
{
    server_ = serverIfAsked();
    require(createCompany(path_, {.raison = "Société d'essai", .annee = annee, .mois = mois}),
            "create the company");
    openFiles();
}

OpenCompany::~OpenCompany()
{
    owner_.reset();
    closeCompany();
}

void OpenCompany::openFiles()
{
    owner_ = std::make_unique<FileOwner>();
    files().add<F_SAL>();
    files().add<F_RENSSAL>();
}

void OpenCompany::reopen()
{
    owner_.reset();
    require(openCompany(path_), "open the company");
    openFiles();
}

int OpenCompany::hire(const QString& matricule, const QString& nom,
                      const std::function<void(F_RENSSAL&)>& adjust)
{
    LIRE_SAL(files(), 0, LireSal::Tout);
    F_RENSSAL& fiche = *files().file<F_RENSSAL>();
    fiche.SA_Matricule = matricule;
    fiche.FP_Identite_.Nom = nom;
    fiche.FP_Identite_.Prenom = "Camille";
    fiche.FP_Etab_.Code = codeEtablissementPrincipal;
    fiche.FP_Societe_.DateDEmbauche = JourDepuisDate(1, 1, 2020);
    fiche.FP_Conges_.MoisCloture = moisClotureNonDefini;
    fiche.FP_Salaire_.EtaPaie = EtatPaie::ACalculer;
    if (adjust)
        adjust(fiche);
    require(bool(createSalarie(files())), "hire the employee");
    return fiche.SA_No_Salarie;
}

int OpenCompany::select(const QString& matricule)
{
    const File<F_SAL> salarie = files().file<F_SAL>();
    const bool known = found(ChercheSalarie(salarie, matricule)) &&
                       LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Tout);
    return known ? salarie->SA_No_Salarie.get() : 0;
}

void OpenCompany::setParameters(const std::function<void(F_PAI&)>& change)
{
    Class_PAI& pai = SocieteCourante->DonnePAI();
    change(pai.fiche());
    require(pai.Sauve(), "save the payroll parameters");
    applyCompanyFormats();
}

} // namespace ravo::test
