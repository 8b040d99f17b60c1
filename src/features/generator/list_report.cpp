#include "features/generator/list_report.h"

#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CST.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/employees/period_value.h"
#include "core/payroll/employees/stays.h"
#include "core/report-objects/counted_payslips.h"
#include "core/runtime/calendar.h"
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
