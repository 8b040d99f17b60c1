// The prints of a declaration, and its export for a spreadsheet.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/named_values.h"
#include "core/platform/staged_file.h"
#include "core/report-objects/report.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/dadsu/rules/declaration_tree.h"
#include "features/dadsu/rules/file/declaration_file.h"
#include "features/dadsu/rules/records/F_TDU_BASEPREV.h"
#include "features/dadsu/rules/records/F_TDU_BENEFICIAIRE.h"
#include "features/dadsu/rules/records/F_TDU_ENTETE.h"
#include "features/dadsu/rules/records/F_TDU_ETABLISSEMENT.h"
#include "features/dadsu/rules/records/F_TDU_HONORAIRE.h"
#include "features/dadsu/rules/records/F_TDU_ORGANISME.h"
#include "features/dadsu/rules/records/F_TDU_PERIODE.h"
#include "features/dadsu/rules/records/F_TDU_PREVETAB.h"
#include "features/dadsu/rules/records/F_TDU_PREVOYANCE.h"
#include "features/dadsu/rules/records/F_TDU_SALARIE.h"
#include "features/dadsu/screens/dadsu_screens.h"

#include <QLocale>

#include <numeric>

namespace ravo {
namespace {

constexpr int messageIllisible = 6806;
constexpr int messageNonEcrit = 6808;
constexpr std::size_t colonnes = 6; // a text, then right-aligned ones

using Cellules = std::array<QString, colonnes>;

struct LigneEtat {
    enum Bloc { Detail = 1, Titre = 2, Total = 3 };
    int bloc = Detail;
    Cellules cellules;
};

struct Etat {
    QString titre;
    Cellules entetes;
    std::vector<LigneEtat> lignes;
};

QString euros(double montant)
{
    return montant == 0 ? QString() : QLocale().toString(montant, 'f', 2);
}

// Sums by a text, printed in its order with a total.
class Totaux {
public:
    void add(const QString& cle, const std::array<double, colonnes - 1>& montants)
    {
        for (std::size_t i = 0; i < montants.size(); ++i) {
            sums_[cle][i] += montants[i];
            all_[i] += montants[i];
        }
    }
    void printOn(Etat& etat) const
    {
        const auto row = [](int bloc, const QString& title, const auto& sums) {
            LigneEtat ligne{bloc, {title}};
            for (std::size_t i = 0; i < sums.size(); ++i)
                ligne.cellules[i + 1] = euros(sums[i]);
            return ligne;
        };
        for (const auto& [title, sums] : sums_)
            etat.lignes.push_back(row(LigneEtat::Detail, title, sums));
        etat.lignes.push_back(row(LigneEtat::Total, "Total", all_));
    }

private:
    std::map<QString, std::array<double, colonnes - 1>> sums_;
    std::array<double, colonnes - 1> all_{};
};

std::array<double, colonnes - 1> amountsOf(const F_TDU_PERIODE& p)
{
    return {p.BaseBrute, p.BasePlafonnee, p.BaseCSG, p.BaseFiscale, p.NetImposable};
}
const Cellules titresMontants = {"",         "Base brute",  "Plafonnée",
                                 "Base CSG", "Brut fiscal", "Net imposable"};

using Visite = std::function<void(const FicheDADSU&)>;

// The titles of a file's records, by what the declaration says of each.
template <typename R, typename Cle, typename Titre>
std::map<QString, QString> titlesOf(Cle R::*cle, Titre R::*titre)
{
    std::map<QString, QString> titles;
    for (const R& each : records(openFile<R>(), 1))
        titles.emplace((each.*cle).text(), (each.*titre).text());
    return titles;
}

// Each fills a report while the declaration is read; what it returns runs at the end.
std::function<void()> totalsBySite(Etat& etat, Visite& visite)
{
    etat.titre = "Totaux par établissement";
    etat.entetes = titresMontants;
    etat.entetes[0] = "Établissement";
    const auto sums = std::make_shared<Totaux>();
    visite = [sums, names = titlesOf(&F_ETA::ET_NIC, &F_ETA::ET_Intitule)](
                 const FicheDADSU& fiche) mutable {
        if (const auto* period = fiche.en<F_TDU_PERIODE>())
            sums->add("NIC " + period->NIC.text() + "  " + names[period->NIC], amountsOf(*period));
    };
    return [sums, &etat] { sums->printOn(etat); };
}

std::function<void()> employees(Etat& etat, Visite& visite)
{
    etat.titre = "Salariés déclarés";
    etat.entetes = titresMontants;
    etat.entetes[0] = "Salarié, période";
    const auto sums = std::make_shared<Totaux>();
    visite = [sums](const FicheDADSU& fiche) {
        if (const auto* period = fiche.en<F_TDU_PERIODE>())
            sums->add(fiche.qui + ", " + toQDate(period->Debut).toString("dd/MM") + " - " +
                          toQDate(period->Fin).toString("dd/MM"),
                      amountsOf(*period));
    };
    return [sums, &etat] { sums->printOn(etat); };
}

std::function<void()> pensionAndProvident(Etat& etat, Visite& visite)
{
    etat.titre = "Retraite et prévoyance";
    etat.entetes = {
        "Organisme ou contrat", "Salaire brut", "Total des tranches", "Cotisations", "", ""};
    using Rattachement = std::pair<QString, QString>; // its code and the contract
    const auto organisations = std::make_shared<std::map<Rattachement, std::set<QString>>>();
    const auto contracts = std::make_shared<Totaux>();
    const auto current = std::make_shared<QString>();
    const auto titles = titlesOf(&F_PREVOYANCE::CP_Reference, &F_PREVOYANCE::CP_Intitule);
    const auto name = [titles](const QString& organisation, const QString& reference) {
        const auto title = titles.find(reference);
        return QStringList{organisation, reference, title != titles.end() ? title->second : ""}
            .join("  ")
            .trimmed();
    };
    visite = [=](const FicheDADSU& fiche) {
        if (const auto* organisation = fiche.en<F_TDU_ORGANISME>())
            (*organisations)[{organisation->Organisme, organisation->Contrat}].insert(fiche.qui);
        else if (const auto* contract = fiche.en<F_TDU_PREVOYANCE>())
            *current = name(contract->Organisme, contract->Reference);
        else if (const auto* bases = fiche.en<F_TDU_BASEPREV>())
            contracts->add(*current,
                           {bases->Brut,
                            std::accumulate(bases->Tranches.begin(), bases->Tranches.end(), 0.0),
                            bases->Cotisations});
        else if (const auto* own = fiche.en<F_TDU_PREVETAB>())
            contracts->add(
                name(own->Organisme, own->Reference),
                {own->MontantBase, 0, own->CotisationForfait + own->MontantBase * own->Taux / 100});
    };
    return [=, &etat] {
        etat.lignes.push_back({LigneEtat::Titre, {"Organismes destinataires"}});
        for (const auto& [organisation, people] : *organisations) {
            const auto& [code, contract] = organisation;
            etat.lignes.push_back(
                {LigneEtat::Detail,
                 {code + "  " + titreDuCodeDADSU(TypeTable::OrganismeDestinataire, code), contract,
                  people.size() == 1 ? "1 salarié" : QString("%1 salariés").arg(people.size())}});
        }
        etat.lignes.push_back({LigneEtat::Titre, {"Contrats de prévoyance"}});
        contracts->printOn(etat);
        // The same pay is the base of several contracts: only the contributions add up.
        Cellules& total = etat.lignes.back().cellules;
        total[1] = total[2] = QString();
    };
}

std::function<void()> electoralRoll(Etat& etat, Visite& visite)
{
    etat.titre = "Liste électorale prud'homale";
    etat.entetes = {"Électeur", "NIC", "Collège", "Section", "", ""};
    visite = [&etat](const FicheDADSU& fiche) {
        const auto* period = fiche.en<F_TDU_PERIODE>();
        // He votes once, where his last period leaves him.
        if (period && !etat.lignes.empty() && etat.lignes.back().cellules[0] == fiche.qui)
            etat.lignes.pop_back();
        if (period && period->Electeur)
            etat.lignes.push_back(
                {LigneEtat::Detail,
                 {fiche.qui, period->NIC, period->CollegeElectoral, period->SectionElectorale}});
    };
    return [] {};
}

std::function<void()> fees(Etat& etat, Visite& visite)
{
    etat.titre = "Honoraires déclarés";
    etat.entetes = {"Bénéficiaire et nature", "Montant", "", "", "", ""};
    const auto total = std::make_shared<double>();
    visite = [=, &etat](const FicheDADSU& fiche) {
        if (const auto* paid = fiche.en<F_TDU_BENEFICIAIRE>()) {
            etat.lignes.push_back({LigneEtat::Titre,
                                   {QString("%1 - SIRET %2 %3, déclaré par le NIC %4")
                                        .arg((fiche.qui + ' ' + paid->Prenom.text()).trimmed(),
                                             paid->SIREN, paid->NIC, paid->NicEtablissement)}});
        } else if (const auto* amount = fiche.en<F_TDU_HONORAIRE>()) {
            const bool withheld = amount->Code == "11"; // from what is paid
            *total += withheld ? 0.0 : double(amount->Montant);
            etat.lignes.push_back(
                {LigneEtat::Detail,
                 {libelleDuCodeDADSU(NaturesHonoraires, amount->Code), euros(amount->Montant)}});
        }
    };
    return [=, &etat] {
        etat.lignes.push_back({LigneEtat::Total, {"Total versé", euros(*total)}});
    };
}

std::function<void()> sites(Etat& etat, Visite& visite)
{
    etat.titre = "Établissements déclarés";
    etat.entetes = {"Établissement", "SIRET", "Code NAF", "Effectif", "Apprentissage", "Formation"};
    visite = [&etat](const FicheDADSU& fiche) {
        if (const auto* site = fiche.en<F_TDU_ETABLISSEMENT>())
            etat.lignes.push_back({LigneEtat::Detail,
                                   {site->NomComplet, site->SIREN + " " + site->NIC.text(),
                                    site->CodeNAF, QString::number(site->Effectif),
                                    euros(site->BaseApprentissage), euros(site->BaseFormation)}});
    };
    return [] {};
}

std::optional<Etat> read(int declaration, EtatDADSU genre)
{
    static const std::map<EtatDADSU, std::function<void()> (*)(Etat&, Visite&)> readers = {
        {EtatDADSU::Globale, totalsBySite},
        {EtatDADSU::RetraitePrevoyance, pensionAndProvident},
        {EtatDADSU::Prudhommes, electoralRoll},
        {EtatDADSU::Salaries, employees},
        {EtatDADSU::Honoraires, fees},
        {EtatDADSU::Etablissements, sites}};
    const Sablier wait;
    Etat etat;
    Visite visite;
    const auto finish = readers.at(genre)(etat, visite);
    QString period;
    const auto visit = [&](const FicheDADSU& fiche) {
        if (const auto* heading = fiche.en<F_TDU_ENTETE>())
            period = QString("du %1 au %2")
                         .arg(FormateDate(heading->DebutPeriode), FormateDate(heading->FinPeriode));
        visite(fiche);
    };
    // Totals are those of the whole declaration.
    const BaseDADSU base(GSOC_CheminBase());
    int horsNiveau = 0;
    const bool whole = genre == EtatDADSU::Salaries
                           ? walkVisibleDeclaration(base, declaration, visit, &horsNiveau)
                           : walkDeclaration(base, declaration, visit);
    finish();
    if (horsNiveau > 0)
        etat.lignes.push_back({LigneEtat::Titre, {programText(u"HORNIV").arg(horsNiveau)}});
    etat.titre += " " + period;
    return whole ? std::optional(etat) : std::nullopt;
}

void print(const char* mask, const Etat& etat)
{
    NamedValues values;
    QString title = etat.titre;
    Cellules headings = etat.entetes;
    LigneEtat shown;
    values.bind("titre", title);
    for (std::size_t i = 0; i < colonnes; ++i) {
        values.bind(QString("entete%1").arg(i + 1), headings[i]);
        values.bind(QString("cellule%1").arg(i + 1), shown.cellules[i]);
    }
    const auto read =
        lectureDuTableau(etat.lignes, [&shown](const LigneEtat& ligne) { shown = ligne; });
    IMPRESS_LanceEdition(mask, std::cref(values),
                         {.levels = {{0, {read, [&shown] { return Blocs{shown.bloc}; }}}}});
}

void printAnomalies(int declaration)
{
    const ControleDADSU controle = controleDADSU(declaration);
    Etat etat{"Contrôle de la déclaration", {"Qui", "Rubrique", "À corriger"}, {}};
    for (const AnomalieDADSU& each : controle.anomalies)
        etat.lignes.push_back(
            {LigneEtat::Detail,
             {each.qui, (each.rubrique + " " + each.libelle).trimmed(), each.message}});
    if (controle.anomalies.empty())
        etat.lignes.push_back({LigneEtat::Titre, {"Aucune anomalie"}});
    if (!controle.nonDeclares.isEmpty())
        etat.lignes.push_back(
            {LigneEtat::Titre, {"Données que le fichier ne transmet pas, faute de rubrique"}});
    for (const QString& each : controle.nonDeclares)
        etat.lignes.push_back({LigneEtat::Total, {each}});
    print("DADSUANOMALIES", etat);
}

} // namespace

void editDADSU(int declaration, EtatDADSU genre)
{
    if (genre == EtatDADSU::Anomalies)
        printAnomalies(declaration);
    else if (const auto etat = read(declaration, genre))
        print("DADSUETAT", *etat);
    else
        MAIN_AfficheMessage(Boite::Information, messageIllisible);
}

void exporteDADSU(int declaration)
{
    const auto etat = read(declaration, EtatDADSU::Salaries);
    if (!etat) {
        MAIN_AfficheMessage(Boite::Information, messageIllisible);
        return;
    }
    const auto path = interaction().chooseFile({.kind = FileRequest::Save,
                                                .title = "Exporter la déclaration",
                                                .start = "dadsu.csv",
                                                .filter = "Tableaux (*.csv)"});
    if (!path)
        return;
    StagedFile file(*path);
    const auto write = [&file](const Cellules& cells) {
        QStringList quoted;
        for (const QString& cell : cells)
            quoted << '"' + QString(cell).replace('"', "\"\"") + '"';
        file.write((quoted.join(';') + "\r\n").toUtf8());
    };
    file.write("\xEF\xBB\xBF"); // for a spreadsheet to know the encoding
    write(etat->entetes);
    for (const LigneEtat& ligne : etat->lignes)
        write(ligne.cellules);
    if (!file.publish())
        MAIN_AfficheMessage(Boite::Information, messageNonEcrit, file.failure());
}

} // namespace ravo
