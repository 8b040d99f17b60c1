#include "features/documents/employee_prints.h"

#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/documents/certificate_screens.h"
#include "features/documents/document_list.h"
#include "features/documents/elector_screens.h"
#include "features/documents/hiring_screen.h"
#include "features/documents/letter_screens.h"
#include "features/employees/sample_employee.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

using namespace ImpressionSalarie;

struct Impression {
    int genre;
    int droit;
    GenreDocument fichier;
    int reservation; // so that two users do not prepare the same document
    EcransDocument ecrans;
    std::shared_ptr<EcranDocument> (*cree)(const F_SAL&);
};

constexpr Impression impressions[] = {
    {Chomage, 11752, GenreDocument::FicheAssedic, 2253, {591, 598, 601}, ecranAttestationChomage},
    {Maladie,
     11753,
     GenreDocument::AttestationMaladie,
     2254,
     {606, 602, 603},
     ecranAttestationMaladie},
    {Certificat, 11754, {}, 2255, {609}, ecranCertificatDeTravail},
    {Solde, 11755, GenreDocument::SoldeDeToutCompte, 2256, {613, 611, 612}, ecranSoldeDeToutCompte},
    {Embauche,
     11758,
     GenreDocument::DeclarationEmbauche,
     2258,
     {1040, 0, 1039},
     ecranDeclarationEmbauche},
    {Accident,
     11761,
     GenreDocument::AttestationAccident,
     2259,
     {1238, 1235, 1236},
     ecranAttestationAccident},
};

const Impression* findImpression(int genre)
{
    const auto it = std::ranges::find(impressions, genre, &Impression::genre);
    return it == std::end(impressions) ? nullptr : it;
}

// Each screen of a document, on somebody who has what it takes.
void declareDocumentSamples()
{
    const auto sample = [](const Impression& impression, EcransDocument ecrans) {
        const std::shared_ptr<EcranDocument> screen = impression.cree(sampleEmployee<F_SAL>());
        if (screen->commence(ecrans))
            OuvreEcran(impression.ecrans.document, screen);
    };
    for (const Impression& impression : impressions) {
        declareScreenSample(impression.ecrans.document, [=] { sample(impression, {}); });
        for (const int numero : {impression.ecrans.nouveau, impression.ecrans.conserve}) {
            if (numero != 0)
                declareScreenSample(
                    numero, [=] { sample(impression, {.nouveau = numero, .conserve = numero}); });
        }
    }
    declareScreenSample(187, [] { startFichesSalaries(); });
    declareScreenSample(1146, startDocumentsDePeriode);
    declareScreenSample(1346, SALIV_L_ListeDocuments);
    declareScreenSample(6201, [] { EcranCourriersSalarie(sampleEmployee<F_SAL>()); });
    declareElectorSamples();
    declareSubScreenSample(1353, 1040);
}

} // namespace

int droitDuDocument(int genre)
{
    const Impression* impression = findImpression(genre);
    return impression ? impression->droit : 0;
}

GenreDocument fichierDuDocument(int genre)
{
    const Impression* impression = findImpression(genre);
    return impression ? impression->fichier : GenreDocument();
}

void ImprimeDocumentSalarie(int genre, const F_SAL& salarie, ModeDocument mode)
{
    const Impression* impression = findImpression(genre);
    if (!impression)
        return startFichesSalaries(genre, &salarie);
    if (!requireRight(impression->droit, salarie.SA_Confidentialite))
        return;
    const std::shared_ptr<EcranDocument> screen = impression->cree(salarie);
    const Reservation reservation =
        ReserveFonctionEnregistrement(screen->document().dossier, impression->reservation);
    if (!reservation)
        return;
    if (mode == ModeDocument::Conserve)
        screen->commenceConserve();
    else if (!screen->commence(impression->ecrans))
        return;
    OuvreEcran(impression->ecrans.document, screen);
}

void printDocumentsConserves(int genre, const std::vector<int>& salaries,
                             const SerieDeDocuments& serie)
{
    const Impression* impression = findImpression(genre);
    if (!impression)
        return;
    const std::shared_ptr<EcranDocument> screen = impression->cree({});
    if (serie.prolongation)
        screen->prolonge();
    screen->printSerie(salaries, serie, impression->reservation);
}

void registerEmployeePrints()
{
    const std::pair<int, int> documents[] = {
        {ActionSalarie::DeclarationEmbauche, Embauche},
        {ActionSalarie::SoldeDeToutCompte, Solde},
        {ActionSalarie::CertificatDeTravail, Certificat},
        {ActionSalarie::AttestationMaladie, Maladie},
        {ActionSalarie::AttestationChomage, Chomage},
        {ActionSalarie::AttestationAccident, Accident},
    };
    for (const auto& [action, genre] : documents)
        registerEmployeeAction(action, [genre](const DemandeSalarie& demande) {
            ImprimeDocumentSalarie(genre, *demande.salarie);
        });

    declareDocumentSamples();
    registerEmployeeAction(ActionSalarie::ImprimerFiche, [](const DemandeSalarie& demande) {
        startFichesSalaries(Fiches, &*demande.salarie);
    });
    registerEmployeeAction(ActionSalarie::RegistreDuPersonnel,
                           [](const DemandeSalarie&) { startFichesSalaries(Registre); });
    registerEmployeeAction(ActionSalarie::DocumentsDePeriode,
                           [](const DemandeSalarie&) { startDocumentsDePeriode(); });
    registerEmployeeAction(ActionSalarie::DocumentsAdministratifs,
                           [](const DemandeSalarie&) { SALIV_L_ListeDocuments(); });
    registerEmployeeAction(ActionSalarie::Prudhommes,
                           [](const DemandeSalarie&) { PRUD_LanceDeclaration(); });
    registerEmployeeAction(ActionSalarie::Courriers, [](const DemandeSalarie& demande) {
        EcranCourriersSalarie(*demande.salarie);
    });
}

} // namespace ravo
