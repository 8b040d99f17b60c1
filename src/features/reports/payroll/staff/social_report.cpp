#include "features/reports/payroll/staff/social_report.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/indicators/indicators.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

namespace {

using namespace FormuleIndicateur;
constexpr Byte imprimable = 1;

// The cells of the two years, and where their totals are filed.
enum Cellule { Annee = 142, AnneeComparee = 144 };
constexpr std::array annees{Annee, AnneeComparee};

QString numberOf(const F_BIL& indicateur)
{
    return QString::number(indicateur.IB_Code.text().trimmed().toInt());
}

QStringList placeOf(const F_BILCUM& cumul)
{
    return {cumul.ET_Etablissement, cumul.OR_Departement, cumul.OR_Service, cumul.OR_Unite,
            cumul.OR_Categorie};
}

// Reads an expression from left to right.
class Lecteur {
public:
    Lecteur(const QString& text, const ValeursIndicateurs& values,
            const std::function<double(const QString&)>& constant)
        : text_(text), values_(values), constant_(constant)
    {
    }

    double evaluate()
    {
        double sum = 0;
        QChar pending;
        while (at_ < text_.size()) {
            const QChar next = text_[at_];
            if (next == u' ') {
                ++at_;
                continue;
            }
            if (QStringView(u"*+-/").contains(next)) {
                pending = next;
                ++at_;
                continue;
            }
            const std::optional<double> operand = readOperand();
            if (!operand || (pending == u'/' && *operand == 0))
                return 0;
            sum = pending == u'*'   ? sum * *operand
                  : pending == u'+' ? sum + *operand
                  : pending == u'-' ? sum - *operand
                  : pending == u'/' ? sum / *operand
                                    : *operand;
        }
        return sum;
    }

private:
    template <typename Accepts>
    QString take(const Accepts& accepts)
    {
        const qsizetype from = at_;
        while (at_ < text_.size() && accepts(text_[at_]))
            ++at_;
        return text_.mid(from, at_ - from);
    }

    static bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }
    static bool isLetter(QChar c) { return c >= u'A' && c <= u'Z'; }

    std::optional<double> readOperand()
    {
        const QChar first = text_[at_];
        if (first == u'#') {
            ++at_;
            return readIndicators();
        }
        if (first == u'&') {
            ++at_;
            if (at_ >= text_.size() || !isLetter(text_[at_]))
                return std::nullopt;
            return constant_(take([](QChar c) { return isLetter(c) || isDigit(c) || c == u'_'; }));
        }
        const QString number = take([](QChar c) { return isDigit(c) || c == u'.' || c == u','; });
        if (number.isEmpty())
            return std::nullopt;
        bool valid = false;
        const double value = QString(number).replace(u',', u'.').toDouble(&valid);
        if (!valid)
            bip_erreur();
        return value;
    }

    std::optional<double> readIndicators()
    {
        const QString first = take(isDigit).left(4);
        if (first.isEmpty() || first.startsWith(u'0'))
            return std::nullopt;
        auto value = values_.lower_bound(first);
        if (value == values_.end())
            return 0;
        if (at_ >= text_.size() || text_[at_] != u':')
            return value->first == first ? value->second : 0;
        ++at_;
        const QString last = take(isDigit).left(4);
        double sum = 0;
        for (; value != values_.end() && value->first <= last; ++value)
            sum += value->second;
        return sum;
    }

    const QString text_;
    const ValeursIndicateurs& values_;
    const std::function<double(const QString&)>& constant_;
    qsizetype at_ = 0;
};

} // namespace

double evaluateExpressionBilan(const QString& expression, const ValeursIndicateurs& valeurs,
                               const std::function<double(const QString& code)>& constante)
{
    return Lecteur(expression, valeurs, constante).evaluate();
}

void TObjetEditionBilanSocial::CreeEnvironnement()
{
    TObjetEditionGA::CreeEnvironnement();
    ecranDeSuivi = ecranBilanSocial;
    detail = false;
    avecTotaux = avecTotalGeneral = true;
    modePeriode = ModePeriode::Dates;
    setPeriode(anneeDePaie(0));
    TRIS_RazCriteres(traitement.criteres());
    TRIS_InsereCritere(traitement.criteres(), GenreCritere::Categorie, 1, true, true);
}

void TObjetEditionBilanSocial::EnregistreGestionnaires()
{
    TObjetEditionGA::EnregistreGestionnaires();
    const auto year = [](int ago) { return libelleDePeriode(anneeDePaie(ago)); };
    bindComputed("annee", [=, this] { return year(exercice); });
    bindComputed("moisManquants", [this] { return moisManquants_; });
    bindComputed("anneeComparee", [=, this] {
        return exerciceCompare == sansExercice ? QString() : year(exerciceCompare);
    });
}

Lancement TObjetEditionBilanSocial::LanceImpression()
{
    if (TObjetEditionGA::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    constexpr int messageSansIndicateur = 5818;
    if (!hasRecord(SPREMIERE(indicateur_, 1))) {
        tell(messageSansIndicateur);
        return Lancement::Arret;
    }
    if (exerciceCompare == exercice)
        exerciceCompare = sansExercice;
    masque = exerciceCompare == sansExercice ? "BILANSOC1" : "BILANSOC2";
    return Lancement::Continue;
}

// --- What was counted

bool TObjetEditionBilanSocial::isInYear(const F_BILCUM& cumul, int colonne) const
{
    const int ago = colonne == Annee ? exercice : exerciceCompare;
    if (ago == sansExercice)
        return false;
    const Periode year = anneeDePaie(ago);
    return !isBefore(cumul.BC_DateDebut, year.debut) && !isBefore(year.fin, cumul.BC_DateDebut);
}

std::vector<F_BILCUM> TObjetEditionBilanSocial::cumulsDe(int salarie)
{
    std::vector<F_BILCUM> found;
    const auto cumuls = apart_.add<F_BILCUM>();
    PrepareCleCumulBilan(*cumuls, salarie, {}, 0);
    for (const F_BILCUM& cumul : recordsOf(cumuls, 1, &F_BILCUM::SA_No_Salarie)) {
        if (isInYear(cumul, Annee) || isInYear(cumul, AnneeComparee))
            found.push_back(cumul);
    }
    return found;
}

// An employee has a row for each group in which he was counted.
void TObjetEditionBilanSocial::addLignes(const LigneSelection& modele,
                                         const std::vector<F_BILCUM>& cumuls)
{
    std::map<QStringList, F_SAL> groups;
    if (cumuls.empty())
        groups[{}] = modele.salarie;
    Releve releve{modele.salarie.SA_No_Salarie};
    LigneSelection place = modele;
    for (const F_BILCUM& cumul : cumuls) {
        takeAffectation(place.salarie, cumul);
        QStringList codes;
        for (const Critere& critere : criteresDe(traitement.criteres()))
            codes << CodeDuNiveau(place, critere.No);
        groups[codes] = place.salarie;
        releve.comptes.push_back({place, cumul});
    }
    for (const auto& [codes, salarie] : groups) {
        LigneSelection& ligne = lignes.emplace_back(modele);
        ligne.rang = int(releves_.size());
        ligne.salarie = salarie;
    }
    releves_.push_back(std::move(releve));
}

void TObjetEditionBilanSocial::AvantTri()
{
    indicateurs_.clear();
    releves_.clear();
    QStringList manquants;
    for (const int ago : {exerciceCompare, exercice}) {
        if (ago == sansExercice)
            continue;
        for (const DayNumber mois : moisSansIndicateurs(anneeDePaie(ago)))
            manquants << nomDuMois({mois, mois});
    }
    moisManquants_ =
        manquants.isEmpty() ? QString() : programText(u"BILMOI").arg(manquants.join(", "));
    for (const F_BIL& indicateur : records(indicateur_, 1))
        indicateurs_.push_back(indicateur);
    for (const LigneSelection& ligne : std::exchange(lignes, {}))
        addLignes(ligne, cumulsDe(ligne.salarie.SA_No_Salarie));

    // What was typed for the company goes to the groups that it names. Whatever names none counts
    // in the total alone.
    const int outermost = criteresDe(traitement.criteres()).front().No;
    std::vector<F_BILCUM> ofGroups;
    std::vector<F_BILCUM> ofCompany;
    for (const F_BILCUM& cumul : cumulsDe(0)) {
        LigneSelection place;
        takeAffectation(place.salarie, cumul);
        if (placeOf(cumul).join(QString()).isEmpty())
            ofCompany.push_back(cumul);
        else if (!CodeDuNiveau(place, outermost).isEmpty())
            ofGroups.push_back(cumul);
    }
    if (!ofGroups.empty())
        addLignes({}, ofGroups);
    for (const F_BIL& indicateur : indicateurs_) {
        for (const int colonne : annees) {
            if (indicateur.IB_Formule == Societe)
                totaux.OBJETEDI_CumuleTotal({}, {{numberOf(indicateur).toInt()}, colonne},
                                            valeurBrute(indicateur, ofCompany, colonne));
        }
    }
}

double TObjetEditionBilanSocial::valeurBrute(const F_BIL& indicateur,
                                             const std::vector<F_BILCUM>& cumuls, int colonne) const
{
    double sum = 0;
    double last = 0;
    for (const F_BILCUM& cumul : cumuls) {
        if (cumul.IB_Code != indicateur.IB_Code || !isInYear(cumul, colonne))
            continue;
        sum += cumul.BC_CalculValeur;
        last = cumul.BC_CalculIndicateur;
    }
    switch (indicateur.IB_Formule) {
    case Effectif:
        return last;
    case EffectifPaye:
        return sum == 0 ? 0 : last;
    case Titre:
        return 0;
    default:
        return sum;
    }
}

void TObjetEditionBilanSocial::ApresLigne(Colonne& colonne)
{
    Releve& releve = releves_[colonne.ligne.rang];
    // Whoever was in two groups counts once in the one that holds both, and in the total.
    for (qsizetype depth = 0; depth <= std::ssize(niveaux); ++depth) {
        const QStringList groupe = colonne.ligne.codes.first(depth);
        if (!releve.totalises.insert(groupe).second)
            continue;
        std::vector<F_BILCUM> cumuls;
        for (const Compte& compte : releve.comptes) {
            const auto isThere = [&](qsizetype level) {
                return CodeDuNiveau(compte.lieu, niveaux[level].No) == groupe[level];
            };
            if (std::ranges::all_of(std::views::iota(qsizetype(0), depth), isThere))
                cumuls.push_back(compte.cumul);
        }
        const GroupeTotal total =
            depth == 0 ? GroupeTotal() : GroupeTotal{niveaux[depth - 1].No, groupe.back()};
        for (const F_BIL& indicateur : indicateurs_) {
            if ((indicateur.IB_Formule == Societe) != (releve.salarie == 0))
                continue;
            for (const int annee : annees) {
                const double valeur = valeurBrute(indicateur, cumuls, annee);
                if (valeur != 0)
                    totaux.OBJETEDI_CumuleTotal(total, {{numberOf(indicateur).toInt()}, annee},
                                                valeur);
            }
        }
    }
}

// --- The lines

bool TObjetEditionBilanSocial::FicheSuivante(bool premiere)
{
    if (!hasRecord(premiere ? SPREMIERE(indicateur_, 1) : SAVANCER(indicateur_, 1)))
        return false;
    variante = !indicateur_->IB_Souligne;
    return true;
}

void TObjetEditionBilanSocial::BlocsFiche(Blocs& blocs)
{
    if (indicateur_->IB_Imprimable == imprimable)
        TObjetEditionGA::BlocsFiche(blocs);
}

// An expression knows the indicators down to its own, before their expressions.
double TObjetEditionBilanSocial::valeurIndicateur(const CelluleEdition& cellule)
{
    const auto stored = [&](const F_BIL& indicateur) {
        return totaux.ValeurElement(cellule.colonne.groupe,
                                    {{numberOf(indicateur).toInt()}, cellule.type});
    };
    const QString expression = indicateur_->IB_Expression;
    if (expression.isEmpty())
        return stored(*indicateur_);
    ValeursIndicateurs known;
    for (const F_BIL& indicateur : indicateurs_) {
        if (indicateur.IB_Formule != Titre)
            known[numberOf(indicateur)] = stored(indicateur);
        if (indicateur.IB_Code == indicateur_->IB_Code)
            break;
    }
    return evaluateExpressionBilan(expression, known, [this](const QString& code) {
        return CALCCST_CalculConstanteParCode(evaluation(), nullptr, code, 0);
    });
}

double TObjetEditionBilanSocial::ValeurRubriqueLigne(const CelluleEdition& cellule)
{
    return valeurIndicateur(cellule);
}

double TObjetEditionBilanSocial::ValeurRubrique(const CelluleEdition& cellule)
{
    return valeurIndicateur(cellule);
}

Answer TObjetEditionBilanSocial::printCellule(FieldCall& call)
{
    const int formule = indicateur_->IB_Formule;
    if (formule == Titre)
        return Answer::No;
    TObjetEditionGA::printCellule(call);
    // People are counted; those of a part-time count may be fractions.
    const double valeur = call.value.number();
    if ((formule == Effectif || formule == EffectifPaye) && valeur == std::floor(valeur))
        call.field.Decimales = 0;
    return Answer::Yes;
}

const AtStartUp atStartUp([] {
    registerReport(
        {.numero = 219,
         .travaux = {Travail::Indicateurs, Travail::Bulletins, Travail::LectureDuPlan}},
        {GenreEdition::BilanSocial, 5408, 0, "BILANSOC1", fabriqueDe<TObjetEditionBilanSocial>});
});

} // namespace ravo
