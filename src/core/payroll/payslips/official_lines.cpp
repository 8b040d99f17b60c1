// The lines of the official model: the order of 25 February 2016 names them and their order. The
// memo code of an item says which one it goes to. What the lines come to is taken from the cumuls
// that the items feed, so the page adds up to the payslip whatever is grouped or not printed.
#include "core/payroll/payslips/payslip_lines.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/tables/funds.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"

#include <set>

namespace ravo {

namespace {

// The memo codes that the code names; the others are only in the table of the lines.
constexpr QStringView codeBase = u"BASE", codeConges = u"CONGE", codeCharges = u"CHARG",
                      codeExonerations = u"EXO", codeImpot = u"IMPOT";

double rounded(double amount)
{
    return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, amount);
}

constexpr QStringView obligatoires = u"BLO", facultatives = u"BLF", remboursements = u"BLR";

std::vector<PlaceOfficielle> placesOf(QStringView section)
{
    std::vector<PlaceOfficielle> places;
    for (const KeyedText& row : programTextsWithPrefix(section)) {
        const QStringList parts = row.text.split(';');
        places.push_back({parts.value(0), parts.value(1), parts.value(2)});
    }
    return places;
}

// The line of an item that has no code of the model: by what it declares, else by its fund.
QString usualCode(SalarieEnPaie& salarie, const F_RUB& rubrique)
{
    constexpr int impotRetenu = 1;
    constexpr int baseCrds = 5;
    if (sensDeclare(rubrique, Declaration::Das, impotRetenu) != 0)
        return codeImpot.toString();
    if (rubrique.RU_type != RubriqueCotisation)
        return {};
    const bool crds = sensDeclare(rubrique, Declaration::Dadsu, baseCrds) != 0;
    if (rubrique.RU_BaseCSG || crds)
        return !crds ? "CSGD" : rubrique.RU_BaseCSG ? "CSGNI" : "CSGND";

    const auto caisses = salarie.donnees.file<F_KES>();
    PoseCleNumero(*caisses, rubrique.RU_Caisse);
    if (!found(SCHERCHER(caisses, 1)))
        return "CONV";
    switch (caisses->KE_NatureOrganisme) {
    case NatureCaisse::Urssaf:
        return codeCharges.toString();
    case NatureCaisse::Chomage:
        return "CHOM";
    case NatureCaisse::Retraite:
        return "RETR1";
    case NatureCaisse::Prevoyance:
        return "PREVO";
    case NatureCaisse::Mutuelle:
        return "SANTE";
    default:
        return "CONV";
    }
}

// What the items of one line come to.
struct Part {
    double base = 0;
    double taux = 0; // the employee's
    double salarie = 0;
    double patronal = 0;
    double annee = 0;
    bool uneSeuleBase = true;
    QStringList commentaires;

    bool isEmpty() const { return salarie == 0 && patronal == 0; }
    void add(const LigneImprimee& ligne, double salariale, double patronale)
    {
        if (salariale == 0 && patronale == 0)
            return;
        uneSeuleBase &= isEmpty() || base == ligne.base;
        base = ligne.base;
        taux += salariale == 0 ? 0 : ligne.taux;
        salarie = rounded(salarie + salariale);
        patronal = rounded(patronal + patronale);
    }
};

class PageOfficielle {
public:
    explicit PageOfficielle(SalarieEnPaie& salarie)
        : salarie_(salarie), comments_(commentairesCalcules(salarie)),
          dates_(datesDuBulletin(salarie))
    {
        for (const PlaceOfficielle& place : placesOfficielles())
            codes_.insert(place.code);
        for (const PlaceOfficielle& place : placesOf(remboursements))
            notForContributions_.insert(place.code);
    }

    std::vector<LigneImprimee> compose()
    {
        lignes_.push_back({.genre = LigneImprimee::TitreSalaire});
        readItems();
        closeGross();
        addContributions();
        addOtherPayments();
        addTax();
        addEmployerTotal();
        addNotes(lignes_, salarie_, dates_.conges + dates_.autres + notes_);
        return std::move(lignes_);
    }

private:
    double cumul(int numero) const { return salarie_.cumul(numero).Intermediaire; }

    void amount(LigneImprimee::Genre genre, QStringView label, double salarie, double patronal = 0)
    {
        lignes_.push_back({.genre = genre,
                           .libelle = programText(label),
                           .gain = salarie,
                           .montantPatronal = patronal});
    }

    void comments(const QStringList& texts)
    {
        for (const QString& text : texts)
            addTexte(lignes_, LigneImprimee::Commentaire, text);
    }

    // --- The items

    void readItems()
    {
        for (const F_RUB* rubrique : rubriquesDansLOrdre(salarie_.donnees)) {
            const LigneBulletin ligne(salarie_.bulletin, *rubrique);
            if (!ligne || !ligne.estActive() || rubrique->RU_Formule == FormuleTotal)
                continue;
            const LigneImprimee line = ligneDeRubrique(*rubrique, ligne);
            const double value = ligne.valeur(Element::MontantSalarial);
            const double paid = sensDuCumul(*rubrique, Cumul::NetAPayer) * value;
            const bool contribution = rubrique->RU_type == RubriqueCotisation;
            QString code = rubrique->RU_CodeMemo;
            if ((!codes_.contains(code) && (value != 0 || contribution)) ||
                (contribution && notForContributions_.contains(code)))
                code = usualCode(salarie_, *rubrique);

            if (rubrique->RU_imprimable == Commentaire)
                addNote(line, value);
            else if (code == codeImpot)
                addTaxItem(line, ligne, sensDuCumul(*rubrique, Cumul::NetAPayer));
            else if (code == memoNetSocial)
                netSocial_ = value;
            else if (code == memoHeuresExonerees)
                exempt_ = {.salarie = value, .annee = ofTheYear(ligne, 1)};
            else if (contribution)
                addContribution(*rubrique, ligne, line, code);
            else if (const int sens = sensDuCumul(*rubrique, Cumul::Brut))
                addGross(*rubrique, line, sens * value, paid);
            else if (paid != 0 && isPrinted(*rubrique, line))
                addPayment(line, paid, code);
            else if (isPrinted(*rubrique, line) && value != 0 && line.nombre != 0 && line.taux != 0)
                addPartOfGross(line, value);
            else if (isPrinted(*rubrique, line) && value != 0)
                addNote(line, value);
        }
    }

    // An item that only says something.
    void addNote(const LigneImprimee& line, double value)
    {
        notes_ << (value == 0 ? line.libelle : line.libelle + " : " + formatAmount(value));
        notes_ += comments_[line.code];
    }

    // What a line above it holds already, as the overtime of a salary.
    void addPartOfGross(const LigneImprimee& line, double value)
    {
        comments({programText(u"BULDON").arg(line.libelle, formatAmount(line.nombre),
                                             formatAmount(line.base), formatAmount(line.taux),
                                             formatAmount(value))});
    }

    static double ofTheYear(const LigneBulletin& ligne, int sens)
    {
        const auto totals = ligne.totaux(Element::MontantSalarial).value_or(TotauxElement());
        return sens * (totals.annee + totals.mois + ligne.valeur(Element::MontantSalarial));
    }

    void addTaxItem(const LigneImprimee& line, const LigneBulletin& ligne, int sens)
    {
        tax_.base = line.base;
        tax_.taux = line.taux;
        tax_.salarie -= sens * ligne.valeur(Element::MontantSalarial);
        tax_.annee += ofTheYear(ligne, -sens);
    }

    void addGross(const F_RUB& rubrique, const LigneImprimee& line, double gross, double paid)
    {
        inKind_ += gross - paid;
        if (!isPrinted(rubrique, line))
            return;
        gross_ += gross;
        LigneImprimee& printed = lignes_.emplace_back(line);
        printed.gain = gross;
        printed.retenue = 0;
        // The hours that the salary is for, which its own formula does not need. Their price is
        // left out of an amount that was typed, when it is not theirs.
        const double hours = cumul(Cumul::HeuresPeriode);
        if (rubrique.RU_CodeMemo.text() == codeBase && line.nombre == 0 && line.base == 0 &&
            hours != 0 && aDesHeures(salarie_.fiche)) {
            constexpr double halfACentime = 0.005;
            const double price = cumul(Cumul::SalaireHoraire);
            const bool theirs = std::abs(hours * price - gross) <= (hours + 2) * halfACentime;
            printed.nombre = hours;
            printed.base = theirs ? price : 0;
        }
        comments(comments_[line.code]);
        comments(dates_.prendCellesDe(line.code));
        if (rubrique.RU_CodeMemo.text() == codeConges && gross > 0)
            comments(std::exchange(dates_.conges, {}));
    }

    void addContribution(const F_RUB& rubrique, const LigneBulletin& ligne,
                         const LigneImprimee& line, const QString& code)
    {
        Part& part = parts_[code];
        part.add(line,
                 sensDuCumul(rubrique, Cumul::CotisationsSalariales) *
                     ligne.valeur(Element::MontantSalarial),
                 sensDuCumul(rubrique, Cumul::CotisationsPatronales) *
                     ligne.valeur(Element::MontantPatronal));
        part.commentaires += comments_[line.code];
    }

    void addPayment(LigneImprimee line, double paid, const QString& code)
    {
        line.gain = paid;
        line.retenue = 0;
        payments_[code].push_back(line);
    }

    // --- The page

    // What counts as gross pay in an item that is not printed.
    void closeGross()
    {
        const double gross = cumul(Cumul::Brut);
        if (const double rest = rounded(gross - gross_))
            amount(LigneImprimee::Rubrique, u"BULRES", rest);
        amount(LigneImprimee::MontantCle, u"BULBRT", gross);
    }

    // Answers what the lines come to.
    Part addSection(QStringView section)
    {
        Part total;
        QString group;
        for (const auto& [code, its, label] : placesOf(section)) {
            const auto part = parts_.find(code);
            if (part == parts_.end() || part->second.isEmpty())
                continue;
            if (its != std::exchange(group, its))
                addTexte(lignes_, LigneImprimee::Groupe, its);
            const Part& p = part->second;
            const bool detailed = p.uneSeuleBase && code != codeCharges;
            lignes_.push_back({.genre = its.isEmpty() ? LigneImprimee::Cotisation
                                                      : LigneImprimee::CotisationDuGroupe,
                               .libelle = label,
                               .base = detailed ? p.base : 0,
                               .taux = detailed ? p.taux : 0,
                               .gain = p.salarie,
                               .montantPatronal = p.patronal});
            comments(p.commentaires);
            total.salarie = rounded(total.salarie + p.salarie);
            total.patronal = rounded(total.patronal + p.patronal);
        }
        return total;
    }

    void addContributions()
    {
        lignes_.push_back({.genre = LigneImprimee::TitreCotisations});
        const Part total = addSection(obligatoires);
        amount(LigneImprimee::SousTotal, u"BULOBL", total.salarie, total.patronal);
        if (const Part& relief = parts_[codeExonerations.toString()]; !relief.isEmpty())
            amount(LigneImprimee::SousTotal, u"BULEXO", relief.salarie, relief.patronal);

        const std::size_t title = lignes_.size();
        amount(LigneImprimee::SousTotal, u"BULFAC", 0);
        addSection(facultatives);
        if (lignes_.size() == title + 1)
            lignes_.pop_back();
        if (netSocial_)
            amount(LigneImprimee::SousTotal, u"BULNSO", *netSocial_);
    }

    void addOtherPayments()
    {
        const std::size_t title = lignes_.size();
        amount(LigneImprimee::SousTotal, u"BULREM", 0);
        for (const PlaceOfficielle& place : placesOf(remboursements)) {
            const auto own = payments_.extract(place.code);
            if (own.empty())
                continue;
            LigneImprimee line = own.mapped().front();
            if (own.mapped().size() > 1)
                line = {.gain = sumOf(own.mapped())};
            line.libelle = place.libelle;
            lignes_.push_back(line);
            for (const LigneImprimee& each : own.mapped())
                comments(comments_[each.code]);
        }
        for (const auto& [code, lines] : payments_) {
            for (LigneImprimee line : lines) {
                line.libelle = programText(u"BULAUT").arg(line.libelle);
                lignes_.push_back(line);
                comments(comments_[line.code]);
            }
        }
        if (inKind_ = rounded(inKind_); inKind_ != 0)
            lignes_.push_back(
                {.libelle = programText(u"BULAUT").arg(programText(u"BULAVN")), .gain = -inKind_});

        const double net = rounded(cumul(Cumul::NetAPayer) + tax_.salarie);
        double known = cumul(Cumul::Brut);
        for (const auto& [code, part] : parts_)
            known -= part.salarie;
        known += sumOf({lignes_.begin() + title, lignes_.end()});
        if (const double rest = rounded(net - known))
            amount(LigneImprimee::Rubrique, u"BULRES", rest);
        if (lignes_.size() == title + 1)
            lignes_.pop_back();
        amount(LigneImprimee::MontantCle, u"BULNAI", net);
    }

    // Article R3243-1 makes it of the gross pay and the contributions. A payslip that pays more
    // than that, as for a dismissal, says so, or the total would seem wrong.
    void addEmployerTotal()
    {
        const double total = cumul(Cumul::CoutTotal);
        amount(LigneImprimee::SousTotal, cumul(Cumul::NetAPayer) > total ? u"BULTVB" : u"BULTVE",
               total);
    }

    static double sumOf(const std::vector<LigneImprimee>& lines)
    {
        double sum = 0;
        for (const LigneImprimee& line : lines)
            sum += line.genre == LigneImprimee::Rubrique ? line.gain : 0;
        return rounded(sum);
    }

    void addTax()
    {
        const auto add = [&](QStringView label, const Part& part) {
            lignes_.push_back({.genre = LigneImprimee::Impot,
                               .libelle = programText(label),
                               .base = part.base,
                               .taux = part.taux,
                               .gain = part.salarie,
                               .montantPatronal = part.annee});
        };
        lignes_.push_back({.genre = LigneImprimee::TitreImpot});
        const TValeursPeriodes taxable = salarie_.cumul(Cumul::NetImposable);
        add(u"BULIMP", {.salarie = taxable.Intermediaire,
                        .annee = taxable.Annee + taxable.Mois + taxable.Intermediaire});
        if (exempt_.annee != 0)
            add(u"BULHSX", exempt_);
        add(u"BULPAS", tax_);
        if (tax_.base != 0)
            lignes_.back().genre = LigneImprimee::ImpotPreleve;
        lignes_.push_back({.genre = LigneImprimee::NetAPayer});
    }

    SalarieEnPaie& salarie_;
    std::map<int, QStringList> comments_;
    DatesDuBulletin dates_;
    std::set<QString> codes_;
    std::set<QString> notForContributions_; // those of refunds and deductions

    std::vector<LigneImprimee> lignes_;
    std::map<QString, Part> parts_; // by the code of their line, as the payments
    std::map<QString, std::vector<LigneImprimee>> payments_;
    QStringList notes_;
    std::optional<double> netSocial_;
    Part exempt_;
    Part tax_;
    double gross_ = 0;  // what the lines above the gross pay come to
    double inKind_ = 0; // what counts as gross pay and is not paid
};

} // namespace

std::vector<PlaceOfficielle> placesOfficielles()
{
    std::vector<PlaceOfficielle> places = placesOf(obligatoires);
    places.push_back({codeExonerations.toString(), {}, programText(u"BULEXO")});
    const auto add = [&places](QStringView section) {
        std::ranges::copy(placesOf(section), std::back_inserter(places));
    };
    add(facultatives);
    places.push_back({memoNetSocial.toString(), {}, programText(u"BULNSO")});
    add(remboursements);
    places.push_back({memoHeuresExonerees.toString(), {}, programText(u"BULHSX")});
    places.push_back({codeImpot.toString(), {}, programText(u"BULPAS")});
    return places;
}

std::vector<LigneImprimee> lignesOfficielles(SalarieEnPaie& salarie)
{
    return PageOfficielle(salarie).compose();
}

} // namespace ravo
