#include "features/documents/elector_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/named_values.h"
#include "core/payroll/documents/electors.h"
#include "core/platform/paths.h"
#include "core/printing/file_dialogs.h"
#include "core/printing/print_job.h"
#include "core/report-objects/report.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/employees/sample_employee.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

#include <QDir>

namespace ravo {
namespace {

constexpr int ecranDeclaration = 730;
constexpr int ecranBordereau = 734;
constexpr int droit = 11756;
constexpr int messageEcriture = 127;
constexpr int tableDesMasques = 28;
constexpr int masqueBordereau = 20;
constexpr int masqueElecteurs = 21;

// The cover sheet that goes with the file.
class Bordereau : public TObjetEdition {
public:
    explicit Bordereau(const DeclarationPrudhommes& declaration)
        : sites_(declaration.etablissements()), total_(declaration.electeurs()),
          nombre_(int(sites_.size()))
    {
        ChercheEtablissement(principal_, parametresSociete().ET_Etablissement);
        bindRecord(*principal_, "emetteur");
        bind("identifiantPrincipal", mainIdentifier_);
        mainIdentifier_ = identifiantPrudhommes(*principal_);
        const QString fax = principal_->ET_Adr.Fax.text();
        telephone_ = "Téléphone " + principal_->ET_Adr.Telephone1.text() +
                     (fax.isEmpty() ? QString() : ", télécopie " + fax);
        bind("telephone", telephone_);
        bind("responsable", responsable_);
        bindRecord(shown_);
        bind("identifiant", identifier_);
        bind("electeurs", electors_);
        bind("total", total_);
        bind("etablissements", nombre_);
        setMasque(tableDesMasques, masqueBordereau - 1);
        const auto show = [this](const DeclarationPrudhommes::Etablissement& site) {
            shown_ = site.fiche;
            electors_ = int(site.electeurs.size());
            identifier_ = identifiantPrudhommes(site.fiche);
        };
        onLevel(0, lectureDuTableau(sites_, show));
        MemoryRows::declare(*this, 1, sites_, show);
    }

private:
    const std::vector<DeclarationPrudhommes::Etablissement> sites_;
    const File<F_ETA> principal_ = files().add<F_ETA>();
    QString mainIdentifier_;
    QString telephone_;
    QString responsable_ = parametresSociete().PS_NomResponsable;
    F_ETA shown_;
    int electors_ = 0;
    QString identifier_;
    int total_;
    int nombre_;
};

// What the file says of each elector, by establishment.
void printElecteurs(const DeclarationPrudhommes& declaration)
{
    const std::vector<DeclarationPrudhommes::Etablissement> sites = declaration.etablissements();
    std::vector<DeclarationPrudhommes::Electeur> electors;
    DeclarationPrudhommes::Electeur elector;
    F_ETA site;
    int count = 0;
    NamedValues values;
    values.bindRecord(site);
    values.bind("matricule", elector.matricule);
    values.bind("nom", elector.nom);
    values.bind("secu", elector.secu);
    values.bind("naissance", elector.naissance);
    values.bind("college", elector.college);
    values.bind("section", elector.section);
    values.bind("electeurs", count);
    const auto readSite = lectureDuTableau(sites, [&](const auto& each) {
        site = each.fiche;
        electors = each.electeurs;
        count = int(electors.size());
    });
    const auto readElector = lectureDuTableau(electors, [&](const auto& each) { elector = each; });
    IMPRESS_LanceEdition(LibelleCodeI(tableDesMasques, masqueElecteurs), std::cref(values),
                         {.levels = {{0, {readSite}}, {1, {readElector}}}});
}

class EcranPrudhommes : public ContexteEdition {
public:
    EcranPrudhommes();

private:
    enum Champ { Retenu = 52 };

    struct Site {
        ShortString<5> code;
        QString nom;
        bool retenu = true;
    };

    bool isElector(const F_SAL& candidat);
    void write();

    Day date_;
    bool avecListe_ = false;
    std::vector<Site> sites_;
    Site shown_;
    DossierSalarie dossier_;
};

EcranPrudhommes::EcranPrudhommes() : date_(JourDepuisDate(29, 3, 2002))
{
    for (const F_ETA& site : records(openFile<F_ETA>(), 1))
        sites_.push_back({site.ET_Code, site.ET_Intitule});
    bind("date", date_);
    bind("liste", avecListe_);
    bind("code", shown_.code);
    bind("nom", shown_.nom);
    bind("retenu", shown_.retenu);
    MemoryRows& rows =
        MemoryRows::declare(*this, 1, sites_, [this](const Site& site) { shown_ = site; });
    onValidate(Retenu, [this, &rows](FieldCall& call) {
        sites_[rows.current()].retenu = call.value.integer() != 0;
        selectionModifiee();
        return Answer::Yes;
    });
    onValidate(date_, [this](FieldCall& call) {
        if (call.changed())
            selectionModifiee();
        return Answer::Yes;
    });
    TRIS_AjouteCritere(traitement, GenreCritere::Etablissement, 1);
    setFiltre([this](const F_SAL& candidat, bool) { return isElector(candidat); });
    FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall&) { write(); });
}

bool EcranPrudhommes::isElector(const F_SAL& candidat)
{
    const auto site = std::ranges::find(sites_, candidat.ET_Etablissement, &Site::code);
    return (site == sites_.end() || site->retenu) && dossier_.read(candidat) &&
           isElecteur(dossier_.fiche(), date_);
}

void EcranPrudhommes::write()
{
    QDir().mkpath(productPath("TRANSFERT"));
    QString path = productPath("TRANSFERT") + "/PRUD2002.TXT";
    if (!DemandeNomFichier(ModeFichier::Enregistrer, path))
        return;
    DeclarationPrudhommes declaration;
    for (bool more = PasseAuPremierSalarie(traitement); more;
         more = PasseAuSalarieSuivant(traitement)) {
        if (dossier_.read(*salarie))
            declaration.add(dossier_);
    }
    if (!declaration.write(path)) {
        MAIN_AfficheMessage(Boite::Information, messageEcriture, path);
        return;
    }
    if (avecListe_)
        printElecteurs(declaration);
    const F_ETA& first = declaration.etablissements().front().fiche;
    PRG_X_ControleSIRET(first.ET_SIREN.text() + first.ET_NIC.text(), first.ET_Intitule);
    OuvreEcran(ecranBordereau, std::make_shared<Bordereau>(declaration));
}

} // namespace

void PRUD_LanceDeclaration()
{
    LanceEcranEdition<EcranPrudhommes>(ecranDeclaration, droit);
}

void declareElectorSamples()
{
    declareScreenSample(ecranDeclaration, PRUD_LanceDeclaration);
    declareScreenSample(ecranBordereau, [] {
        DeclarationPrudhommes declaration;
        declaration.add(DossierSalarie(sampleEmployee<F_SAL>()));
        OuvreEcran(ecranBordereau, std::make_shared<Bordereau>(declaration));
    });
}

} // namespace ravo
