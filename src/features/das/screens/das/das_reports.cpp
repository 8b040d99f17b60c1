#include "features/das/screens/das/das_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/selection/processing_context.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "features/das/rules/das_preparation.h"
#include "toolkit/common/record_use.h"

#include <QLocale>

namespace ravo {
namespace {

constexpr int groupeDeclaration = 150; // the declaration's fields, by number
constexpr int bySalarie = 1;
constexpr std::size_t casDuBatiment = 5; // two amounts: bad weather, and paid leave

constexpr Real F_DAS::*montantsTotalises[] = {&F_DAS::DS_BaseDAS,
                                              &F_DAS::DS_Assiette,
                                              &F_DAS::DS_NonDeduites,
                                              &F_DAS::DS_Deduites,
                                              &F_DAS::DS_Expatriation,
                                              &F_DAS::DS_VAvantagesNature,
                                              &F_DAS::DS_FraisProfessionnels,
                                              &F_DAS::DS_ChequesVacances,
                                              &F_DAS::DS_TotalImposable,
                                              &F_DAS::DS_BaseImposableTaux1,
                                              &F_DAS::DS_BaseImposableTaux2,
                                              &F_DAS::DS_RetenueSource,
                                              &F_DAS::DS_BaseCsg,
                                              &F_DAS::DS_RevenusDActivite,
                                              &F_DAS::DS_AutresRevenusNetsImp,
                                              &F_DAS::DS_RemunerationHSEtHCExo};

constexpr Real F_DAS2::*taxesTotalisees[] = {
    &F_DAS2::DE_TaxeSalaire, &F_DAS2::DE_BaseImposable_TACDA, &F_DAS2::DE_BaseImposable_FPC_Moins10,
    &F_DAS2::DE_BaseImposable_FPCCDD, &F_DAS2::DE_ContribSupplDApprentissage};

std::vector<F_DAS> declarationsDe(int salarie)
{
    const auto das = openFile<F_DAS>();
    das->SA_NumeroSal = salarie;
    std::vector<F_DAS> found;
    for (const F_DAS& each : recordsOf(das, bySalarie, &F_DAS::SA_NumeroSal))
        found.push_back(each);
    return found;
}

bool isForeign(const F_RENSSAL& fiche)
{
    const auto codes = openFile<F_TAB>();
    TABLE_PrepareCle(*codes, TypeTable::Nationalite,
                     codeDeTableComplet(TypeTable::Nationalite, QString::number(fiche.FP_.Nation)));
    return found(SCHERCHER(codes, 1)) && codes->TA_CodeBilanSocial != "L";
}

} // namespace

void TObjetEditionDas::CreeEnvironnement()
{
    TObjetEditionPaiements::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
    historique = false;
    modePeriode = ModePeriode::Dates;
    setPeriode(periodeDeLaDAS());
    avecTotaux = avecTotalGeneral = true;
    lecture = LireSal::Fiche;
    TRIS_RazCriteres(traitement.criteres());
    TRIS_AjouteCritereSansMarque(traitement, GenreCritere::NomDeNaissance);
    TRIS_AjouteCritereSansMarque(traitement, GenreCritere::Etablissement, 1);
}

void TObjetEditionDas::EnregistreGestionnaires()
{
    constexpr int chargement = 182;
    TObjetEditionPaiements::EnregistreGestionnaires();
    bindRecord(declaration);
    bindRecord(montres_.salaries, "total");
    bindRecord(montres_.etablissements, "lieux");
    bind("nombre", montres_.nombre);
    bind("nom", nom_);
    onField(chargement, [this](FieldCall&) {
        loadTotaux();
        return Answer::Yes;
    });
    bindComputed("autresRevenus", [this] {
        const F_DAS& total = montres_.salaries;
        return total.DS_Expatriation + total.DS_RevenusDActivite + total.DS_AutresRevenusNetsImp;
    });
    for (const auto& [nom, sejour, borne] :
         {std::tuple("presence12", &PresenceDAS::premiere, &Periode::debut),
          {"presence13", &PresenceDAS::premiere, &Periode::fin},
          {"presence22", &PresenceDAS::seconde, &Periode::debut},
          {"presence23", &PresenceDAS::seconde, &Periode::fin}})
        bindComputed(nom, [=, this] { return presence(sejour, borne); });
    bindComputed("etranger", [this] { return isForeign(*fiche) ? QString("E") : QString(); });
}

// He may have been declared for an establishment that he has left.
bool TObjetEditionDas::ValideEvenement(const F_SAL& candidat, bool)
{
    const auto das = openFile<F_DAS>();
    das->SA_NumeroSal = candidat.SA_No_Salarie;
    return found(SCHERCHER(das, bySalarie));
}

Lancement TObjetEditionDas::LanceImpression()
{
    constexpr int nonPrepare = 6610;
    if (anyRecord<F_DAS>([](const F_DAS&) { return true; }))
        return TObjetEditionPaiements::LanceImpression();
    tell(nonPrepare);
    return Lancement::Arret;
}

void TObjetEditionDas::PrepareSelection()
{
    totaux_.clear();
    TObjetEditionPaiements::PrepareSelection();
    for (const LigneSelection& ligne : std::exchange(lignes, {})) {
        for (const F_DAS& each : declarationsDe(ligne.salarie.SA_No_Salarie)) {
            LigneSelection place = ligne;
            place.salarie.ET_Etablissement = each.ET_Etablissement;
            if (lieuDansLesBornes(place.salarie))
                lignes.push_back(std::move(place));
        }
    }
    sortByOrder(lignes, dernierCritere(traitement.criteres()));
}

void TObjetEditionDas::AvantColonneSalarie(Colonne& colonne)
{
    const F_SAL& salarie = colonne.ligne.salarie;
    // The selection names her as she is sorted.
    const QString usage = fiche->FP_Identite_.Nom;
    nom_ = nomComplet(salarie);
    if (salarie.SA_Nom != usage)
        nom_ += " (" + usage + ')';
    declaration = {};
    for (const F_DAS& each : declarationsDe(salarie.SA_No_Salarie)) {
        if (each.ET_Etablissement == salarie.ET_Etablissement)
            declaration = each;
    }
    const auto lieu = openFile<F_DAS2>();
    DAS_PrepareCleEtablissement(*lieu, salarie.ET_Etablissement);
    if (!found(SCHERCHER(lieu, 1)))
        SVIDER(lieu);
    add(totaux_[salarie.ET_Etablissement], *lieu);
    add(totaux_[{}], *lieu);
}

void TObjetEditionDas::add(Totaux& totaux, const F_DAS2& lieu) const
{
    ++totaux.nombre;
    for (Real F_DAS::*const montant : montantsTotalises)
        totaux.salaries.*montant += declaration.*montant;
    for (std::size_t cas = 0; cas < declaration.DS_CasPart_.size(); ++cas) {
        auto& total = totaux.salaries.DS_CasPart_[cas];
        const auto& part = declaration.DS_CasPart_[cas];
        total.RemPlafonne += part.RemPlafonne;
        if (cas == casDuBatiment)
            total.Taux += part.Taux;
        else if (total.Taux == 0)
            total.Taux = part.Taux;
    }
    if (!totaux.lieux.insert(declaration.ET_Etablissement).second)
        return;
    totaux.etablissements.DE_Effectifs += lieu.DE_Effectifs;
    for (Real F_DAS2::*const montant : taxesTotalisees)
        totaux.etablissements.*montant += lieu.*montant;
}

void TObjetEditionDas::loadTotaux()
{
    const Colonne& shown = colonnes.front();
    montres_ = totaux_[shown.genre == GenreColonne::Groupe ? shown.groupe.code : QString()];
}

ValueRef TObjetEditionDas::resolve(const DescripteurChamp& champ)
{
    return champ.CodeFile == groupeDeclaration
               ? DAS_ResoutChampSalarie(declaration, champ.CodeChamp)
               : TObjetEditionPaiements::resolve(champ);
}

QString TObjetEditionDas::presence(Periode PresenceDAS::*sejour, DayNumber Periode::*borne) const
{
    constexpr Byte horsPeriode = 4;
    if (sejour == &PresenceDAS::premiere && fiche->FP_DAS_.Cipdz == horsPeriode)
        return "99/99/9999";
    const DayNumber date = DAS_X2_Presence(*fiche, periodeDeLaDAS()).*sejour.*borne;
    return date == 0 ? QString() : FormateDate(date);
}

// --- By establishment, and for the company

void TObjetDasSocieteEtablissement::CreeEnvironnement()
{
    TObjetEditionDas::CreeEnvironnement();
    TRIS_AjouteCritereSansMarque(traitement, GenreCritere::Etablissement, 1, true, true);
}

void TObjetDasSociete::CreeEnvironnement()
{
    TObjetDasSocieteEtablissement::CreeEnvironnement();
    TRIS_AjouteCritereSansMarque(traitement, GenreCritere::Etablissement, 1);
    detail = false;
}

// --- The employees

void TObjetDasSalaries::EnregistreGestionnaires()
{
    TObjetEditionDas::EnregistreGestionnaires();
    enum { Negatif = 184, Positif = 185, Electeur = 805 };
    static constexpr std::array parSigne = {2, 3, 4, 6, 8, 10, 12, 14, 29, 35};
    constexpr int selonLaDeclaration = 28;
    for (const bool negative : {true, false}) {
        onField(negative ? Negatif : Positif, [this, negative](FieldCall& call) {
            if (call.field.CodeChamp == selonLaDeclaration)
                return yesIf(MontantDASNegatif() == negative);
            if (std::ranges::find(parSigne, call.field.CodeChamp) != parSigne.end())
                return yesIf((call.value.number() < 0) == negative);
            return yesIf(negative);
        });
    }

    bindComputed("parti", [this] {
        const Periode year = periodeDeLaDAS();
        const PresenceDAS stays = DAS_X2_Presence(*fiche, year);
        const Periode& last = stays.seconde.debut != 0 ? stays.seconde : stays.premiere;
        return isBefore(last.fin, year.fin) ? programText(u"DASPAR") : QString();
    });

    // The labour court's voters: workers and clerks.
    constexpr Byte colleges = 2;
    const auto votes = [this] { return fiche->FP_Election_.College < colleges; };
    onField(Electeur, [votes](FieldCall&) { return yesIf(votes()); });
    bindComputed("prudhommes", [votes] { return QString(votes() ? "01" : "00"); });
    bindComputed("college", [this] {
        const Byte college = fiche->FP_Election_.College;
        return college < colleges ? QString("0%1").arg(college + 1) : QString("00");
    });
    bindComputed("section", [this] {
        constexpr Byte sections = 5;
        constexpr Byte autre = 3;
        const auto& election = fiche->FP_Election_;
        if (election.College >= colleges)
            return QString("00");
        return QString("0%1").arg((election.Section < sections ? election.Section : autre) + 1);
    });
    const auto lettres = [this](QStringView wanted) {
        return [this, wanted] {
            QString kept;
            for (const QChar kind : declaration.DS_NAvantagesNature.text()) {
                if (wanted.contains(kind))
                    kept += kind;
            }
            return kept;
        };
    };
    bindComputed("autres", [this] { return autresMontants(); });
    bindComputed("avantages", lettres(u"NLVTA"));
    bindComputed("mention", lettres(u"C"));
}

// What is declared of him beside the columns: with its label, whatever is not 0.
QString TObjetDasSalaries::autresMontants() const
{
    constexpr int libelles = 6608;
    constexpr int cas = 6650;
    QStringList texts;
    const auto add = [&texts](const QString& label, double amount) {
        if (amount != 0)
            texts << label + " " + QLocale("fr").toString(amount, 'f', 0);
    };
    int rang = 0;
    for (Real F_DAS::*const montant :
         {&F_DAS::DS_RetenueSource, &F_DAS::DS_NonDeduites, &F_DAS::DS_Expatriation,
          &F_DAS::DS_ChequesVacances, &F_DAS::DS_RetenueSurSalaire, &F_DAS::DS_TotalImposable,
          &F_DAS::DS_BaseImposableTaux1, &F_DAS::DS_BaseImposableTaux2,
          &F_DAS::DS_AutresRevenusNetsImp, &F_DAS::DS_SommesProvenantDUnCET,
          &F_DAS::DS_ImputPlafondEpargneRetraite})
        add(LibelleCodeTable(libelles, ++rang), declaration.*montant);
    const auto& parts = declaration.DS_CasPart_;
    add(LibelleCodeTable(libelles, ++rang), parts[casDuBatiment].RemPlafonne);
    add(LibelleCodeTable(libelles, ++rang), parts[casDuBatiment].Taux);
    for (std::size_t each = 0; each < casDuBatiment; ++each)
        add(LibelleCodeC(cas).arg(each + 1).arg(QLocale("fr").toString(parts[each].Taux, 'f', 2)),
            parts[each].RemPlafonne);
    return texts.join(" · ");
}

void TObjetDasSalaries::BlocsPremiereFiche(Blocs& blocs)
{
    constexpr int avecNegatifs = 22;
    if (phase == Phase::Totaux)
        return;
    blocs.set(MontantDASNegatif() ? avecNegatifs : BlocEdition::PremiereFiche);
}

bool TObjetDasSalaries::MontantDASNegatif() const
{
    const auto& cas = declaration.DS_CasPart_;
    return declaration.DS_BaseCsg < 0 || declaration.DS_Assiette < 0 ||
           declaration.DS_BaseDAS < 0 ||
           std::any_of(cas.begin(), cas.end() - 1,
                       [](const auto& each) { return each.RemPlafonne < 0 || each.Taux < 0; });
}

} // namespace ravo
