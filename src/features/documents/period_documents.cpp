// The documents of one kind that are dated in a period, for a selection of employees.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/employees/stays.h"
#include "core/session/rights.h"
#include "features/documents/employee_prints.h"
#include "toolkit/launcher/launcher.h"

namespace ravo {
namespace {

using namespace ImpressionSalarie;

constexpr int ecranPeriode = 1146;
constexpr int droitPeriode = 11762;

// In the order of the choice on the screen.
constexpr int genres[] = {Embauche, Maladie, Accident, Chomage, Solde, Certificat};

class EditionDocumentsDePeriode : public ContexteEdition {
public:
    EditionDocumentsDePeriode();

private:
    bool estDate(const F_SAL& candidat);
    std::vector<DayNumber> departsDe(const F_SAL& candidat) const; // in the period
    bool estDu(const F_SAL& candidat) const;

    Byte genre_ = 0;
    bool prolongation_ = false;
    Day debut_{debutPeriode};
    Day fin_{finPeriode};
};

EditionDocumentsDePeriode::EditionDocumentsDePeriode()
{
    bind("genre", genre_);
    bind("debut", debut_);
    bind("fin", fin_);
    bind("prolongation", prolongation_);
    enabledIf(prolongation_, [this] { return genres[genre_] == Maladie; });
    const auto ask = [this](const FieldKey& champ, std::function<bool(DayNumber)> inOrder) {
        onValidate(champ, [this, inOrder](FieldCall& call) {
            if (call.changed())
                selectionModifiee();
            return yesIf(inOrder(DayNumber(call.value.integer())));
        });
    };
    onValidate(genre_, [this](FieldCall& call) {
        if (!call.changed())
            return Answer::Yes;
        selectionModifiee();
        prolongation_ = false;
        return Answer::YesRedisplay;
    });
    ask(debut_, [this](DayNumber date) { return date <= fin_; });
    ask(fin_, [this](DayNumber date) { return date >= debut_; });

    setFiltre([this](const F_SAL& candidat, bool) { return estDate(candidat); });
    FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall&) {
        const bool isKept = fichierDuDocument(genres[genre_]) != GenreDocument();
        SerieDeDocuments serie{.prolongation = prolongation_};
        std::vector<int> salaries;
        for (bool more = PasseAuPremierSalarie(traitement); more;
             more = PasseAuSalarieSuivant(traitement)) {
            if (!isKept)
                std::ranges::copy(departsDe(*salarie), std::back_inserter(serie.departs));
            else if (estDu(*salarie))
                serie.dus.insert(salarie->SA_No_Salarie);
            salaries.resize(isKept ? salaries.size() + 1 : serie.departs.size(),
                            salarie->SA_No_Salarie);
        }
        printDocumentsConserves(genres[genre_], salaries, serie);
    });
}

std::vector<DayNumber> EditionDocumentsDePeriode::departsDe(const F_SAL& candidat) const
{
    std::vector<DayNumber> departs;
    const auto personnel = openFile<F_RENSSAL>();
    PrepareCleFichePersonnel(personnel, candidat.SA_No_Salarie);
    if (!found(SCHERCHER(personnel, 1)))
        return departs;
    for (const TPresenceSociete& presence : presencesDe(*personnel)) {
        const DayNumber left = presence.DateDepart;
        if (left != 0 && left >= debut_ && left <= fin_)
            departs.push_back(left);
    }
    return departs;
}

// He came, or left, in the period, and is owed the paper of that day.
bool EditionDocumentsDePeriode::estDu(const F_SAL& candidat) const
{
    const int genre = genres[genre_];
    const auto personnel = openFile<F_RENSSAL>();
    PrepareCleFichePersonnel(personnel, candidat.SA_No_Salarie);
    if ((genre != Embauche && genre != Chomage && genre != Solde) ||
        !found(SCHERCHER(personnel, 1)))
        return false;
    const DayNumber jour = genre == Embauche ? personnel->FP_Societe_.DateDEmbauche
                                             : sejourQuitte(*personnel).FP_Societe_.DateDepart;
    return jour != 0 && jour >= debut_ && jour <= fin_;
}

bool EditionDocumentsDePeriode::estDate(const F_SAL& candidat)
{
    const int genre = genres[genre_];
    if (!UFILED_FonctionAutorisee(droitDuDocument(genre), candidat.SA_Confidentialite))
        return false;
    const int numero = candidat.SA_No_Salarie;
    const GenreDocument kept = fichierDuDocument(genre);
    if (kept == GenreDocument())
        return !departsDe(candidat).empty(); // a work certificate says that he leaves
    if (estDu(candidat))
        return true;
    const File<TEnteteDocument> documents = SALIV_PrepareCle(files(), numero, kept);
    return hasRecord(SCHERCHER(documents, 1)) && documents->SA_No_Salarie == numero &&
           documents->Entite == kept && documents->DateAttestation >= debut_ &&
           documents->DateAttestation <= fin_;
}

} // namespace

void startDocumentsDePeriode()
{
    LanceEcranEdition<EditionDocumentsDePeriode>(ecranPeriode, droitPeriode);
}

} // namespace ravo
