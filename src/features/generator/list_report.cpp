#include "features/generator/list_report.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CST.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/employees/period_value.h"
#include "core/payroll/letters/employee_entities.h"
#include "core/report-objects/counted_payslips.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "features/generator/documents.h"
#include "features/generator/template_files.h"

namespace ravo {

namespace {

constexpr int messageListeAbsente = 7610;
constexpr int messageIllisible = 7615;
constexpr int messageDocumentAbsent = 7628;
constexpr int messageSujetsAbsents = 7630;
constexpr int messageSoldes = 7631;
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

// The mask has an amount for every constant.
void printAsDate(DescripteurChamp& field)
{
    field.TypeChamp = FieldKind::Date;
    field.FormatS = int(DispositionDate::JJ_MM_AAAA);
    field.LG = std::max(field.LG, 10);
}

} // namespace

int genreDeLaListe(const FETATS& etat)
{
    const bool byFund = LigneGA(int(etat.ET_Type)) == LigneGA::Rubrique && etat.ET_ParCaisse != 0;
    return byFund ? GenreEdition::ListeRubriquesCaissesGA : GenreEdition::ListeGA - etat.ET_Type;
}

void TObjetEditionGASimple::Initialise()
{
    etat_ = etatDuCatalogue(sousGenre);
    if (!etat_)
        return;
    nom_ = etat_->ET_Nom;
    titre = etat_->ET_Titre;
    liste_ = loadListe(*etat_);
}

std::optional<ListeGA> TObjetEditionGASimple::loadListe(const FETATS& etat)
{
    std::optional<ListeGA> liste = GAEDITE_ChargeListe(etat.ET_Nom);
    if (liste) {
        liste->ligne = LigneGA(int(etat.ET_Type));
        liste->lignesAvant = etat.ET_LignesAvant;
        liste->lignesEntre = etat.ET_LignesEntre;
        liste->sansTitres = etat.ET_SansTitres;
        liste->totalEncadre = etat.ET_TotalEncadre;
    }
    return liste;
}

CadreGA TObjetEditionGASimple::documentsAutour()
{
    champsDuCadre_.clear();
    debutsDuCadre_.clear();
    pied_.clear();
    CadreGA cadre;
    double end = 0;
    const auto document = [this](const QString& nom, double& hauteur) {
        debutsDuCadre_.insert(champsDuCadre_.size());
        if (nom.trimmed().isEmpty())
            return QString();
        const QString masque = masqueAutourDUneListe(nom.trimmed(), champsDuCadre_, hauteur);
        if (masque.isEmpty())
            manque_ = nom.trimmed();
        return masque;
    };
    cadre.entete = document(etat_->ET_Entete, cadre.hauteur);
    debutDuPied_ = champsDuCadre_.size();
    cadre.pied = document(etat_->ET_Pied, cadre.hauteur);
    pied_.resize(champsDuCadre_.size() - debutDuPied_);
    cadre.fin = document(etat_->ET_Fin, end);
    return cadre;
}

QString TObjetEditionGASimple::buildMasque()
{
    return GA_ConstruitMasque(*liste_, titre, documentsAutour());
}

void TObjetEditionGASimple::CreeEnvironnement()
{
    TObjetEditionPaiements::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
    avecTotaux = avecTotalGeneral = true;
    // Only those who were paid have lines, and a payslip counts in the place where they were.
    const LigneGA ligne = liste_ ? liste_->ligne : LigneGA::Salarie;
    selectionParPeriode =
        ligne == LigneGA::Rubrique || ligne == LigneGA::Constante || ligne == LigneGA::Bulletin;
    // Whoever has left was paid what was left of his leave.
    avecPartis = !liste_ || std::ranges::none_of(liste_->colonnes, [](const ColonneGA& colonne) {
        return colonne.champ && isSolde(*colonne.champ);
    });
}

void TObjetEditionGASimple::EnregistreGestionnaires()
{
    TObjetEditionPaiements::EnregistreGestionnaires();
    bind("seulementPayes", seulementPayes);
    bind("avecPartis", avecPartis);
    bindComputed("nonCalcules", [this] { return missingPay(); });
    visibleIf(champNonCalcules, [this] { return !missingPay().isEmpty(); });
    // The levels say it of a list whose lines are the payslips'.
    bindComputed("manquants", [this] {
        if (!manquants_)
            manquants_ = selectionParPeriode ? QString() : missingPay();
        return *manquants_;
    });
    bindComputed("entete", [this] { return entete(); });
    bindComputed("groupe", [this] { return libelleDuGroupe(groupe_); });
    onField(debutDePageGA, [this](FieldCall&) {
        for (std::size_t rang = 0; rang < pied_.size(); ++rang)
            pied_[rang] = valeurDuCadre(champsDuCadre_[debutDuPied_ + rang]);
        return Answer::Yes;
    });
    onField(champCalculeGA, [this](FieldCall& call) {
        const auto rang = std::size_t(call.field.NomDonnee.mid(1).toInt()) - 1;
        const bool employee = !colonnes.empty() && colonnes.front().isSalarie();
        const auto show = [&](const Valeur& valeur) {
            if (valeur.lue.estUneDate)
                printAsDate(call.field);
            return yesIf(!valeur.vide);
        };
        if (call.field.NomDonnee.startsWith(u'h'))
            return show(valeurDuCadre_);
        if (etat == Etat::TotauxGroupe)
            return yesIf(rang >= valeurs_.size() || totalDuGroupe(rang));
        return rang < valeurs_.size() ? show(valeurs_[rang]) : yesIf(!employee);
    });
    onField(champTravail, [this](FieldCall&) {
        sommes_.clear();
        for (std::size_t rang = 0; rang < fiches_.size(); ++rang) {
            tableau_.push_back({textesDeLaLigne(rang)});
            const bool last = rang + 1 == fiches_.size() || fiches_[rang + 1].groupe != groupe_;
            const bool totalled = liste_->totalParFiche() ? groupe_ != 0 : fiches_.size() > 1;
            if (last && totalled && liste_->hasTotals())
                tableau_.push_back(totalDuTableau());
        }
        return Answer::Yes;
    });
}

bool TObjetEditionGASimple::ValideEvenement(const F_SAL& candidat, bool force)
{
    const auto hasLeft = [&] {
        const auto personnel = apart_.add<F_RENSSAL>();
        PrepareCleFichePersonnel(*personnel, candidat.SA_No_Salarie);
        return found(SCHERCHER(personnel, 1)) && estParti(personnel);
    };
    return TObjetEditionPaiements::ValideEvenement(candidat, force) &&
           (avecPartis || force || !hasLeft()) &&
           (!seulementPayes || !paies_.bulletins(candidat, {.periode = periode()}).empty());
}

Lancement TObjetEditionGASimple::LanceImpression()
{
    if (TObjetEditionPaiements::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    const bool sound = liste_ && !liste_->colonnes.empty();
    manque_.clear();
    masque = sound && avecImpression ? buildMasque() : QString();
    const bool isList = !etat_ || etat_->ET_Genre == GenreDocumentGA::Liste;
    if (!manque_.isEmpty())
        tell(messageDocumentAbsent, manque_);
    else if (masque.isEmpty() && (!sound || avecImpression))
        tell(isList ? messageListeAbsente : messageIllisible, titre);
    else {
        tellSujetsAbsents();
        return tellSoldes() ? Lancement::Continue : Lancement::Arret;
    }
    return Lancement::Arret;
}

// Of another month they are not known, and a list of nothing else is not printed.
bool TObjetEditionGASimple::tellSoldes()
{
    if (isInPayMonth({}))
        return true;
    QStringList soldes;
    bool others = false;
    for (const auto* colonnes :
         {&std::as_const(liste_->colonnes), &std::as_const(champsDuCadre_)}) {
        for (const ColonneGA& colonne : *colonnes) {
            if (!colonne.champ || !isSolde(*colonne.champ))
                others |= colonne.isNombre();
            else
                soldes << (colonne.titre.isEmpty() ? colonne.champ->CR_Titre : colonne.titre);
        }
    }
    if (!soldes.isEmpty())
        tell(messageSoldes, soldes.join(", "));
    return soldes.isEmpty() || others;
}

// Every company prints the same documents, and what it lacks prints as 0.
void TObjetEditionGASimple::tellSujetsAbsents()
{
    QStringList absents, sansValeur;
    const auto constante = [&](const QString& code, const OptionsGA& options) {
        if (code.isEmpty() || absents.contains(code) || sansValeur.contains(code))
            return;
        const std::optional<F_CST> known = readConstante(code);
        const Periode jours = joursDe(options);
        if (!known)
            absents << code;
        else if (!EstDansMoisDePaie(jours.debut, jours.fin) && carriesTotals(*known))
            sansValeur << code;
    };
    const auto rubrique = [&](int numero) {
        const auto items = apart_.add<F_RUB>();
        PrepareCleRubrique(*items, numero);
        const QString code = QString::number(numero);
        if (numero != 0 && !absents.contains(code) && !found(SCHERCHER(items, 2)))
            absents << code;
    };
    for (const auto* colonnes :
         {&std::as_const(liste_->colonnes), &std::as_const(champsDuCadre_)}) {
        for (const ColonneGA& colonne : *colonnes) {
            if (!colonne.champ)
                compute(colonne.calcul, [&](const QString& terme) -> std::optional<double> {
                    if (terme.startsWith(u'&'))
                        constante(terme.mid(1).trimmed(), {});
                    return 1;
                });
            else if (colonne.champ->CR_Groupe == GroupeGA::Constantes)
                constante(colonne.options.code().trimmed(), colonne.options);
            else if (colonne.champ->CR_Groupe == GroupeGA::Rubriques)
                rubrique(colonne.options.occurrence());
        }
    }
    if (!absents.isEmpty())
        tell(messageSujetsAbsents, absents.join(", "));
    if (!sansValeur.isEmpty())
        tell(messageConstanteSansPeriode, sansValeur.join(", "));
}

namespace {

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

QString TObjetEditionGASimple::missingPay()
{
    return showsOpenMonth() ? nonCalcules(traitement, salarie->SA_No_Salarie, selectionManuelle)
                            : QString();
}

void TObjetEditionGASimple::PrepareSelection()
{
    TObjetEditionPaiements::PrepareSelection();
    totalisees_.clear();
    comptes_.clear();
    communes_.clear();
    sansTotal_.clear();
    cumuls_.clear();
    manquants_.reset();
    anneesAvant_ = anneesImprimees();
    for (const F_CST& constante : records(apart_.add<F_CST>(), 1)) {
        if (constante.CT_TypeCst == ConstanteCumul && constante.CT_NoOrdre == 0)
            cumuls_[constante.CT_Code.text().trimmed()] = constante.CT_Operande1;
    }
}

// A total goes on down the page, unless the selection asks for another.
void TObjetEditionGASimple::AvantTri()
{
    TObjetEditionPaiements::AvantTri();
    if (!SelectionGAActive())
        return;
    const auto tris = selectionGACourante()->tris();
    auto& criteres = traitement.criteres().SE_Ventil;
    for (std::size_t rang = 0; rang < std::min(tris.size(), criteres.size()); ++rang)
        criteres[rang].Rupture = tris[rang].saut;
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

// --- The lines

// The column has its period by now.
void TObjetEditionGASimple::ApresLigne(Colonne& colonne)
{
    TObjetEditionPaiements::ApresLigne(colonne);
    // What he was paid in the place of this row. The open payslip is where he is now.
    FiltreAffectation here = askFor(colonne).filtre;
    if (here)
        here = [here, now = currentAssignment(*salarie)](const F_SAL& paye,
                                                         const F_HAFF& bulletin) {
            return here(paye, bulletin.HA_Date == 0 ? now : bulletin);
        };
    champs_.setEmployee(colonne.ligne.salarie, here);
    fiches_ = fichesDe(colonne);
    // The lines of no group come last, as an employee's net items do.
    constexpr int afterGroups = std::numeric_limits<int>::max();
    for (const FicheGA& chaque : fiches_)
        totalisees_.try_emplace({chaque.groupe == 0 ? afterGroups : chaque.groupe, chaque.cle},
                                chaque);
    if (!fiches_.empty())
        comptes_.emplace_back(colonne.ligne.codes, int(salarie->SA_No_Salarie));
}

bool TObjetEditionGASimple::FicheSuivante(bool premiere)
{
    TObjetEditionPaiements::FicheSuivante(premiere);
    if (premiere) {
        rang_ = 0;
        sommes_.clear();
        if (phase == Phase::Totaux) {
            // Those that were paid in the group.
            fiches_.clear();
            for (const auto& [cle, chaque] : totalisees_) {
                const auto filed = [&](int rang) {
                    return totaux.ValeurElement(colonnes.front().groupe,
                                                {{chaque.cle}, TypeValeur::Element, rang}) != 0;
                };
                if (chaque.cle == 0
                        ? fiches_.empty()
                        : std::ranges::any_of(std::views::iota(1, int(liste_->colonnes.size()) + 1),
                                              filed))
                    fiches_.push_back(chaque);
            }
        }
    } else if (!retenue) {
        // The values stay on the group that ends, for its total.
        ++rang_;
        retenue = groupe_ != 0 && liste_->hasTotals() &&
                  (rang_ >= fiches_.size() || fiches_[rang_].groupe != groupe_);
        if (retenue)
            return rang_ < fiches_.size();
    }
    if (rang_ >= fiches_.size())
        return false;
    readValeurs();
    return true;
}

void TObjetEditionGASimple::EtapeRazTotauxGroupe()
{
    TObjetEditionPaiements::EtapeRazTotauxGroupe();
    sommes_.clear();
}

void TObjetEditionGASimple::BlocsPremiereFiche(Blocs& blocs)
{
    if (liste_->totalParFiche() || (phase != Phase::Totaux && !liste_->nameSalarie()))
        TObjetEditionPaiements::BlocsPremiereFiche(blocs);
}

QString TObjetEditionGASimple::entete() const
{
    if (colonnes.empty())
        return {};
    const Colonne& shown = colonnes.front();
    const F_SAL& salarie = shown.ligne.salarie;
    if (shown.isSalarie())
        return (matriculeEtNom(salarie) + ' ' + salarie.SA_Prenom).trimmed();
    const QString name = matriculeEtNom(salarie).trimmed();
    return shown.genre == GenreColonne::Total ? programText(u"GATOTG")
                                              : programText(u"GATOT").arg(name);
}

ValeurImprimeeGA ValeurImprimeeGA::de(const ValeurGA& lue)
{
    return {.lue = lue,
            .jour = lue.estUneDate ? ConvertitNombreEnDate(lue.nombre).value_or(0)
                                   : DayNumber(lue.nombre),
            .vide = lue.inconnue};
}

ValueRef ValeurImprimeeGA::reference(const ColonneGA& colonne)
{
    if (lue.estUneDate)
        return jour;
    if (colonne.isNombre())
        return lue.nombre;
    switch (TypeValeurGA(colonne.champ->CR_Type)) {
    case TypeValeurGA::Date:
        return jour;
    case TypeValeurGA::Booleen:
    case TypeValeurGA::Ensemble:
        return lue.nombre;
    default:
        return lue.texte;
    }
}

ValueRef TObjetEditionGASimple::resolve(const DescripteurChamp& champ)
{
    // Around the list, a field is that of the page's first employee.
    const int autour = champ.NomDonnee.startsWith(u'h') ? champ.NomDonnee.mid(1).toInt() : 0;
    if (autour >= 1 && autour <= std::ssize(champsDuCadre_)) {
        const ColonneGA& champDuCadre = champsDuCadre_[autour - 1];
        const std::size_t auPied = autour - 1 - debutDuPied_;
        valeurDuCadre_ = auPied < pied_.size() ? pied_[auPied] : valeurDuCadre(champDuCadre);
        return valeurDuCadre_.reference(champDuCadre);
    }
    const bool effectif = champ.NomDonnee == u"effectif";
    const int rang = champ.NomDonnee.startsWith(u'c') ? champ.NomDonnee.mid(1).toInt() : 0;
    if ((rang == 0 && !effectif) || colonnes.empty())
        return TObjetEditionPaiements::resolve(champ);
    if (effectif) {
        montant_ = effectifDuTotal();
        return montant_;
    }
    if (std::size_t(rang) > valeurs_.size())
        return {};
    Valeur& valeur = valeurs_[rang - 1];
    const ColonneGA& colonne = liste_->colonnes[rang - 1];
    if (etat == Etat::TotauxGroupe) {
        montant_ = totalDuGroupe(std::size_t(rang) - 1).value_or(0);
        return montant_;
    }
    return valeur.reference(colonne);
}

} // namespace ravo
