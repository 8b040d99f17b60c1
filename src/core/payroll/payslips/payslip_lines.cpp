#include "core/payroll/payslips/payslip_lines.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/fund_leave.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <QLocale>

#include <set>

namespace ravo {

namespace {

// The items of one type, then their total unless the plan ends them with one of its own.
void addItems(std::vector<LigneImprimee>& lignes, SalarieEnPaie& salarie, TypeRubrique type,
              const std::map<int, QStringList>& comments)
{
    double gains = 0;
    double employer = 0;
    bool totalled = false;
    for (const F_RUB* rubrique : rubriquesDansLOrdre(salarie.donnees)) {
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        if (sectionOf(*rubrique) != type || !ligne || !ligne.estActive())
            continue;
        const LigneImprimee line = ligneDeRubrique(*rubrique, ligne);
        if (!isPrinted(*rubrique, line))
            continue;
        lignes.push_back(line);
        if (const auto own = comments.find(line.code); own != comments.end()) {
            for (const QString& text : own->second)
                addTexte(lignes, LigneImprimee::Commentaire, text);
        }
        if (rubrique->RU_imprimable == Commentaire || estDansUneAutre(*rubrique))
            continue;
        totalled = line.genre == LigneImprimee::SousTotal;
        gains += totalled ? 0 : line.gain - line.retenue;
        employer += totalled ? 0 : line.montantPatronal;
    }
    if (totalled || type == RubriqueNet)
        return;

    const auto rounded = [](double amount) {
        return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, amount);
    };
    const bool gross = type == RubriqueBrut;
    lignes.push_back({.genre = LigneImprimee::SousTotal,
                      .libelle = programText(gross ? u"BULBRU" : u"BULCOT"),
                      .gain = gross ? rounded(gains) : 0,
                      .retenue = gross ? 0 : rounded(-gains),
                      .montantPatronal = rounded(employer)});
}

// What counts as gross pay and was received in kind: without this line the net would not add up.
void addBenefitsReceived(std::vector<LigneImprimee>& lignes, SalarieEnPaie& salarie)
{
    double received = 0;
    for (const F_RUB* rubrique : salarie.donnees.rubriquesActives()) {
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        if (rubrique->RU_type != RubriqueBrut || !ligne || !ligne.estActive() ||
            sensDuCumul(*rubrique, Cumul::AvantagesEnNature) == 0 ||
            sensDuCumul(*rubrique, Cumul::NetAPayer) != 0)
            continue;
        const LigneImprimee line = ligneDeRubrique(*rubrique, ligne);
        received += isPrinted(*rubrique, line) ? line.gain - line.retenue : 0;
    }
    if (received != 0)
        lignes.push_back({.genre = LigneImprimee::Rubrique,
                          .libelle = programText(u"BULAVN"),
                          .retenue = received});
}

QString datesOf(DayNumber from, DayNumber to)
{
    if (from == 0)
        return programText(u"BULPRE");
    return from == to ? programText(u"BULLE").arg(FormateDate(from))
                      : programText(u"BULDU").arg(FormateDate(from), FormateDate(to));
}

} // namespace

std::vector<const F_RUB*> rubriquesDansLOrdre(DonneesDePaie& donnees)
{
    std::vector<const F_RUB*> rubriques = donnees.rubriquesActives();
    const auto isElsewhere = [](const F_RUB* rubrique) {
        return estDansUneAutre(*rubrique) && rubrique->RU_Formule != FormuleTotal &&
               rubrique->RU_imprimable != Commentaire &&
               rubrique->RU_NoDOrdre != CalculeNumeroOrdreRubrique(*rubrique);
    };
    const auto parts = std::ranges::stable_partition(rubriques, std::not_fn(isElsewhere));
    const std::vector<const F_RUB*> moved(parts.begin(), parts.end());
    rubriques.erase(parts.begin(), parts.end());
    for (const F_RUB* part : moved) {
        const auto next = std::ranges::find_if(rubriques, [&](const F_RUB* rubrique) {
            return rubrique->RU_type > part->RU_type || (rubrique->RU_type == part->RU_type &&
                                                         rubrique->RU_Rubrique > part->RU_Rubrique);
        });
        rubriques.insert(next, part);
    }
    return rubriques;
}

LigneImprimee ligneDeRubrique(const F_RUB& rubrique, const LigneBulletin& ligne)
{
    const auto shown = [&](Element element) -> double {
        const bool printed = ligne.has(element) && operandeDeRubrique(rubrique, element).flags &
                                                       IndicateurElement::Totalise;
        return printed ? ligne.valeur(element).get() : 0;
    };
    // Amounts to know, which are neither paid nor withheld.
    const QString memo = rubrique.RU_CodeMemo;
    const bool isTotal =
        rubrique.RU_Formule == FormuleTotal || memo == memoNetSocial || memo == memoHeuresExonerees;
    LigneImprimee line{.genre = isTotal ? LigneImprimee::SousTotal : LigneImprimee::Rubrique,
                       .code = rubrique.RU_Rubrique,
                       .libelle = rubrique.RU_Intitule,
                       .nombre = shown(Element::Nombre),
                       .base = shown(Element::Base),
                       .taux = shown(Element::TauxSalarial),
                       .tauxPatronal = shown(Element::TauxPatronal),
                       .montantPatronal = shown(Element::MontantPatronal)};
    (rubrique.RU_gain ? line.gain : line.retenue) = shown(Element::MontantSalarial);
    // A relief lowers what the employer pays.
    if (rubrique.RU_gain && line.montantPatronal != 0)
        line.montantPatronal = -line.montantPatronal;
    return line;
}

bool isPrinted(const F_RUB& rubrique, const LigneImprimee& ligne)
{
    if (rubrique.RU_imprimable == ImprimeeSiNonNulle)
        return ligne.gain != 0 || ligne.retenue != 0 || ligne.montantPatronal != 0;
    return rubrique.RU_imprimable != NonImprimee;
}

std::map<int, QStringList> commentairesCalcules(SalarieEnPaie& salarie)
{
    const int numero = salarie.salarie->SA_No_Salarie;
    const auto commentaires = salarie.donnees.file<F_HCOM>();
    PrepareCleHistoCommentaire(*commentaires, numero, 0, DateSansFin, 0, 1);
    std::map<int, QStringList> comments;
    for (const F_HCOM& comment : recordsOf(commentaires, 1, &F_HCOM::SA_No_Salarie))
        comments[comment.HM_CodeRubrique] = {comment.HM_Commentaire1, comment.HM_Commentaire2};
    return comments;
}

namespace {

// The item whose number is what these events add up to.
const F_RUB* rubriqueDeLaNature(DonneesDePaie& donnees, const F_GHR& nature)
{
    for (const F_ACUMULERGHR& cible : donnees.accumulations(nature.NE_Code)) {
        const F_CST* cumul =
            cible.ACG_Type == VersCumul ? donnees.constanteDuCumul(cible.ACG_Constante) : nullptr;
        for (const F_RUB* rubrique : donnees.rubriquesActives()) {
            const Operand nombre = operandeDeRubrique(*rubrique, Element::Nombre);
            if (cumul && nombre.isCode() && nombre.code() == cumul->CT_Code)
                return rubrique;
        }
    }
    return nullptr;
}

// What a payslip says of events of one name: overtime has one a week.
class MentionDEvenements {
public:
    // Overtime is called as the line that pays it, which a trade with other rates has renamed.
    MentionDEvenements(const F_GHR& nature, const F_RUB* rubrique)
        : nom_(rubrique && nature.NE_TypeNombre == TypeNature::HeuresSupplementaires
                   ? rubrique->RU_Intitule.text()
                   : nature.NE_Intitule.text()),
          rubrique_(rubrique ? int(rubrique->RU_Rubrique) : 0)
    {
    }

    const QString& nom() const { return nom_; }
    int rubrique() const { return rubrique_; }

    // Numbers that follow each other share their dates.
    void add(double valeur, Periode jours)
    {
        const QString nombre = valeur == 0 ? QString() : formatAmount(valeur);
        if (!parts_.empty() && valeur > 0 && parts_.back().positif &&
            jours.debut == addDays(parts_.back().jours.fin, 1) &&
            parts_.back().nombres.size() < longest / 2) {
            parts_.back().nombres += " + " + nombre;
            parts_.back().jours.fin = jours.fin;
            return;
        }
        parts_.push_back({nombre, jours, valeur > 0});
    }

    // As many on a line as it has room for.
    QStringList lignes() const
    {
        QStringList lignes;
        for (const Part& part : parts_) {
            const QString dates = datesOf(part.jours.debut, part.jours.fin);
            const QString texte = part.nombres.isEmpty() ? dates : part.nombres + ", " + dates;
            if (!lignes.isEmpty() && lignes.back().size() + texte.size() < longest)
                lignes.back() += " ; " + texte;
            else
                lignes << nom_ + (part.nombres.isEmpty() ? ", " : " : ") + texte;
        }
        return lignes;
    }

private:
    static constexpr int longest = 120; // characters

    struct Part {
        QString nombres;
        Periode jours;
        bool positif = false;
    };

    QString nom_;
    int rubrique_;
    std::vector<Part> parts_;
};

} // namespace

QStringList DatesDuBulletin::prendCellesDe(int rubrique)
{
    QStringList prises;
    for (std::size_t i = 0; i < rubriques.size();) {
        if (rubriques[i] != rubrique) {
            ++i;
            continue;
        }
        prises << autres.takeAt(qsizetype(i));
        rubriques.erase(rubriques.begin() + std::ptrdiff_t(i));
    }
    return prises;
}

DatesDuBulletin datesDuBulletin(SalarieEnPaie& salarie)
{
    const F_RENSSAL& fiche = salarie.fiche;
    const EvenementsPris pris(salarie.donnees, fiche, fiche.FP_Salaire_.FinPeriodePaie);
    const Periode periode = pris.directs();
    const std::shared_ptr<DonneesDePaie> donnees(std::shared_ptr<void>(), &salarie.donnees);
    DatesDuBulletin dates;
    std::vector<MentionDEvenements> autres;
    std::set<DayNumber> ends;
    for (const F_GHRSAL& event :
         evenementsValides(salarie.donnees.file<F_GHRSAL>(), salarie.salarie->SA_No_Salarie,
                           std::min(periode.debut, pris.enregistres().debut), periode.fin)) {
        const F_GHR* nature = salarie.donnees.nature(event.NE_CodeNature);
        if (!nature || !pris.estIci(event) || isGenerated(event) || estUneIntervention(event))
            continue;
        Periode jours{event.EV_PeriodeDebut, event.EV_PeriodeFin};
        // A stoppage that was corrected gives back what closed payslips counted, on no day of its
        // own.
        if (event.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Regularisation)
            jours = {};
        if (nature->NE_ImprimableBulletin) {
            ContexteEvaluation contexte(*salarie.set.owner(), nullptr, donnees);
            jours = joursComptes(contexte, event);
        }
        // Days that count for nothing here, as the Saturday that the payslip before has counted.
        const bool isEmpty = event.EV_Valeur == 0 && event.CT_Nombre.isCode();
        MentionDEvenements mention(*nature, rubriqueDeLaNature(salarie.donnees, *nature));
        // Leave that a fund pays is among the hours of an unpaid absence, whose line they explain.
        const bool estUnConge =
            nature->NE_ImprimableBulletin && !estPayeParLaCaisse(salarie.donnees, *nature);
        if (!isEmpty && estUnConge) {
            mention.add(event.EV_Valeur, jours);
            dates.conges += mention.lignes();
        } else if (!isEmpty) {
            const auto same = std::ranges::find(autres, mention.nom(), &MentionDEvenements::nom);
            (same != autres.end() ? *same : autres.emplace_back(mention))
                .add(event.EV_Valeur, jours);
        }
        if (nature->NE_ImprimableBulletin)
            ends.insert(event.EV_PeriodeFin);
    }
    for (const MentionDEvenements& mention : autres) {
        dates.autres += mention.lignes();
        dates.rubriques.resize(std::size_t(dates.autres.size()), mention.rubrique());
    }
    // The calculation copies the dates of leave events to the record, where others may be typed.
    const auto& conges = fiche.FP_Conges_;
    for (const auto& [from, to] : {Periode{conges.DateDebutConges1, conges.DateFinConges1},
                                   Periode{conges.DateDebutConges2, conges.DateFinConges2},
                                   Periode{conges.DateDebutConges3, conges.DateFinConges3}}) {
        if (from != 0 && from <= periode.fin && to >= periode.debut && !ends.contains(to))
            dates.conges << programText(u"BULCP") + ' ' + datesOf(from, to);
    }
    return dates;
}

std::optional<QString> forfaitEnJours(const F_RENSSAL& fiche)
{
    const auto& duree = fiche.FP_DadsCRC_;
    if (!estAuForfait(fiche) || duree.DureeU.text() == "H")
        return std::nullopt;
    const double jours = duree.DureeNombre.isCode() ? 0 : duree.DureeNombre.value();
    return jours == 0 ? programText(u"BULFEJ")
                      : programText(u"BULFJA").arg(QLocale(QLocale::French).toString(jours));
}

bool aDesHeures(const F_RENSSAL& fiche)
{
    return !forfaitEnJours(fiche) && !estRepresentant(fiche);
}

void addTexte(std::vector<LigneImprimee>& lignes, LigneImprimee::Genre genre, const QString& texte)
{
    if (!texte.trimmed().isEmpty())
        lignes.push_back({.genre = genre, .libelle = texte.trimmed()});
}

void addNotes(std::vector<LigneImprimee>& lignes, const SalarieEnPaie& salarie, QStringList notes)
{
    if (const auto* model = salarie.donnees.modele(salarie.fiche.FP_Salaire_.BulletinModele)) {
        for (const auto& comment : model->fiche.BM_Commentaire)
            notes << comment;
        notes << model->fiche.BM_Commentaire03;
    }
    for (const auto& comment : salarie.fiche.FP_Commentaire)
        notes << comment.Texte;
    notes << salarie.fiche.FP_Commentaire03;
    notes.removeIf([](const QString& note) { return note.trimmed().isEmpty(); });
    if (notes.isEmpty())
        return;
    addTexte(lignes, LigneImprimee::TitreDesNotes, programText(u"BULINF"));
    for (const QString& note : notes)
        addTexte(lignes, LigneImprimee::Note, note);
}

std::vector<LigneImprimee> lignesDetaillees(SalarieEnPaie& salarie)
{
    std::vector<LigneImprimee> lignes;
    const auto comments = commentairesCalcules(salarie);
    for (const TypeRubrique type : {RubriqueBrut, RubriqueCotisation})
        addItems(lignes, salarie, type, comments);
    addBenefitsReceived(lignes, salarie);
    addItems(lignes, salarie, RubriqueNet, comments);
    const DatesDuBulletin dates = datesDuBulletin(salarie);
    addNotes(lignes, salarie, dates.conges + dates.autres);
    return lignes;
}

} // namespace ravo
