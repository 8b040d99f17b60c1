// What a list prints in its columns: the periods that they read, their values and their totals.
#include "features/generator/list_report.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/employees/period_value.h"
#include "core/report-objects/counted_payslips.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "features/generator/documents.h"

namespace ravo {

namespace {

constexpr int valeurConstante = 254;

// Of a constant that an expression names.
const F_CRT& valueOfConstant()
{
    static const F_CRT field = [] {
        F_CRT constante;
        constante.CR_Groupe = GroupeGA::Constantes;
        constante.CR_Numero = valeurConstante;
        constante.CR_Type = Byte(TypeValeurGA::Double);
        return constante;
    }();
    return field;
}

// Quotients don't add up: a calculation that divides is done again on the totals of its columns.
// Nothing when one of them has none.
std::optional<double> totalDe(const ListeGA& liste, std::size_t rang,
                              const std::function<double(std::size_t)>& somme)
{
    const ColonneGA& colonne = liste.colonnes[rang];
    if (colonne.champ || !colonne.calcul.text().contains(u'/'))
        return somme(rang);
    return compute(colonne.calcul, [&](const QString& terme) -> std::optional<double> {
        const auto citee =
            std::ranges::find(liste.colonnes, terme.mid(1).toInt(), &ColonneGA::numero);
        if (!terme.startsWith(u'#') || citee == liste.colonnes.end() || !citee->total)
            return std::nullopt;
        return somme(std::size_t(citee - liste.colonnes.begin()));
    });
}

// "Janvier", and not "1 mois avant": it is one of the year that a list is about.
bool isNamed(const OptionsGA& options)
{
    constexpr int mois = 12, trimestres = 4;
    const int last = options.periode == OptionsGA::Mois        ? mois
                     : options.periode == OptionsGA::Trimestre ? trimestres
                                                               : 0;
    return options.periode == OptionsGA::Annee ||
           (options.numeroPeriode > 0 && options.numeroPeriode <= last);
}

Periode joursDeLaColonne(const OptionsGA& options, int anneesAvant = 0)
{
    return bornesDePeriode({options.periode, options.numeroPeriode,
                            options.anneesAvant + (isNamed(options) ? anneesAvant : 0)},
                           parametresPaie().PP_DebutAnnee);
}

} // namespace

// A list of the months is that of the year which it is printed for, unless it says the year itself.
int TObjetEditionGASimple::anneesImprimees() const
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    const Periode jours = periode();
    int annees = 0;
    while (jours.debut != 0 && isBefore(jours.debut, pai.DonneDatesPeriode(-annees).debut))
        ++annees;
    if (annees == 0 || isBefore(pai.DonneDatesPeriode(-annees).fin, jours.fin))
        return 0;
    const auto isWithin = [&](const ColonneGA& colonne) {
        if (!colonne.champ || !hasPeriode(*colonne.champ) || !isNamed(colonne.options))
            return false;
        const Periode siens = joursDeLaColonne(colonne.options);
        return !isBefore(siens.fin, jours.debut) && !isBefore(jours.fin, siens.debut);
    };
    const bool saysIt = (liste_ && std::ranges::any_of(liste_->colonnes, isWithin)) ||
                        std::ranges::any_of(champsDuCadre_, isWithin);
    return saysIt ? 0 : annees;
}

// Those that a column names, else those of the report.
Periode TObjetEditionGASimple::joursDe(const OptionsGA& options) const
{
    if (options.periode == OptionsGA::Aucune)
        return periode();
    if (options.periode == OptionsGA::Dates)
        return {options.debut, options.fin};
    return joursDeLaColonne(options, anneesImprimees());
}

bool TObjetEditionGASimple::anyField(
    const ColonneGA& colonne,
    const std::function<bool(const F_CRT&, const OptionsGA&)>& holds) const
{
    if (colonne.champ)
        return holds(*colonne.champ, colonne.options);
    bool any = false;
    compute(colonne.calcul, [&](const QString& terme) -> std::optional<double> {
        if (terme.startsWith(u'&')) {
            OptionsGA options;
            options.setCode(terme.mid(1).trimmed());
            any |= holds(valueOfConstant(), options);
        } else if (const auto citee = std::ranges::find(liste_->colonnes, terme.mid(1).toInt(),
                                                        &ColonneGA::numero);
                   citee != liste_->colonnes.end() && citee->champ) {
            any |= holds(*citee->champ, citee->options);
        }
        return 1;
    });
    return any;
}

bool TObjetEditionGASimple::readsOpenMonth(const ColonneGA& colonne) const
{
    return anyField(colonne, [this](const F_CRT& champ, const OptionsGA& options) {
        if (isSolde(champ))
            return isInPayMonth({});
        if (champ.CR_Groupe == GroupeGA::CoutsDeFormation || !hasPeriode(champ))
            return false;
        const auto constante =
            champ.CR_Groupe == GroupeGA::Constantes ? readConstante(options.code()) : std::nullopt;
        if (constante && !readsPayslip(*constante))
            return false; // such as an age
        const Periode jours = joursDe(options);
        return EstDansMoisDePaie(jours.debut, jours.fin);
    });
}

// Whatever its lines are about, by the periods of its columns.
bool TObjetEditionGASimple::showsOpenMonth() const
{
    const auto readsIt = [this](const ColonneGA& colonne) { return readsOpenMonth(colonne); };
    return selectionParPeriode || (liste_ && std::ranges::any_of(liste_->colonnes, readsIt)) ||
           std::ranges::any_of(champsDuCadre_, readsIt);
}

bool TObjetEditionGASimple::awaitsPayslip(std::size_t rang) const
{
    const ColonneGA& colonne = liste_->colonnes[rang];
    return colonne.isNombre() && valeurs_[rang].lue.nombre == 0 && readsOpenMonth(colonne) &&
           DonneEtatPaieAffiche(*salarie) == EtatPaie::ACalculer;
}

// --- The values

const FicheGA& TObjetEditionGASimple::fiche() const
{
    static const FicheGA none;
    return fiches_.empty() ? none : fiches_[std::min(rang_, fiches_.size() - 1)];
}

std::optional<double> TObjetEditionGASimple::montantPaye(const F_CRT& champ,
                                                         const OptionsGA& options)
{
    const FicheGA& about = fiche();
    if (!hasPeriode(champ) || options.periode != OptionsGA::Aucune || about.periode.debut != 0)
        return std::nullopt;
    Colonne& colonne = colonnes.front();
    if (champ.CR_Groupe == GroupeGA::CoutsDeFormation)
        return std::nullopt;
    if (champ.CR_Groupe == GroupeGA::Rubriques) {
        const RubriquesPayees& paid = about.paie ? about.paie->rubriques : rubriquesDe(colonne);
        return paid.valeur(options.occurrence(), colonneDeRubrique(champ.CR_Numero));
    }
    const auto cumul = cumuls_.find(options.code().trimmed());
    if (cumul == cumuls_.end())
        return std::nullopt;
    if (!about.paie)
        return OBJETEDI_ValeurColonne(colonne, cumul->second);
    const auto paid = about.paie->cumuls.find(cumul->second);
    return paid == about.paie->cumuls.end() ? 0 : sansBruit(paid->second);
}

// What a column does not say is that of the line: the item or the constant, the period, the day.
ValeurGA TObjetEditionGASimple::valeurDuChamp(const F_CRT& champ, OptionsGA options)
{
    const FicheGA& about = fiche();
    if (isNamed(options))
        options.anneesAvant = options.anneesAvant + anneesAvant_;
    if (const std::optional<ValeurGA> own = champDesigne(champ, options, about))
        return *own;
    if (const std::optional<ValeurGA> own = champDeLaFiche(champ, about))
        return *own;
    if (isSolde(champ) && !isInPayMonth(about))
        return {.inconnue = true};
    double signe = 1;
    if (champ.CR_Groupe == GroupeGA::Rubriques && options.occurrence() == 0) {
        options.setOccurrence(about.rubrique);
        const auto element = Element(colonneDeRubrique(champ.CR_Numero));
        if (hasPeriode(champ) && isAmount(element) && !isBySide(champ.CR_Numero))
            signe = about.signe;
    } else if (champ.CR_Groupe == GroupeGA::Constantes && options.code().trimmed().isEmpty()) {
        options.setCode(about.constante.trimmed());
    } else if (champ.CR_Historique != 0 && options.occurrence() == 0 && about.jour != 0) {
        options.setOccurrence(about.jour);
    }
    if (champ.CR_Groupe == GroupeGA::Rubriques && isBySide(champ.CR_Numero)) {
        const auto item = apart_.add<F_RUB>();
        PrepareCleRubrique(*item, options.occurrence());
        if (!found(SCHERCHER(item, 2)) || !showItsRubrique(champ.CR_Numero, *item))
            return {};
    }
    if (const std::optional<double> paid = montantPaye(champ, options))
        return {signe * *paid};
    GeneratorFields* champs = &champs_;
    if (hasPeriode(champ) && options.periode == OptionsGA::Aucune) {
        if (about.paie && champ.CR_Groupe == GroupeGA::Constantes) {
            champs = &champsDuBulletin_;
            champs->setEmployee(colonnes.front().ligne.salarie,
                                [paye = about.paie](const F_SAL&, const F_HAFF& bulletin) {
                                    return bulletin.HA_Date == paye->bulletin.HA_Date &&
                                           bulletin.HA_TypeDuBulletin ==
                                               paye->bulletin.HA_TypeDuBulletin;
                                });
        }
        options.periode = OptionsGA::Dates;
        options.debut = about.periode.debut != 0 ? about.periode.debut : debut.get();
        options.fin = about.periode.debut != 0 ? about.periode.fin : fin.get();
    }
    ValeurGA valeur = champs->value(champDe(champ), options);
    valeur.nombre *= signe;
    return valeur;
}

bool TObjetEditionGASimple::isInPayMonth(const FicheGA& about) const
{
    const Periode jours = about.periode.debut != 0 ? about.periode : periode();
    return !about.paie && EstDansMoisDePaie(jours.debut, jours.fin);
}

// Whoever has a row in each place where he was paid is one employee.
double TObjetEditionGASimple::effectifDuTotal() const
{
    const Colonne& shown = colonnes.front();
    std::set<int> employees;
    for (const auto& [codes, employee] : comptes_) {
        if (std::equal(codes.begin(), codes.begin() + shown.niveau, shown.ligne.codes.begin()))
            employees.insert(employee);
    }
    return double(employees.size());
}

// Of the group of the column, or of the innermost that its employee is in.
std::optional<ValeurGA> TObjetEditionGASimple::valeurDeLEdition(const ColonneGA& colonne)
{
    using namespace GroupeGA;
    if (!colonne.champ || colonnes.empty())
        return std::nullopt;
    const Colonne& shown = colonnes.front();
    const QStringList& codes = shown.ligne.codes;
    qsizetype depth = std::ssize(niveaux);
    while (depth > 0 && !niveaux[depth - 1].Rupture && !niveaux[depth - 1].Total)
        --depth;
    const bool grouped = shown.isSalarie() && depth > 0;
    const GroupeTotal groupe =
        grouped ? GroupeTotal{niveaux[depth - 1].No, codes[depth - 1]} : shown.groupe;
    switch (colonne.champ->CR_Groupe) {
    case Textes:
        return ValeurGA{0, colonne.titre};
    case Totaux:
        return ValeurGA{0, shown.isSalarie() ? QString() : entete()};
    case Ruptures:
        return ValeurGA{0, colonne.champ->CR_Numero == codeDeRupture ? groupe.code.trimmed()
                           : groupe.code.isEmpty()                   ? QString()
                                                                     : LibelleDuGroupe(groupe)};
    case Effectifs: {
        if (!shown.isSalarie())
            return ValeurGA{effectifDuTotal()};
        std::set<int> employees; // one may have a line in each place where he was
        for (const LigneSelection& ligne : lignes) {
            if (std::equal(codes.begin(), codes.begin() + depth, ligne.codes.begin()))
                employees.insert(ligne.salarie.SA_No_Salarie);
        }
        return ValeurGA{double(employees.size())};
    }
    default:
        return std::nullopt;
    }
}

TObjetEditionGASimple::Valeur TObjetEditionGASimple::valeurDe(const ColonneGA& colonne,
                                                              std::span<const ColonneGA> citables)
{
    if (colonne.champ) {
        const std::optional<ValeurGA> about = valeurDeLEdition(colonne);
        return Valeur::de(about ? *about : valeurDuChamp(*colonne.champ, colonne.options));
    }
    Valeur valeur;
    const auto terme = [&](const QString& texte) -> std::optional<double> {
        if (texte.startsWith(u'&')) {
            OptionsGA options;
            options.setCode(texte.mid(1).trimmed());
            const ValeurGA lue = valeurDuChamp(valueOfConstant(), options);
            return lue.inconnue ? std::nullopt : std::optional(lue.nombre);
        }
        // An expression may name the columns that are read from the payslip, and no other.
        const auto citee = std::ranges::find(citables, texte.mid(1).toInt(), &ColonneGA::numero);
        if (citee == citables.end() || !citee->champ)
            return std::nullopt;
        const auto rang = std::size_t(citee - citables.begin());
        const bool read = citables.data() == liste_->colonnes.data() && rang < valeurs_.size();
        const ValeurGA lue = read ? valeurs_[rang].lue : valeurDe(*citee, citables).lue;
        return lue.inconnue ? std::nullopt : std::optional(lue.nombre);
    };
    const std::optional<double> resultat = compute(colonne.calcul, terme);
    valeur.vide = !resultat;
    valeur.lue.nombre = sansBruit(resultat.value_or(0));
    return valeur;
}

// Blank on a total, but for what is about the print.
TObjetEditionGASimple::Valeur TObjetEditionGASimple::valeurDuCadre(const ColonneGA& champ)
{
    const bool employee = !colonnes.empty() && colonnes.front().isSalarie();
    if (!employee && !valeurDeLEdition(champ)) {
        Valeur blank;
        blank.vide = true;
        return blank;
    }
    const auto rang = std::size_t(&champ - champsDuCadre_.data());
    const auto next = debutsDuCadre_.upper_bound(rang);
    const std::size_t first = next == debutsDuCadre_.begin() ? 0 : *std::prev(next);
    const std::size_t last = next == debutsDuCadre_.end() ? champsDuCadre_.size() : *next;
    return valeurDe(champ, std::span(champsDuCadre_).subspan(first, last - first));
}

bool TObjetEditionGASimple::differsByLine(const F_CRT& champ, const OptionsGA& options)
{
    const FicheGA& about = fiche();
    if (champDesigne(champ, options, about) || champDeLaFiche(champ, about) ||
        (champ.CR_Groupe == GroupeGA::Rubriques && options.occurrence() == 0) ||
        (champ.CR_Groupe == GroupeGA::Constantes && options.code().trimmed().isEmpty()))
        return true;
    if (hasPeriode(champ) || isSolde(champ))
        return options.periode == OptionsGA::Aucune && (about.periode.debut != 0 || about.paie);
    return champ.CR_Historique != 0 && options.occurrence() == 0 && about.jour != 0;
}

bool TObjetEditionGASimple::differsByLine(const ColonneGA& colonne)
{
    return anyField(colonne, [this](const F_CRT& champ, const OptionsGA& options) {
        return differsByLine(champ, options);
    });
}

void TObjetEditionGASimple::readValeurs()
{
    Colonne& colonne = colonnes.front();
    // Lines of no group have no total that would have ended them.
    if (std::exchange(groupe_, fiche().groupe) != fiche().groupe)
        sommes_.clear();
    valeurs_.clear();
    sommes_.resize(liste_->colonnes.size());
    // Among the employee's lines.
    const auto isFirstOf = [this](int FicheGA::*sort) {
        const auto earlier = std::span(fiches_).first(std::min(rang_, fiches_.size()));
        return std::ranges::none_of(
            earlier, [&](const FicheGA& each) { return each.*sort == fiche().*sort; });
    };
    for (const ColonneGA& chaque : liste_->colonnes) {
        const int rang = int(valeurs_.size()) + 1;
        Valeur valeur;
        if (colonne.isSalarie()) {
            valeur = valeurDe(chaque);
            // A total is that of the lines as they are printed.
            if (!chaque.champ)
                valeur.lue.nombre = ArrondiDecimales(chaque.decimales, valeur.lue.nombre);
        } else if (chaque.isNombre()) {
            const auto total = totalDe(*liste_, valeurs_.size(), [&](std::size_t autre) {
                return sansBruit(totaux.ValeurElement(colonne.groupe, cleDe(int(autre) + 1)));
            });
            valeur.vide = !total || sansTotal_.contains(chaque.numero);
            valeur.lue.nombre = total.value_or(0);
        } else if (chaque.champ && nameFiche(*chaque.champ))
            valeur = valeurDe(chaque);
        valeurs_.push_back(valeur);
        if (valeur.lue.estUneDate ||
            (chaque.champ && isSolde(*chaque.champ) && !isInPayMonth(fiche())))
            sansTotal_.insert(chaque.numero);
        if (!chaque.total || valeur.lue.estUneDate)
            continue;
        // A total has no line of an employee to tell it by.
        const bool differs =
            colonne.isSalarie() ? differsByLine(chaque) : !communes_.contains(chaque.numero);
        if (colonne.isSalarie()) {
            if (!differs)
                communes_.insert(chaque.numero);
            if (differs || isFirstOf(&FicheGA::cle))
                OBJETEDI_ConstruitCleTri(colonne, cleDe(rang), valeur.lue.nombre);
            if (!differs && isFirstOf(&FicheGA::groupe))
                OBJETEDI_ConstruitCleTri(colonne, cleDuGroupe(rang), valeur.lue.nombre);
        }
        if (!differs)
            sommes_[rang - 1] = colonne.isSalarie()
                                    ? valeur.lue.nombre
                                    : totaux.ValeurElement(colonne.groupe, cleDuGroupe(rang));
        else if (fiche().compte)
            sommes_[rang - 1] += valeur.lue.nombre;
    }
}

std::vector<QString> TObjetEditionGASimple::textesDeLaLigne(std::size_t rang)
{
    constexpr int tableOuiNon = 7604;
    rang_ = rang;
    readValeurs();
    std::vector<QString> textes;
    for (std::size_t rang = 0; rang < valeurs_.size(); ++rang) {
        const ColonneGA& colonne = liste_->colonnes[rang];
        const auto& [lue, jour, vide] = valeurs_[rang];
        const auto type =
            colonne.champ ? TypeValeurGA(colonne.champ->CR_Type) : TypeValeurGA::Double;
        const int choice = int(lue.nombre) + 1;
        textes.push_back(vide                         ? QString()
                         : lue.estUneDate             ? FormateDate(jour)
                         : colonne.isMontant()        ? formatAmount(lue.nombre, colonne.decimales)
                         : colonne.isNombre()         ? QString::number(lue.nombre)
                         : type == TypeValeurGA::Date ? FormateDate(jour)
                         : type == TypeValeurGA::Booleen ? LibelleCodeTable(tableOuiNon, choice)
                         : type == TypeValeurGA::Ensemble
                             ? LibelleCodeTable(colonne.champ->CR_Table, choice)
                             : lue.texte);
    }
    return textes;
}

std::optional<double> TObjetEditionGASimple::totalDuGroupe(std::size_t rang) const
{
    if (sansTotal_.contains(liste_->colonnes[rang].numero))
        return std::nullopt;
    return totalDe(*liste_, rang, [this](std::size_t autre) {
        return autre < sommes_.size() ? sansBruit(sommes_[autre]) : 0;
    });
}

LigneDeTableau TObjetEditionGASimple::totalDuTableau()
{
    LigneDeTableau ligne{.total = true};
    QString caption =
        groupe_ != 0 ? libelleDuGroupe(groupe_) : programText(u"GATOT").arg(QString()).trimmed();
    for (std::size_t rang = 0; rang < liste_->colonnes.size(); ++rang) {
        const ColonneGA& colonne = liste_->colonnes[rang];
        const std::optional<double> total = totalDuGroupe(rang);
        ligne.textes.push_back(!colonne.total        ? std::exchange(caption, {})
                               : !total              ? QString()
                               : colonne.isMontant() ? formatAmount(*total, colonne.decimales)
                                                     : QString::number(*total));
    }
    sommes_.clear();
    return ligne;
}

std::vector<LigneDeTableau> TObjetEditionGASimple::tableauDe(RecordNumber employe, Periode jours)
{
    tableau_.clear();
    if (!found(readRecord(salarie, employe)))
        return {};
    avecImpression = avecTotaux = false;
    traitement.unique = true;
    modePeriode = ModePeriode::Dates;
    setPeriode(jours);
    execute();
    return std::move(tableau_);
}

} // namespace ravo
