#include "features/generator/field_options.h"

#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "toolkit/common/code_fields.h"

namespace ravo {

namespace {

enum Famille {
    Occurrence = 100,
    Jour = 101,
    Periode = 102,
    GenreDuBulletin = 103,
    GenreDeLImpression = 104,
    NatureDeCout = 105,
    GroupeDeCouts = 106,
};
enum Champ {
    Rubrique = 101,
    Constante = 102,
    CodeDuCout = 103,
    Mois = 150,
    Trimestre = 151,
    Bornes = 153,
};
constexpr int tablePeriode = 7601;
constexpr int tableMois = 7602;
constexpr int tableTrimestre = 7603;

QString labelOfSubject(const F_CRT& champ, const OptionsGA& options)
{
    FileOwner apart;
    if (const int table = tableDuCout(champ))
        return libelleCode(NatureCode::CodeTableGRH, options.code(), table);
    if (champ.CR_Groupe == GroupeGA::Rubriques) {
        const auto rubriques = apart.files().add<F_RUB>();
        PrepareCleRubrique(*rubriques, options.occurrence());
        return found(SCHERCHER(rubriques, 2)) ? rubriques->RU_Intitule.text() : QString();
    }
    const auto constantes = apart.files().add<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, options.code(), 0);
    return hasRecord(SCHERCHER(constantes, 1)) &&
                   constantes->CT_Code == FixedText<10>(options.code())
               ? constantes->CT_Intitule.text()
               : QString();
}

QString labelOfPeriod(const OptionsGA& options)
{
    const int numero = options.numeroPeriode;
    QString texte;
    switch (options.periode) {
    case OptionsGA::Aucune:
        return {};
    case OptionsGA::Mois:
        texte = LibelleCodeTable(tableMois, numero + 1);
        break;
    case OptionsGA::Trimestre:
        texte = LibelleCodeTable(tableTrimestre, numero + 1);
        break;
    case OptionsGA::Annee:
        texte = LibelleCodeTable(tablePeriode, OptionsGA::Annee + 1);
        break;
    case OptionsGA::Dates:
        return programText(u"GADATE").arg(FormateDate(options.debut), FormateDate(options.fin));
    }
    return options.anneesAvant == 0 ? texte
                                    : programText(u"GAANS").arg(texte).arg(options.anneesAvant);
}

} // namespace

SaisieOptionsGA::SaisieOptionsGA(ContexteEcran& contexte, const F_CRT& champ, OptionsGA& options,
                                 std::optional<LigneGA> ligne)
    : champ_(champ), options_(options), ligne_(ligne)
{
    Byte* subject = options.designation.data();
    using enum ValueRef::Type;
    contexte.bind("optionNumero", ValueRef(Int16, subject, 2));
    contexte.bind("optionJour", ValueRef(ValueRef::Type::Day, subject, 2));
    contexte.bind("optionConstante", ValueRef(ShortString, subject, options.designation.size()));
    contexte.bind("optionLibelle", libelle_);
    contexte.bind("optionPeriode", options.periode);
    contexte.bind("optionRang", options.numeroPeriode);
    contexte.bind("optionAnnees", options.anneesAvant);
    contexte.bind("optionDebut", options.debut);
    contexte.bind("optionFin", options.fin);
    const int tableOfCost = tableDuCout(champ);
    if (champ.CR_Groupe == GroupeGA::Rubriques || champ.CR_Groupe == GroupeGA::Constantes ||
        tableOfCost != 0)
        libelle_ = labelOfSubject(champ, options);

    const auto subjectField = [&](int numero, NatureCode nature, int type = 0) {
        contexte.onValidate(numero, [this, nature, type](FieldCall& call) {
            if (type != 0 && (call.changed() || call.zoom()))
                call.value.setText(codeGRHComplet(type, call.value.text().trimmed()));
            const Answer answer = controlCode(call, nature, type);
            if (!accepts(answer) || (!call.zoom() && !call.changed()))
                return answer;
            OptionsGA typed = options_;
            if (nature == NatureCode::Rubrique)
                ValueRef(Int16, typed.designation.data(), 2).setNumber(call.value.number());
            else
                ValueRef(ShortString, typed.designation.data(), typed.designation.size())
                    .setText(call.value.text());
            libelle_ = labelOfSubject(champ_, typed);
            return Answer::YesRedisplay;
        });
    };
    subjectField(Rubrique, NatureCode::Rubrique);
    subjectField(Constante, NatureCode::Constante);
    subjectField(CodeDuCout, NatureCode::CodeTableGRH, tableOfCost);

    const auto shownFor = [&](const FieldKey& champ, auto... genres) {
        contexte.visibleIf(champ, [=, this] { return ((options_.periode == genres) || ...); });
    };
    shownFor(Mois, OptionsGA::Mois);
    shownFor(Trimestre, OptionsGA::Trimestre);
    shownFor(options.anneesAvant, OptionsGA::Mois, OptionsGA::Trimestre, OptionsGA::Annee);
    shownFor(Bornes, OptionsGA::Dates);
    contexte.onValidate(FieldKey::value(options.periode), [this](FieldCall& call) {
        if (!call.changed())
            return Answer::Yes;
        options_.numeroPeriode = options_.anneesAvant = 0;
        return Answer::YesRedisplay;
    });
}

JeuModes SaisieOptionsGA::familles() const
{
    JeuModes shown;
    if (champ_.CR_Groupe == GroupeGA::Rubriques || champ_.CR_Groupe == GroupeGA::Constantes)
        shown.add(champ_.CR_Groupe);
    else if (const int table = tableDuCout(champ_))
        shown.add(table == TypeTableGRH::NatureCout ? NatureDeCout : GroupeDeCouts);
    else if (hasSeveralFiches(champ_.CR_Groupe) && champ_.CR_Groupe != GroupeGA::Tables)
        shown.add(Occurrence);
    else if (champ_.CR_Historique != 0)
        shown.add(Jour);
    if (hasPeriode(champ_)) {
        shown.add(Periode);
        shown.add(ligne_ ? GenreDeLImpression : GenreDuBulletin);
    }
    return shown;
}

bool SaisieOptionsGA::complet() const
{
    if ((ligne_ == LigneGA::Rubrique && champ_.CR_Groupe == GroupeGA::Rubriques &&
         options_.occurrence() == 0) ||
        (ligne_ == LigneGA::Constante && champ_.CR_Groupe == GroupeGA::Constantes &&
         options_.code().trimmed().isEmpty()))
        return true;
    if (tableDuCout(champ_) == TypeTableGRH::RegroupementNatures)
        return !labelOfSubject(champ_, options_).isEmpty();
    return (champ_.CR_Groupe != GroupeGA::Rubriques && champ_.CR_Groupe != GroupeGA::Constantes) ||
           !labelOfSubject(champ_, options_).isEmpty();
}

QString decritChamp(const F_CRT& champ, const OptionsGA& options)
{
    QStringList parts{champ.CR_Titre.text()};
    if (champ.CR_Groupe == GroupeGA::Rubriques && options.occurrence() == 0)
        parts << programText(u"GALIGN");
    else if (champ.CR_Groupe == GroupeGA::Rubriques)
        parts << QString("%1 %2").arg(options.occurrence()).arg(labelOfSubject(champ, options));
    else if (champ.CR_Groupe == GroupeGA::Constantes && options.code().trimmed().isEmpty())
        parts << programText(u"GALIGC");
    else if (champ.CR_Groupe == GroupeGA::Constantes)
        parts << options.code().trimmed() + u' ' + labelOfSubject(champ, options);
    else if (tableDuCout(champ) != 0)
        parts << labelOfSubject(champ, options);
    else if (options.occurrence() != 0 && champ.CR_Historique != 0)
        parts << programText(u"GAAU").arg(FormateDate(options.occurrence()));
    else if (options.occurrence() > 1)
        parts << programText(u"GARANG").arg(options.occurrence());
    parts << labelOfPeriod(options);
    parts.removeAll({});
    return parts.join(", ");
}

QString decritColonne(const ColonneGA& colonne)
{
    return colonne.champ ? decritChamp(*colonne.champ, colonne.options)
                         : QString("#%1 = ").arg(colonne.numero) + colonne.calcul.text();
}

} // namespace ravo
