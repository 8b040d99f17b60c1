#include "features/payments/accounting/pay_journal.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/criteria.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "features/payments/payment_list.h"

namespace ravo {
namespace {

// The place where he was paid, and not the one where he is now.
F_SAL placed(F_SAL salarie, const F_HAFF& bulletin)
{
    salarie.OR_Departement = bulletin.OR_Departement;
    salarie.OR_Service = bulletin.OR_Service;
    salarie.OR_Unite = bulletin.OR_Unite;
    salarie.OR_Categorie = bulletin.OR_Categorie;
    salarie.ET_Etablissement = bulletin.ET_Etablissement;
    return salarie;
}

// The codes that a line keeps apart: those of its criteria down to the last that is not summed.
QStringList groupOf(const F_SEL& selection, const F_SAL& place)
{
    const auto criteres = criteresDe(selection);
    QStringList codes;
    QStringList apart;
    for (const Critere& critere : criteres) {
        codes << valeurDuCritere(place, critere.No);
        if (!critere.Rupture)
            apart = codes;
    }
    return apart;
}

bool byEmployee(const F_SEL& selection)
{
    return !dernierCritere(selection).Rupture;
}

double rounded(double montant)
{
    return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, montant);
}

bool isInSomeLine(const std::vector<PieceEcriture>& modeles, const F_SAL& place)
{
    return std::ranges::any_of(modeles, [&](const PieceEcriture& modele) {
        return std::ranges::any_of(modele.lignes, [&](const LigneEcriture& ligne) {
            return TRIS_SalarieDansCriteres(place, ligne.selection);
        });
    });
}

// What a transfer would book of the closed payslips. Who is in no line waits for a model to come,
// and must not hide the other months.
class EcrituresAVenir {
public:
    bool prend(const F_HAFF& bulletin)
    {
        return bulletin.HA_Date != DateSansFin &&
               !(bulletin.HA_FlagsBulletin & bulletinTransfere) &&
               found(ChercheSalarie(salaries_, bulletin.SA_Matricule)) &&
               isInSomeLine(modeles_, placed(*salaries_, bulletin));
    }

private:
    FileOwner owner_;
    const std::vector<PieceEcriture> modeles_ = lisModeles(owner_.files());
    const File<F_SAL> salaries_ = owner_.files().add<F_SAL>();
};

Sens opposite(Sens sens)
{
    return sens == Sens::Debit ? Sens::Credit : Sens::Debit;
}

} // namespace

ResteATransferer resteATransferer()
{
    EcrituresAVenir ecritures;
    // Who was closed alone is booked with the others of his month.
    const DayNumber lastClosed = dernierJourClos();
    ResteATransferer reste;
    for (const F_HAFF& bulletin : records(openFile<F_HAFF>(), 1)) {
        if (bulletin.HA_Date == DateSansFin)
            continue;
        if (bulletin.HA_FlagsBulletin & corrigeDepuisSonTransfert) {
            reste.corriges.push_back(bulletin.NoEnreg);
            reste.nomsDesCorriges << QString("%1 (%2)").arg(bulletin.SA_Matricule.text().trimmed(),
                                                            FormateDate(bulletin.HA_Date));
        }
        if (bulletin.HA_Date <= lastClosed &&
            (!reste.premier || isBefore(bulletin.HA_Date, *reste.premier)) &&
            ecritures.prend(bulletin))
            reste.premier = bulletin.HA_Date;
    }
    return reste;
}

std::map<DayNumber, int> bulletinsATransferer(DayNumber limite)
{
    EcrituresAVenir ecritures;
    std::map<DayNumber, int> mois;
    bool booksHere = false; // another program has booked what was taken over
    for (const F_HAFF& bulletin : records(openFile<F_HAFF>(), 1)) {
        booksHere |= bulletin.HA_FlagsBulletin & bulletinTransfere && !isRepris(bulletin);
        if (bulletin.HA_Date <= limite && ecritures.prend(bulletin))
            ++mois[DonneDebutDeMois(bulletin.HA_Date)];
    }
    return booksHere ? mois : std::map<DayNumber, int>();
}

double PieceDePaie::solde() const
{
    double sum = 0;
    for (const EcritureDePaie& ecriture : ecritures)
        sum += ecriture.sens == Sens::Debit ? ecriture.montant : -ecriture.montant;
    return rounded(sum);
}

QString compteTransfere(const QString& general, const QString& auxiliaire)
{
    enum Contenu { ComptesComposes = 1, ComptesComposesAussi = 3 };
    constexpr int width = 13;
    const F_PAI& paie = parametresPaie();
    const int root = paie.PP_LgRacineCollectif;
    const bool composed = paie.PP_PNMPourAvantage == ComptesComposes ||
                          paie.PP_PNMPourAvantage == ComptesComposesAussi;
    return composed && root != 0 && !auxiliaire.isEmpty()
               ? general.left(root) + auxiliaire.left(width - root)
               : general;
}

JournalDePaie::JournalDePaie(OptionsJournal options)
    : options_(options), modeles_(lisModeles(owner_.files()))
{
    const auto constantes = owner_.files().add<F_CST>();
    for (const PieceEcriture& modele : modeles_) {
        std::vector<Ligne>& lignes = lignes_.emplace_back();
        for (const LigneEcriture& ligne : modele.lignes) {
            for (const F_MOD& element : ligne.elements()) {
                if (!isConstante(element))
                    prises_.emplace(element.MO_TypeElement, element.MO_CodeElement.text().toInt());
            }
        }
        if (SELECT_EstMarque(options.piecesExclues, modele.piece.NoEnreg)) {
            modelesLaisses_ << modele.piece.PC_Libelle.text();
            continue;
        }
        for (const LigneEcriture& ligne : modele.lignes) {
            const bool leftOut = SELECT_EstMarque(options.lignesExclues, ligne.ecriture.NoEnreg);
            lignesLaissees_ |= leftOut;
            if (leftOut)
                modelesLaisses_ << QString("%1 (%2)").arg(modele.piece.PC_Libelle.text(),
                                                          ligne.ecriture.EG_CompteGeneral.text());
            if (leftOut || ligne.elements().empty())
                continue;
            lignes.push_back({&ligne, {}});
            for (const F_MOD& element : ligne.elements()) {
                if (element.MO_TypeElement != ElementComptable::Constante)
                    continue;
                BSEL_D_PoseCleConstante(*constantes, element.MO_CodeElement.text(), 0);
                if (found(SCHERCHER(constantes, 1)))
                    cumuls_[element.MO_CodeElement] = constantes->CT_Operande1;
            }
        }
    }
    desequilibres_.resize(lignes_.size());
    for (const F_CPG& compte : records(owner_.files().add<F_CPG>(), 1))
        collectifs_[compte.CG_Compte] = compte.ZR_CG_Caracteristique & CompteCollectif;
}

const LigneEcriture* JournalDePaie::ligneSansSelection() const
{
    for (const std::vector<Ligne>& lignes : lignes_) {
        for (const Ligne& ligne : lignes) {
            if (ligne.modele->selection.SE_NbCriteres == 0)
                return ligne.modele;
        }
    }
    return nullptr;
}

std::vector<F_HAFF> JournalDePaie::payslipsOf(const F_SAL& salarie)
{
    DemandeCumul demande{
        .periode = {options_.avecLesAnciens ? PremierJour : options_.debut, options_.fin},
        .sansBulletinEnCours = !options_.bulletinEnCours};
    demande.filtre = [this](const F_SAL&, const F_HAFF& bulletin) {
        return !(bulletin.HA_FlagsBulletin & bulletinTransfere) ||
               (options_.dejaTransferes && !isBefore(bulletin.HA_Date, options_.debut));
    };
    return paie_.bulletins(salarie, demande);
}

void JournalDePaie::add(const F_SAL& salarie)
{
    const std::vector<F_HAFF> payslips = payslipsOf(salarie);
    if (payslips.empty())
        return;
    ventilation_.salarie(salarie);
    bool forgotten = false;
    std::vector<double> balances(lignes_.size());
    for (const F_HAFF& bulletin : payslips) {
        const F_SAL place = placed(salarie, bulletin);
        if (options_.accepte && !options_.accepte(place))
            continue;
        const PaieDuBulletin paie = paie_.paie(salarie, bulletin);
        bool booked = false;
        for (std::size_t piece = 0; piece < lignes_.size(); ++piece) {
            for (Ligne& ligne : lignes_[piece]) {
                if (!TRIS_SalarieDansCriteres(place, ligne.modele->selection))
                    continue;
                balances[piece] += add(ligne, place, paie);
                booked = true;
            }
        }
        if (booked)
            noteForgotten(paie);
        else
            forgotten |= !isInSomeLine(modeles_, place);
        // Who is in no line stays to be booked, by a model to come.
        if (booked && bulletin.HA_Date != DateSansFin) {
            bulletins_.push_back(bulletin.NoEnreg);
            if (isBefore(bulletin.HA_Date, debut_))
                debut_ = DonneDebutDeMois(bulletin.HA_Date);
        }
    }
    ++salaries_;
    if (forgotten)
        salariesSansEcriture_ << matriculeEtNom(salarie);
    for (std::size_t piece = 0; piece < balances.size() && !forgotten; ++piece) {
        if (rounded(balances[piece]) != 0)
            desequilibres_[piece] << matriculeEtNom(salarie);
    }
}

// A line that leaves out some of those whom the others of its piece take: the balance is theirs.
void JournalDePaie::noteHalfBooked(int piece)
{
    const QStringList& half = desequilibres_[piece];
    const bool explained = lignesLaissees_ || !sansEcriture_.empty() || half.size() == salaries_;
    if (!explained)
        salariesSansEcriture_ += half;
}

void JournalDePaie::noteForgotten(const PaieDuBulletin& paie)
{
    using namespace ElementComptable;
    // Models may leave the charges out, or take them all by a cumul.
    constexpr std::array allCharges{Cumul::CotisationsPatronales, Cumul::CoutCharges,
                                    Cumul::CoutTotal};
    const bool chargesByItem =
        std::ranges::any_of(prises_,
                            [](const auto& prise) { return prise.first == MontantPatronal; }) &&
        std::ranges::none_of(cumuls_, [&](const auto& cumul) {
            return std::ranges::count(allCharges, cumul.second) > 0;
        });
    const auto forgotten = [&](int type, int rubrique, double montant) {
        return rounded(montant) != 0 && !prises_.contains({type, rubrique});
    };
    const auto rubriques = owner_.files().add<F_RUB>();
    for (const auto& [cle, valeurs] : paie.rubriques.lignes()) {
        const int numero = cle.numero;
        const bool charge =
            chargesByItem && forgotten(MontantPatronal, numero, valeurs[Element::MontantPatronal]);
        const bool share = forgotten(MontantSalarial, numero, valeurs[Element::MontantSalarial]);
        if (!charge && !share)
            continue;
        PrepareCleRubrique(*rubriques, numero);
        // The items that a total adds up are booked themselves.
        if (!found(SCHERCHER(rubriques, 2)) || rubriques->RU_Formule == FormuleTotal)
            continue;
        if (charge)
            sansEcriture_.insert(numero);
        if (share && rubriques->RU_type != RubriqueBrut &&
            sensDuCumul(*rubriques, Cumul::NetAPayer) != 0)
            horsDuNet_.insert(numero);
    }
}

double JournalDePaie::valueOf(const F_MOD& element, const PaieDuBulletin& paie)
{
    double valeur = 0;
    if (element.MO_TypeElement == ElementComptable::Constante) {
        const auto cumul = cumuls_.find(element.MO_CodeElement);
        const auto paid =
            cumul == cumuls_.end() ? paie.cumuls.end() : paie.cumuls.find(cumul->second);
        valeur = paid == paie.cumuls.end() ? 0 : paid->second;
    } else {
        const bool patronal = element.MO_TypeElement == ElementComptable::MontantPatronal;
        valeur = paie.rubriques.valeur(
            element.MO_CodeElement.text().toInt(),
            int(patronal ? Element::MontantPatronal : Element::MontantSalarial));
    }
    return rounded(element.MO_Ajout ? valeur : -valeur);
}

DayNumber JournalDePaie::monthOf(const F_HAFF& bulletin) const
{
    if (!options_.parMois)
        return 0;
    return bulletin.HA_Date == DateSansFin ? SocieteCourante->DonnePAI().DonneMoisDePaie().debut
                                           : DonneDebutDeMois(bulletin.HA_Date);
}

double JournalDePaie::add(Ligne& ligne, const F_SAL& salarie, const PaieDuBulletin& paie)
{
    const LigneEcriture& modele = *ligne.modele;
    const auto elements = modele.elements();
    Groupe& groupe = ligne.mois[monthOf(paie.bulletin)][groupOf(modele.selection, salarie)];
    groupe.elements.resize(elements.size());
    double montant = 0;
    for (std::size_t rank = 0; rank < elements.size(); ++rank) {
        const double valeur = valueOf(elements[rank], paie);
        groupe.elements[rank] += valeur;
        montant += valeur;
    }
    montant = rounded(montant);
    groupe.montant = rounded(groupe.montant + montant);
    if (byEmployee(modele.selection))
        groupe.salarie = salarie;

    const double signe = modele.ecriture.EG_Sens ? -montant : montant;
    if (!modele.ecriture.ZR_EG_IndiceAnalytique || montant == 0)
        return signe;
    for (int axe = 0; axe <= (options_.tousLesAxes ? dernierAxe : 0); ++axe) {
        if (options_.tousLesAxes && !modele.selection.SE_Axes.test(axe))
            continue;
        for (const auto& [part, share] : ventilation_.distribute(modele, paie, axe, montant)) {
            // Amounts and their reversals net out, unless the line says to whom they belong.
            const bool named = axe != 0 || modele.selection.SE_Ventilation != ModeVentilation::Fixe;
            const bool reversal = named && montant < 0;
            groupe.parts[{axe, reversal, options_.ordreAnalytique ? part.ordre : 0, part.compte}] +=
                share;
        }
    }
    return signe;
}

EcritureDePaie JournalDePaie::entryOf(const LigneEcriture& modele, const Groupe& groupe)
{
    const F_ECR& ecriture = modele.ecriture;
    const Sens sens = ecriture.EG_Sens ? Sens::Credit : Sens::Debit;
    EcritureDePaie entry{.ligne = &modele,
                         .sens = groupe.montant < 0 ? opposite(sens) : sens,
                         .montant = std::abs(groupe.montant),
                         .salarie = groupe.salarie,
                         .compteAuxiliaire = ecriture.CX_Compte};
    if (entry.compteAuxiliaire.isEmpty() && groupe.salarie &&
        collectifs_[ecriture.EG_CompteGeneral]) {
        LIRE_SAL(owner_.files(), groupe.salarie->SA_No_Salarie, LireSal::Fiche);
        const F_RENSSAL& fiche = *owner_.files().add<F_RENSSAL>();
        entry.compteAuxiliaire = fiche.FP_Salaire_.CompteAuxiliaire;
        if (!entry.compteAuxiliaire.isEmpty())
            aDesAuxiliaires_ = true;
        else if (!sansAuxiliaire_.contains(nomComplet(fiche)))
            sansAuxiliaire_ << nomComplet(fiche);
    }
    for (std::size_t rank = 0; rank < groupe.elements.size(); ++rank) {
        if (const double montant = rounded(groupe.elements[rank]); montant != 0)
            entry.elements.push_back({&modele.elements()[rank], montant});
    }
    for (const auto& [place, share] : groupe.parts) {
        if (const double montant = rounded(share); montant != 0)
            entry.analytiques.push_back({std::get<0>(place), std::get<3>(place),
                                         montant < 0 ? opposite(sens) : sens, std::abs(montant)});
    }
    return entry;
}

PieceDePaie JournalDePaie::pieceOf(std::size_t modele, DayNumber mois)
{
    PieceDePaie piece{.modele = &modeles_[modele], .mois = mois, .ecritures = {}};
    for (const Ligne& ligne : lignes_[modele]) {
        const auto groupes = ligne.mois.find(mois);
        if (groupes == ligne.mois.end())
            continue;
        for (const auto& [codes, groupe] : groupes->second) {
            // Amounts that cancel out are worth a line, but not for each employee.
            const bool cancelsOut = options_.ecrituresNulles && !groupe.salarie &&
                                    std::ranges::any_of(groupe.elements, [](double each) {
                                        return rounded(each) != 0;
                                    });
            if (groupe.montant != 0 || cancelsOut)
                piece.ecritures.push_back(entryOf(*ligne.modele, groupe));
        }
    }
    return piece;
}

void JournalDePaie::finish()
{
    std::set<DayNumber> months;
    for (const std::vector<Ligne>& lignes : lignes_) {
        for (const Ligne& ligne : lignes)
            std::ranges::copy(ligne.mois | std::views::keys, std::inserter(months, months.end()));
    }
    std::set<std::size_t> unbalanced; // models
    for (const DayNumber month : months) {
        for (std::size_t rank = 0; rank < lignes_.size(); ++rank) {
            PieceDePaie piece = pieceOf(rank, month);
            if (piece.solde() != 0)
                unbalanced.insert(rank);
            if (!piece.ecritures.empty())
                pieces_.push_back(std::move(piece));
        }
    }
    if (!unbalanced.empty())
        sansEcriture_.insert(horsDuNet_.begin(), horsDuNet_.end());
    for (const std::size_t rank : unbalanced)
        noteHalfBooked(int(rank));
}

} // namespace ravo
