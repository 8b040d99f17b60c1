#include "features/ducs/rules/ducs_form.h"

#include "core/database/company/bases.h"
#include "core/datamodel/tables/ducs_keys.h"
#include "core/datamodel/tables/table_types.h"
#include "core/runtime/texts.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_tables.h"

#include <QLocale>

namespace ravo {
namespace {

const QString Stars = "*****";

// What a line asks for in place of its value.
enum Contenu { Normal = 0, ZeroImprime = 1, Etoiles = 2, Vide = 3 };

QString shown(int contenu, double valeur, const QString& texte)
{
    switch (contenu) {
    case Etoiles:
        return Stars;
    case Vide:
        return {};
    case ZeroImprime:
        return valeur == 0 ? QString("0") : texte;
    default:
        return valeur == 0 ? QString() : texte;
    }
}

QString decimalText(double valeur, int decimales)
{
    QLocale francais(QLocale::French);
    return francais.toString(valeur, 'f', decimales);
}

QString rateText(double taux)
{
    QString texte = decimalText(taux, 4);
    while (texte.endsWith(u'0') && texte.size() - texte.indexOf(u',') > 3) // "9,70", "0,016"
        texte.chop(1);
    return texte;
}

// The title of a group of codes; the longest beginning wins.
struct Groupe {
    QString debut;
    QString titre;
};

std::vector<Groupe> groupsOf(int caisse)
{
    std::vector<Groupe> groups;
    const auto tables = openFile<F_TAB>();
    TABLE_PrepareCleComplete(*tables, TypeTable::RuptureDUCS, caisse, 0, {}, {});
    for (const F_TAB& code : recordsOf(tables, 2, &F_TAB::TA_TypeTable, &F_TAB::TA_Caisse)) {
        QString debut = codeDucs(code.TA_Code);
        while (debut.endsWith(u'_'))
            debut.chop(1);
        groups.push_back({debut, code.TA_Intitule});
    }
    std::ranges::stable_sort(groups, std::greater(), [](auto& g) { return g.debut.size(); });
    return groups;
}

const Groupe* groupOf(const std::vector<Groupe>& groups, const F_DUCS2& ligne)
{
    const auto at = std::ranges::find_if(groups, [&](const Groupe& groupe) {
        return codeDucs(ligne.D2_CodeDUCS).startsWith(groupe.debut);
    });
    return at == groups.end() ? nullptr : &*at;
}

// Without the first characters of its code, when the fund has them left out.
LigneFormulaire ligneDuFormulaire(const F_DUCS2& ligne, int omitted, bool forfait,
                                  bool avecMontants)
{
    const bool accident = ligne.D2_LigneDeclarationAT != 0;
    LigneFormulaire row{.code = ligne.D2_CodeDUCS.text().mid(omitted),
                        .libelle = ligne.D2_IntituleDUCS};
    if (!forfait && avecMontants)
        row.taux = shown(accident ? int(Normal) : ligne.D2_ContenuTaux, ligne.D2_Taux,
                         rateText(ligne.D2_Taux));
    if (accident)
        return row;
    row.assures =
        shown(ligne.D2_ContenuNbAssures, ligne.D2_NbAssures, QString::number(ligne.D2_NbAssures));
    row.base = shown(ligne.D2_ContenuBase, ligne.D2_BaseDUCS2,
                     decimalText(std::abs(ligne.D2_BaseDUCS2), 2));
    if (avecMontants)
        row.montant =
            shown(ligne.D2_ContenuMontant, ligne.D2_Montant, montantDuFormulaire(ligne.D2_Montant));
    return row;
}

} // namespace

QString montantDuFormulaire(double montant)
{
    return (montant < 0 ? "-" : "") + decimalText(std::abs(montant), 2);
}

QString titreDuFormulaire(const DeclarationDUCS& declaration)
{
    if (genreDeDeclaration(declaration.entete()) == GenreDUCS::Annee)
        return programText(u"C833");
    const auto& ducs = declaration.caisse.KE_DUCS_;
    const QString titre =
        QStringList{ducs.SousTitre1.text(), ducs.SousTitre2.text()}.join(' ').simplified();
    return titre.isEmpty() ? declaration.caisse.KE_Intitule2.text() : titre;
}

QString effectifsDuFormulaire(const DeclarationDUCS& declaration)
{
    enum Demande { ParSexe = 1, Total = 2, ParCategorie = 4 };
    if (declaration.entete().D1_DeclarationNeant)
        return {};
    QStringList counts;
    const int asked = declaration.rattachement.EC_PDUCS_.Effectifs;
    const auto count = [&](int demandes, QStringView texte, auto champ) {
        int total = 0;
        for (const PartieDUCS& partie : declaration.parties)
            total += partie.entete.D1_Effectifs_.*champ;
        if (asked & demandes)
            counts << programText(texte) + ' ' + QString::number(total);
    };
    using Effectifs = F_DUCS1::T_D1_Effectifs_;
    count(ParSexe, u"C815", &Effectifs::Hommes);
    count(ParSexe, u"C816", &Effectifs::Femmes);
    count(ParSexe | Total, u"C817", &Effectifs::Total);
    count(ParCategorie, u"C818", &Effectifs::Apprentis);
    count(ParCategorie, u"C819", &Effectifs::Ouvriers);
    count(ParCategorie, u"C821", &Effectifs::ETAM);
    count(ParCategorie, u"C820", &Effectifs::Cadres);
    const Effectifs& own = declaration.entete().D1_Effectifs_;
    if (own.NbAssures > 0 && declaration.entete().D1_EffectifMoyen > 0)
        counts << programText(u"DUCMOY").arg(int(declaration.entete().D1_EffectifMoyen));
    if (own.Libre > 0)
        counts << own.IntituleLibre.text() + ' ' + QString::number(own.Libre);
    return counts.join(", ");
}

std::vector<LigneFormulaire> lignesDuFormulaire(const DeclarationDUCS& declaration)
{
    const TablesDUCS tables;
    const bool versioned = declaration.entete().D1_DUCSVersion != 0;
    const bool sousTotauxSeuls = versioned &&
                                 (declaration.entete().D1_TypeDUCSSpecifique & 2) != 0 &&
                                 declaration.rattachement.EC_PDucsV2_.SansDetailCot != 0;
    const QString normalised =
        versioned && (declaration.entete().D1_TypeDUCSSpecifique & 2) != 0
            ? declaration.rattachement.EC_PDucsV2_.LibelleNormalise.text().trimmed()
            : QString();
    const int omitted = versioned ? declaration.caisse.KE_DucsV2.P_.NonImprimables : 0;

    // A declaration may gather what several funds collect: each then has its groups and its total.
    std::set<int> funds;
    for (const PartieDUCS& partie : declaration.parties) {
        for (const F_DUCS2& ligne : partie.lignes)
            funds.insert(ligne.D2_CaissePourCodeDUCS);
    }

    std::vector<LigneFormulaire> rows;
    std::vector<Groupe> groups;
    const Groupe* current = nullptr;
    std::optional<int> fund;
    double ofFund = 0;
    double subtotal = 0;
    int gathered = 0;
    const auto endGroup = [&] {
        if (current && (gathered > 1 || sousTotauxSeuls))
            rows.push_back({.libelle = programText(u"DUCSST").arg(current->titre),
                            .montant = montantDuFormulaire(subtotal),
                            .sousTotal = true});
        subtotal = gathered = 0;
    };
    const auto endFund = [&] {
        endGroup();
        current = nullptr;
        const F_KES* caisse = fund && funds.size() > 1 ? tables.caisse(*fund) : nullptr;
        if (caisse)
            rows.push_back({.libelle = programText(u"DUCSST").arg(
                                normalised.isEmpty() ? caisse->KE_Intitule1.text() : normalised),
                            .montant = montantDuFormulaire(ofFund),
                            .sousTotal = true});
        ofFund = 0;
    };
    for (const PartieDUCS& partie : declaration.parties) {
        for (const F_DUCS2& ligne : partie.lignes) {
            if (fund != ligne.D2_CaissePourCodeDUCS) {
                endFund();
                fund = ligne.D2_CaissePourCodeDUCS;
                groups = groupsOf(*fund);
            }
            ofFund = enCentimes(ofFund + ligne.D2_Montant);
            const Groupe* groupe = groupOf(groups, ligne);
            if (groupe != current)
                endGroup();
            current = groupe;
            subtotal = enCentimes(subtotal + ligne.D2_Montant);
            gathered += ligne.D2_LigneDeclarationAT == 0;
            if (!sousTotauxSeuls || !groupe)
                rows.push_back(ligneDuFormulaire(ligne, omitted, isForfait(tables.code(ligne)),
                                                 declaration.avecMontants()));
        }
    }
    endFund();
    return rows;
}

std::vector<PageFormulaire> pagesDuFormulaire(const std::vector<DeclarationDUCS>& declarations)
{
    std::vector<PageFormulaire> pages;
    for (const DeclarationDUCS& declaration : declarations) {
        const std::vector<LigneFormulaire> rows = lignesDuFormulaire(declaration);
        const int count = int(rows.size());
        const int total = std::max(1, (count + lignesParPage - 1) / lignesParPage);
        for (int page = 0; page < total; ++page) {
            const auto from = rows.begin() + page * lignesParPage;
            const auto to = rows.begin() + std::min(count, (page + 1) * lignesParPage);
            pages.push_back({&declaration, page + 1, total, {from, to}});
        }
    }
    return pages;
}

QString ligneOptique(const DeclarationDUCS& declaration)
{
    constexpr int aucune = 2;
    const F_DUCS1& entete = declaration.entete();
    if (declaration.caisse.KE_DUCS_.P_.ZoneLibreOptique == aucune)
        return {};
    const QString amount =
        entete.D1_DeclarationNeant
            ? QString("NEANT")
            : QString::number(std::abs(declaration.aPayer), 'f', 2).replace(u'.', u',') +
                  (declaration.aPayer < 0 ? "-" : "");
    const QString line = entete.D1_DUCSVersion != 0
                             ? entete.D1_ZoneLibreOptique.text()
                             : ligneOptiqueComplete(entete, entete.D1_ZoneLibreOptique,
                                                    declaration.parties.front().etablissement);
    return line.leftJustified(53) + amount.rightJustified(16);
}

} // namespace ravo
