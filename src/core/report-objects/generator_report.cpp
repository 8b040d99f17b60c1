// What the reports on employees ask of the report generator, when they run on one of its
// selections.
#include "core/report-objects/employee_report.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/payroll/selection/generator_evaluation.h"
#include "core/platform/code_pages.h"
#include "core/printing/mask/binary.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

// The sort fields are the criteria from this number down.
constexpr int firstSortCriterion = 199;
constexpr int tableCriteres = 38;

const F_CRT* entryOf(const TriGA& tri)
{
    return entreeDictionnaire(RecordNumber(int(tri.champ.identifiant)));
}

// The text of a value of the generator, from its stored bytes.
QString EDICHP_ValeurEnTexte(TypeValeurGA type, QByteArrayView valeur)
{
    constexpr int decimals = 5;
    const auto whole = [](qint64 number, int width) { return QString("%1").arg(number, width); };
    const auto real = [](double number, int width) {
        return QString("%1").arg(number, width, 'f', decimals);
    };
    using enum TypeValeurGA;
    switch (type) {
    case Caracteres:
        return fromCp1252(valeur.toByteArray());
    case Chaine:
        return fromCp1252(valeur.toByteArray().mid(1, numberAt<quint8>(valeur, 0)));
    case Octet:
    case Booleen:
    case Ensemble:
        return whole(numberAt<quint8>(valeur, 0), 3);
    case Entier:
        return whole(numberAt<qint16>(valeur, 0), 6);
    case Mot:
        return whole(numberAt<quint16>(valeur, 0), 6);
    case EntierLong:
        return whole(numberAt<qint32>(valeur, 0), 12);
    case Simple:
        return real(numberAt<float>(valeur, 0), 16);
    case Reel48:
    case Double:
        return real(numberAt<double>(valeur, 0), 16);
    case Etendu:
        return real(numberAt<double>(valeur, 0), 20);
    case Date:
        return FormateDate(numberAt<qint16>(valeur, 0));
    }
    bip_erreur();
    return {};
}

// What the value of a sort field reads as: "Oui", "Monsieur", "42".
QString textOfSortValue(const TriGA& tri, const SortValueField& field, QByteArrayView bytes)
{
    constexpr int yesOrNo = 7604;
    const F_CRT* entry = entryOf(tri);
    const TypeValeurGA type = tri.champ.type;
    if (type == TypeValeurGA::Booleen || (type == TypeValeurGA::Ensemble && entry))
        return LibelleCodeTable(type == TypeValeurGA::Booleen ? yesOrNo : int(entry->CR_Table),
                                numberAt<quint8>(bytes, 0) + 1);
    if (field.type == FieldType::Real)
        return formatAmount(numberAt<double>(bytes, 0), entry ? int(entry->CR_Decimales) : 0);
    if (type == TypeValeurGA::Date)
        return FormateDate(DayNumber(rangDuJour(numberAt<qint16>(bytes, 0))));
    const QString text = EDICHP_ValeurEnTexte(type, bytes);
    return type <= TypeValeurGA::Chaine ? text : text.trimmed();
}

bool hasOrder(const QString& nomSelectionGA)
{
    const auto selection = std::make_unique<SelectionGA>();
    return !nomSelectionGA.isEmpty() && SELGA_Lit(nomSelectionGA, *selection) &&
           selection->nbTris > 0;
}

} // namespace

bool TObjetEditionGA::SelectionGAActive() const
{
    return traitement.avecSelectionGA && !SelectionGAAbsente();
}

bool TObjetEditionGA::ConstruitSelection()
{
    // Its order takes the place of the criteria, unless the report imposes levels of its own.
    const bool sansNiveaux = traitement.avecSelectionGA && traitement.criteresImposes.none();
    if (!ChargeSelectionGAContexte(traitement,
                                   traits.triDuGenerateur ||
                                       (sansNiveaux && hasOrder(traitement.nomSelectionGA))))
        return false;
    traitement.garderSelectionGA = SelectionGAActive();
    if (!surSelection || traitement.unique)
        return true;
    const Sablier waiting;
    LIRE_SAL(files(), 0, LireSal::Tout);
    traitement.periode = selectionParPeriode && historique ? periode() : Periode();
    return PrepareSelectionTraitement(traitement);
}

bool TObjetEditionGA::ConstruitSelectionPartout()
{
    F_SEL& criteres = traitement.criteres();
    const F_SEL asked = criteres;
    for (Critere& critere : std::span(criteres.SE_Ventil).first(criteres.SE_NbCriteres)) {
        if (isCritereDAffectation(critere.No)) {
            critere.BorneInf.clear();
            critere.BorneSup = QString(critere.BorneSup.capacity, u'Z');
        }
    }
    // The places are in the order of the report's own levels.
    const auto imposes = traitement.criteresImposes;
    traitement.criteresImposes.set(GenreCritere::Etablissement);
    const bool built = TObjetEditionGA::ConstruitSelection();
    traitement.criteresImposes = imposes;
    std::ranges::copy(asked.SE_Ventil, criteres.SE_Ventil.begin());
    return built;
}

bool TObjetEditionGA::lieuDansLesBornes(const F_SAL& place)
{
    return selectionManuelle || SelectionGAActive() ||
           TRIS_SalarieDansCriteres(place, traitement.criteres());
}

const TriGA* TObjetEditionGA::triDuCritere(int critere) const
{
    const std::size_t rank = firstSortCriterion - critere;
    return SelectionGAActive() && rank < selectionGACourante()->tris().size()
               ? &selectionGACourante()->tris()[rank]
               : nullptr;
}

QString TObjetEditionGA::CodeDuNiveau(const LigneSelection& ligne, int critere)
{
    const TriGA* tri = triDuCritere(critere);
    if (!tri)
        return valeurDuCritere(ligne.salarie, critere);
    const std::vector<SortValueField> fields = sortValueFields(*selectionGACourante());
    const int rank = firstSortCriterion - critere;
    int offset = 0;
    for (int earlier = 0; earlier < rank; ++earlier)
        offset += fields[earlier].size;
    return textOfSortValue(*tri, fields[rank], ligne.valeursDeTri.mid(offset, fields[rank].size));
}

QString TObjetEditionGA::NomDuNiveau(int critere)
{
    const TriGA* tri = triDuCritere(critere);
    const int place = tri ? genreDAffectation(tri->champ) : critere;
    if (!tri || place != 0)
        return LibelleCodeTable(tableCriteres, place + 1);
    const F_CRT* entry = entryOf(*tri);
    return entry ? entry->CR_Titre.text() : QString();
}

QString TObjetEditionGA::LibelleDuGroupe(const GroupeTotal& groupe)
{
    const TriGA* tri = triDuCritere(groupe.critere);
    const int place = tri ? genreDAffectation(tri->champ) : groupe.critere;
    if (tri && place == 0 && groupe.code.trimmed().isEmpty())
        return programText(u"GASANS");
    return labelOfPlace({place, groupe.code});
}

} // namespace ravo
