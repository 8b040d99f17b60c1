#include "features/generator/list_lines.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_KES.h"
#include "core/forms/valeur.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "features/generator/list_bounds.h"
#include "features/generator/list_designer.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

namespace {

constexpr int tableTotaux = 5400; // by type of item
constexpr int champPresence = 200;

} // namespace

// --- Items

void TObjetEditionGARubriques::CreeEnvironnement()
{
    TObjetEditionGASimple::CreeEnvironnement();
    exclus.emplace();
    bind("filtre", filtre_);
}

bool TObjetEditionGARubriques::retient(const F_RUB& item) const
{
    if (exclus->contains(item.NoEnreg) || !ravo::isInBounds(*etat_, int(item.RU_Rubrique)) ||
        (etat_->ET_TypeRubrique != 0 && item.RU_type != etat_->ET_TypeRubrique))
        return false;
    const bool printed = item.RU_imprimable != NonImprimee;
    switch (filtre_) {
    case Filtre::Toutes:
        return true;
    case Filtre::Actives:
        return item.RU_activite;
    case Filtre::ActivesEtImprimees:
        return item.RU_activite && printed;
    case Filtre::DuBulletin:
        return printed;
    }
    return false;
}

void TObjetEditionGARubriques::PrepareSelection()
{
    TObjetEditionGASimple::PrepareSelection();
    rubriques_.clear();
    for (const F_RUB& item : records(rubrique, 1)) {
        if (retient(item))
            rubriques_.push_back(item);
    }
}

std::vector<FicheGA> TObjetEditionGARubriques::fichesDe(Colonne& colonne)
{
    std::set<int> paid;
    for (const auto& [cle, valeurs] : rubriquesDe(colonne).lignes()) {
        // A base or a rate alone pays nothing.
        if (valeurs[Element::Nombre] != 0 || valeurs[Element::MontantSalarial] != 0 ||
            valeurs[Element::MontantPatronal] != 0)
            paid.insert(cle.numero);
    }
    ChampGA presence;
    presence.groupe = GroupeGA::Rubriques;
    presence.numero = champPresence;
    std::vector<FicheGA> lines;
    for (const F_RUB& item : rubriques_) {
        const int code = item.RU_Rubrique;
        if (!lignesAZero && !paid.contains(code))
            continue;
        if (filtre_ == Filtre::DuBulletin) {
            OptionsGA options;
            options.setOccurrence(code);
            if (champs_.value(presence, options).nombre == 0)
                continue;
        }
        // Gains and contributions are positive; deductions and reliefs negative.
        const bool contribution = item.RU_type == RubriqueCotisation;
        lines.push_back({.cle = code,
                         .groupe = groupeDe(item),
                         .rubrique = code,
                         .signe = contribution != bool(item.RU_gain) ? 1.0 : -1.0,
                         .compte = item.RU_Formule != FormuleTotal &&
                                   item.RU_imprimable != Commentaire && !estDansUneAutre(item) &&
                                   sectionOf(item) == item.RU_type});
    }
    return lines;
}

bool TObjetEditionGARubriques::nameFiche(const F_CRT& champ)
{
    return champ.CR_Groupe == GroupeGA::Rubriques;
}

// What is paid or withheld after the contributions has no total of its own.
int TObjetEditionGARubriques::groupeDe(const F_RUB& item) const
{
    return item.RU_type == RubriqueNet ? 0 : int(item.RU_type);
}

QString TObjetEditionGARubriques::libelleDuGroupe(int groupe)
{
    return LibelleCodeTable(tableTotaux, groupe);
}

void TObjetEditionGARubriquesCaisses::PrepareSelection()
{
    TObjetEditionGARubriques::PrepareSelection();
    std::erase_if(rubriques_, [this](const F_RUB& item) {
        const int caisse = item.RU_Caisse;
        return item.RU_type != RubriqueCotisation ||
               (etat_->ET_AvecBornes &&
                (caisse < etat_->ET_PremiereCaisse || caisse > etat_->ET_DerniereCaisse));
    });
    std::ranges::stable_sort(rubriques_, {}, [](const F_RUB& item) { return int(item.RU_Caisse); });
}

int TObjetEditionGARubriquesCaisses::groupeDe(const F_RUB& item) const
{
    return item.RU_Caisse + 1;
}

QString TObjetEditionGARubriquesCaisses::libelleDuGroupe(int groupe)
{
    const auto caisse = apart_.add<F_KES>();
    PoseCleNumero(*caisse, groupe - 1);
    const bool known = groupe > 1 && found(SCHERCHER(caisse, 1));
    return programText(u"GATOT").arg(known ? caisse->KE_Intitule1.text() : programText(u"EDISCA"));
}

// --- Constants

void TObjetEditionGAConstantes::PrepareSelection()
{
    TObjetEditionGASimple::PrepareSelection();
    constantes_.clear();
    for (const F_CST& constante : records(apart_.add<F_CST>(), 1)) {
        if (constante.CT_TypeCst == ConstanteCumul && constante.CT_NoOrdre == 0 &&
            ravo::isInBounds(*etat_, constante.CT_Code.text().trimmed()))
            constantes_.push_back(constante);
    }
}

std::vector<FicheGA> TObjetEditionGAConstantes::fichesDe(Colonne& colonne)
{
    std::vector<FicheGA> lines;
    int rank = 0;
    for (const F_CST& constante : constantes_) {
        ++rank;
        if (lignesAZero || OBJETEDI_ValeurColonne(colonne, constante.CT_Operande1) != 0)
            lines.push_back({.cle = rank, .constante = constante.CT_Code.text()});
    }
    return lines;
}

bool TObjetEditionGAConstantes::nameFiche(const F_CRT& champ)
{
    return champ.CR_Groupe == GroupeGA::Constantes;
}

// --- Payslips

std::vector<FicheGA> TObjetEditionGAClotures::fichesDe(Colonne& colonne)
{
    std::vector<FicheGA> lines;
    for (const F_HAFF& bulletin : lecteurDePaie().bulletins(*salarie, askFor(colonne))) {
        if (bulletin.HA_Date != DateSansFin)
            lines.push_back({.paie = std::make_shared<PaieDuBulletin>(
                                 lecteurDePaie().paie(*salarie, bulletin))});
    }
    return lines;
}

std::optional<ValeurGA> TObjetEditionGAClotures::champDeLaFiche(const F_CRT& champ,
                                                                const FicheGA& fiche)
{
    if (champ.CR_Groupe != GroupeGA::Bulletins || !fiche.paie)
        return std::nullopt;
    F_HAFF bulletin = fiche.paie->bulletin;
    const ValueRef stored = HAFF_ResoutChamp(bulletin, champ.CR_Numero);
    return ValeurGA{stored.number(), stored.text()};
}

// --- Situations

std::vector<FicheGA> TObjetEditionGAHistoriques::fichesDe(Colonne& colonne)
{
    std::vector<const F_CRT*> kept;
    EnsembleHistoriques types;
    for (const ColonneGA& each : liste_->colonnes) {
        if (each.champ && each.champ->CR_Historique != 0 && each.options.occurrence() == 0) {
            kept.push_back(each.champ);
            types.set(each.champ->CR_Historique - 1);
        }
    }
    const auto valuesUntil = [&](DayNumber jour) {
        std::vector<ValeurGA> values;
        OptionsGA options;
        options.setOccurrence(jour);
        for (const F_CRT* champ : kept)
            values.push_back(champs_.value(champDe(*champ), options));
        return values;
    };
    readSalarie(LireSal::Fiche);
    std::vector<FicheGA> lines;
    for (const TPresenceSociete& presence : presencesDe(*TObjetEditionGA::fiche, colonne.periode)) {
        Periode jours{std::max(colonne.periode.debut, presence.DateDEmbauche.get()),
                      colonne.periode.fin};
        if (presence.DateDepart != 0)
            jours.fin = std::min(jours.fin, presence.DateDepart.get());
        // Whoever came back starts a line, though nothing may have changed.
        std::optional<std::vector<ValeurGA>> before;
        for (const DayNumber jour : finsDesValeurs(types, jours)) {
            const std::vector<ValeurGA> values = valuesUntil(jour);
            if (values != before)
                lines.push_back(
                    {.periode = {before ? DayNumber(lines.back().periode.fin + 1) : jours.debut,
                                 jour}});
            lines.back().periode.fin = lines.back().jour = jour;
            before = values;
        }
    }
    return lines;
}

// A change is dated on the last day of the values that it ended.
std::set<DayNumber> TObjetEditionGAHistoriques::finsDesValeurs(const EnsembleHistoriques& types,
                                                               const Periode& jours)
{
    std::set<DayNumber> ends{jours.fin};
    FileOwner apart;
    for (int type = 0; type < int(types.size()); ++type) {
        if (!types[type])
            continue;
        const ShortString<10> matricule = salarie->SA_Matricule;
        const RecordFile historique = HST_PrepareCle(apart, type, matricule, jours.debut);
        for (Status status = SCHERCHER(historique, 1); hasRecord(status);
             status = SAVANCER(historique, 1)) {
            const TeteHistorique& head = *historique.as<TeteHistorique>();
            if (head.SA_Matricule != matricule || head.Date > jours.fin)
                break;
            ends.insert(head.Date);
        }
    }
    return ends;
}

std::optional<ValeurGA> TObjetEditionGAHistoriques::champDeLaFiche(const F_CRT& champ,
                                                                   const FicheGA& fiche)
{
    constexpr int depuis = 81;
    if (champ.CR_Groupe != GroupeGA::Lignes)
        return std::nullopt;
    const Periode jours = fiche.periode;
    return ValeurGA{double(champ.CR_Numero == depuis ? jours.debut : jours.fin)};
}

// --- Events

void TObjetEditionGAEvenements::PrepareSelection()
{
    TObjetEditionGASimple::PrepareSelection();
    classement_ = classementDesEvenements(*etat_);
    cles_.clear();
    groupes_.clear();
    natures_.clear();
    for (const F_GHR& nature : records(apart_.add<F_GHR>(), 1)) {
        if (ravo::isInBounds(*etat_, nature.NE_Code.text().trimmed()))
            natures_[nature.NE_Code] = nature;
    }
}

std::vector<FicheGA> TObjetEditionGAEvenements::fichesDe(Colonne& colonne)
{
    // From 1.
    const auto rankOf = [](auto& known, const auto& each) {
        const auto place = std::ranges::find(known, each);
        if (place != known.end())
            return int(place - known.begin()) + 1;
        known.push_back(each);
        return int(known.size());
    };
    const auto nature = [this](const ShortString<4>& code) -> const F_GHR* {
        const auto known = natures_.find(code);
        return known == natures_.end() ? nullptr : &known->second;
    };
    std::vector<F_GHRSAL> events =
        evenementsFinissant(apart_.add<F_GHRSAL>(), salarie->SA_No_Salarie, colonne.periode);
    std::erase_if(events, [&](const F_GHRSAL& event) {
        const F_GHR* own = nature(event.NE_CodeNature);
        return isCancelled(event) || !own ||
               (classement_.parAxe() && classement_.groupeDe(event, *own).isEmpty());
    });
    evenements_ =
        lignesDEvenements(*evaluation().donnees, nature, events, colonne.periode, classement_);

    std::vector<FicheGA> lines;
    for (std::size_t rank = 0; rank < evenements_.size(); ++rank) {
        const LigneDEvenements& each = evenements_[rank];
        lines.push_back({.cle = rankOf(cles_, Cle{each.groupe, each.nature}),
                         .groupe = each.groupe.isEmpty() ? 0 : rankOf(groupes_, each.groupe),
                         .rang = int(rank)});
    }
    return lines;
}

std::optional<ValeurGA> TObjetEditionGAEvenements::champDeLaFiche(const F_CRT& champ,
                                                                  const FicheGA& fiche)
{
    enum Champ {
        Nature = 1,
        Intitule,
        Debut,
        Fin,
        Valeur,
        Motif,
        Commentaire,
        HeureDebut,
        HeureFin,
        PremiereAffectation, // its code, title and number, then the next
        DernierNumero = PremiereAffectation + 3 * TableTemps::NombreAffectations - 1
    };
    if (champ.CR_Groupe != GroupeGA::Evenements || fiche.cle == 0)
        return std::nullopt;
    const F_GHR& nature = *cles_[fiche.cle - 1].nature;
    const int numero = champ.CR_Numero;
    switch (numero) {
    case Nature:
        return ValeurGA{0, nature.NE_Code};
    case Intitule:
        return ValeurGA{0, nature.NE_Intitule};
    default:
        break;
    }
    F_GHRSAL event = evenements_[fiche.rang].evenement;
    const auto time = [](int minutes) {
        return ValeurGA{0, minutes == 0 ? QString() : HEURE_Formate(minutes)};
    };
    switch (numero) {
    case Debut:
        return ValeurGA{double(event.EV_PeriodeDebut)};
    case Fin:
        return ValeurGA{double(event.EV_PeriodeFin)};
    case Valeur:
        return ValeurGA{evenements_[fiche.rang].valeur};
    case Motif:
        return ValeurGA{0, event.TA_Motif};
    case Commentaire:
        return ValeurGA{0, event.EV_Commentaire};
    case HeureDebut:
        return time(event.EV_HeureDebut);
    case HeureFin:
        return time(event.EV_HeureFin);
    default:
        break;
    }
    if (numero < PremiereAffectation || numero > DernierNumero)
        return std::nullopt;
    enum Part { Code, Titre, Numero };
    const int rang = (numero - PremiereAffectation) / 3;
    const QString code = affectationDe(event, rang);
    switch ((numero - PremiereAffectation) % 3) {
    case Code:
        return ValeurGA{0, code};
    case Titre: {
        const auto entree = readTableTemps(rang, code);
        return ValeurGA{0, entree ? entree->GT_Intitule.text() : QString()};
    }
    default:
        return ValeurGA{double(numeroDAffectation(event, rang))};
    }
}

bool TObjetEditionGAEvenements::nameFiche(const F_CRT& champ)
{
    return champ.CR_Groupe == GroupeGA::Evenements && champ.CR_Numero <= 2;
}

QString TObjetEditionGAEvenements::libelleDuGroupe(int groupe)
{
    const QString& code = groupes_[groupe - 1];
    const auto known = std::ranges::find(cles_, code, &Cle::groupe);
    return programText(u"GATOT").arg(
        classement_.libelleDuGroupe(code, known == cles_.end() ? nullptr : known->nature));
}

// ---

void registerLists()
{
    declareEcranDesBornes();
    declareConcepteurDeListe();
    enum Ecran { Historiques = 410, Constantes = 412, Salaries = 7607, Rubriques = 7609 };
    constexpr int imprimerUneListe = 193;
    constexpr int droit = 100 * imprimerUneListe;
    const auto kindOf = [](LigneGA ligne) { return GenreEdition::ListeGA - int(ligne); };
    DescriptionEdition kinds[] = {
        {kindOf(LigneGA::Salarie), Salaries, droit, "", fabriqueDe<TObjetEditionGASimple>},
        {kindOf(LigneGA::Rubrique), Rubriques, droit, "", fabriqueDe<TObjetEditionGARubriques>},
        // These two and kind 248 are stored by no designer, but a delivered list may have them.
        {251, Rubriques, droit, "", fabriqueDe<TObjetEditionGARubriques>},
        {250, Rubriques, droit, "", fabriqueDe<TObjetEditionGARubriques>},
        {248, Rubriques, droit, "", fabriqueDe<TObjetEditionGARubriques>},
        {GenreEdition::ListeRubriquesCaissesGA, Rubriques, droit, "",
         fabriqueDe<TObjetEditionGARubriquesCaisses>},
        {kindOf(LigneGA::Constante), Constantes, droit, "", fabriqueDe<TObjetEditionGAConstantes>},
        {kindOf(LigneGA::Bulletin), Historiques, droit, "", fabriqueDe<TObjetEditionGAClotures>},
        {kindOf(LigneGA::Changement), Historiques, droit, "",
         fabriqueDe<TObjetEditionGAHistoriques>},
        {kindOf(LigneGA::Evenement), Historiques, droit, "", fabriqueDe<TObjetEditionGAEvenements>},
    };
    for (DescriptionEdition& kind : kinds) {
        kind.traits.triDuGenerateur = true;
        saveEdition(kind);
        if (!hasScreenSample(kind.ecran))
            declareScreenSample(kind.ecran, [genre = kind.genre] {
                LanceEditionParNumero(genre, 1, imprimerUneListe);
            });
    }
}

} // namespace ravo
