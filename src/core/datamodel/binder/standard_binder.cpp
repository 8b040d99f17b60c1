// Finds the record and the numbering of each record group.
#include "core/datamodel/binder/standard_binder.h"

#include "core/database/company/bases.h"
#include "core/database/record_edit.h"
#include "core/datamodel/binder/record_columns.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ANA.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ENT.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/records/dictionary.h"
#include "core/forms/screen_context.h"
#include "core/runtime/calendar.h"
#include "core/runtime/program.h"

#include <map>

namespace ravo {
namespace {

constexpr int groupeCalendrierSysteme = 48;
constexpr int champDateDuJourPaie = 130;

template <DictionaryRecord R>
std::pair<const int, const FieldNumbers*> groupOf(const Numbering<R>& numbering)
{
    return {R::table().number(), &numbering};
}

// Null for a file that has no group.
const FieldNumbers* numberingOf(int fileNumber)
{
    static const std::map<int, const FieldNumbers*> groups = {
        groupOf(ORG_ResoutChamp),  groupOf(ChampCaisse),      groupOf(ETA_ResoutChamp),
        groupOf(SAL_ResoutChamp),  groupOf(COL_ResoutChamp),  groupOf(TAB_ResoutChamp),
        groupOf(ETC_ResoutChamp),  groupOf(RIB_ResoutChamp),  groupOf(CST_ResoutChamp),
        groupOf(ENF_ResoutChamp),  groupOf(MUL_ResoutChamp),  groupOf(CPG_ResoutChamp),
        groupOf(CPX_ResoutChamp),  groupOf(CPA_ResoutChamp),  groupOf(JNL_ResoutChamp),
        groupOf(ENT_ResoutChamp),  groupOf(ECR_ResoutChamp),  groupOf(ANA_ResoutChamp),
        groupOf(VAN_ResoutChamp),  groupOf(DIP_ResoutChamp),  groupOf(RUB_ResoutChamp),
        groupOf(SEL_ResoutChamp),  groupOf(MOD_ResoutChamp),  groupOf(PER_ResoutChamp),
        groupOf(BMOD_ResoutChamp), groupOf(BEN_ResoutChamp),  groupOf(HBNS_ResoutChamp),
        groupOf(HCOT_ResoutChamp), groupOf(HCUM_ResoutChamp), groupOf(HAFF_ResoutChamp),
        groupOf(PSC_ResoutChamp),  groupOf(PAI_ResoutChamp),
    };
    const auto group = groups.find(fileNumber);
    return group == groups.end() ? nullptr : group->second;
}

// From the first personnel group on.
constexpr const Numbering<F_RENSSAL>* personnelNumberings[] = {
    &RENSSAL_ChampIdentite, &RENSSAL_ChampEtatCivil,
    &RENSSAL_ChampPresence, &RENSSAL_ChampAffectation,
    &RENSSAL_ChampSalaire,  &RENSSAL_ChampElections,
    &RENSSAL_ChampConges,   nullptr,
    &RENSSAL_ChampBanques,  &RENSSAL_ChampDeclarations,
    &RENSSAL_ChampFiscal,   &RENSSAL_ChampMedecine,
    &RENSSAL_ChampDivers,
};

bool isPersonnelGroup(int groupe)
{
    return groupe >= GroupeChamps::PremierDuPersonnel && groupe <= GroupeChamps::DernierDuPersonnel;
}

// The personnel groups keep their unknown numbers to themselves, but for these, which the employee
// screens bind to values of their own.
bool isLeftToScreens(int groupe, int numero)
{
    return (groupe == 34 && numero >= 41 && numero <= 50) || (groupe == 43 && numero == 164);
}

std::optional<ValueRef> personnelField(RecordBytes fiche, int groupe, int numero)
{
    if (!isPersonnelGroup(groupe) || isLeftToScreens(groupe, numero))
        return std::nullopt;
    const FieldNumbers* numbering = personnelNumberings[groupe - GroupeChamps::PremierDuPersonnel];
    return numbering ? numbering->bind(fiche, numero) : ValueRef();
}

std::optional<ValueRef> numberedField(const FieldNumbers* numbering, RecordBytes record, int numero)
{
    if (!numbering || !numbering->find(numero))
        return std::nullopt;
    return numbering->bind(record, numero);
}

// Empty when the owner does not hold the file.
RecordBytes recordOf(const FileOwner& owner, int fileNumber, bool copy)
{
    if (copy)
        return OFIC_DonneFichierTemporaire(owner, fileNumber);
    const TBaseF* set = OFIC_DonneBaseF(owner, fileNumber);
    return set ? set->DonneFichier(fileNumber).buffer() : RecordBytes();
}

ValueRef wholeRecord(const FileOwner& owner, int fileNumber)
{
    if (fileNumber != F_SAL::table().number() && fileNumber != F_RENSSAL::table().number())
        return {};
    const RecordBytes record = recordOf(owner, fileNumber, false);
    return record.empty() ? ValueRef()
                          : ValueRef(ValueRef::Type::Bytes, record.data(), record.size());
}

// A field keeps the reference that it is given, so each value has a lasting place, filled again
// whenever it is bound.
std::optional<ValueRef> programValue(int numero)
{
    static QString texts[ChampProgramme::NomDeLaBase + 1];
    static Day today;
    const auto text = [numero](const QString& value) { return ValueRef(texts[numero] = value); };

    switch (numero) {
    case ChampProgramme::Utilisateur:
        return text(currentUserCode());
    case ChampProgramme::Prefixe:
        return text(PrefixeProgramme());
    case ChampProgramme::Version:
        return text(VersionProgramme.toString());
    case ChampProgramme::DateDuJour:
        today = DonneDateDuJour();
        return ValueRef(today);
    case ChampProgramme::RaisonSociale:
        return text(SocieteCourante ? parametresSociete().PS_Raison.text() : QString());
    case ChampProgramme::NomDeLaBase:
        return text(GSOC_NomBase());
    default:
        return std::nullopt;
    }
}

std::optional<ValueRef> fileField(const FileOwner& owner, int groupe, int numero)
{
    const bool copy = groupe > GroupeChamps::Copie;
    const int file = copy ? groupe - GroupeChamps::Copie : groupe;
    if (file == groupeCalendrierSysteme)
        return ValueRef();
    if (file == GroupeChamps::ParametresPaie && numero == champDateDuJourPaie)
        return programValue(ChampProgramme::DateDuJour);
    if (isPersonnelGroup(file))
        return personnelField(recordOf(owner, F_RENSSAL::table().number(), copy), file, numero);
    return numberedField(numberingOf(file), recordOf(owner, file, copy), numero);
}

// The lowest number of that field; 0 when it has none.
int numberOf(const FieldNumbers* numbering, const FieldDescription& field)
{
    if (!numbering)
        return 0;
    const auto same = std::ranges::find_if(numbering->fields(), [&](const NumberedField& each) {
        return each.offset == field.offset && each.size == field.size;
    });
    return same == numbering->fields().end() ? 0 : same->number;
}

NamedField lookUp(const QString& name)
{
    NamedField named;
    named.table = companyDictionary().byName(recordOfName(name).toStdString());
    named.field = named.table ? fieldOfName(*named.table, name) : std::nullopt;
    if (!named.field)
        return named;
    const auto numberedIn = [&](int groupe, const FieldNumbers* numbering) {
        named.numero = numberOf(numbering, *named.field);
        named.groupe = named.numero != 0 ? groupe : 0;
        return named.numero != 0;
    };
    if (named.table != &F_RENSSAL::table()) {
        numberedIn(named.table->number(), numberingOf(named.table->number()));
        return named;
    }
    int groupe = GroupeChamps::PremierDuPersonnel;
    for (const FieldNumbers* numbering : personnelNumberings) {
        if (numberedIn(groupe++, numbering))
            break;
    }
    return named;
}

template <typename R>
RecordBytes bytesOf(const R& record)
{
    return {reinterpret_cast<Byte*>(const_cast<R*>(&record)), sizeof record};
}

// The parameters are those that the company keeps, as in their standard groups.
RecordBytes namedRecord(const FileOwner& owner, int file)
{
    if (const RecordBytes copy = recordOf(owner, file, true); !copy.empty())
        return copy;
    if (SocieteCourante && file == GroupeChamps::ParametresSociete)
        return bytesOf(parametresSociete());
    if (SocieteCourante && file == GroupeChamps::ParametresPaie)
        return bytesOf(parametresPaie());
    return recordOf(owner, file, false);
}

void giveNumbers(const FileOwner& owner, DescripteurChamp& champ)
{
    const NamedField& named = namedField(champ.NomDonnee);
    if (named.groupe == 0)
        return;
    const bool copy = !recordOf(owner, named.table->number(), true).empty();
    champ.CodeFile = named.groupe + (copy ? GroupeChamps::Copie : 0);
    champ.CodeChamp = named.numero;
}

ValueNotes valueNotesOf(const TableDescription& table)
{
    const auto all = companyDictionaryNotes();
    const auto own = std::ranges::find(all, table.name,
                                       [](const TableNotes* notes) { return notes->table.name; });
    if (own == all.end())
        return {};
    return {*own, companyDictionaryValues()[std::size_t(own - all.begin())]};
}

} // namespace

const NamedField& namedField(const QString& name)
{
    static std::map<QString, NamedField> known;
    const auto named = known.find(name);
    return named != known.end() ? named->second : known[name] = lookUp(name);
}

QString titleOf(const NamedField& named)
{
    const auto fields = named.table->fields;
    const auto field = std::ranges::find(fields, named.field->offset, &FieldDescription::offset);
    for (const TableNotes* notes : companyDictionaryNotes()) {
        if (&notes->table == named.table && field != fields.end())
            return notes->titleOf(*field);
    }
    return {};
}

std::optional<ValueRef> standardField(const FileOwner& owner, int groupe, int numero)
{
    switch (groupe) {
    case GroupeChamps::Fiches:
        return wholeRecord(owner, numero);
    case GroupeChamps::ParametresSociete:
        return SocieteCourante ? SocieteCourante->DonnePSC().ChampParNumero(numero) : ValueRef();
    case GroupeChamps::ParametresPaie:
        return SocieteCourante ? SocieteCourante->DonnePAI().ChampParNumero(numero) : ValueRef();
    case GroupeChamps::SalarieSelectionne:
        return numberedField(&SAL_ResoutChamp, recordOf(owner, groupe, false), numero);
    case GroupeChamps::Programme:
        return programValue(numero);
    case GroupeChamps::Aucun:
        return ValueRef();
    default:
        return fileField(owner, groupe, numero);
    }
}

ValueRef ResoutAdresseChamp(const FileOwner& owner, const DescripteurChamp& champ,
                            const FieldBinder& repli)
{
    if (!champ.NomDonnee.isEmpty()) {
        if (const NamedField& named = namedField(champ.NomDonnee); named.field)
            return fieldValue(namedRecord(owner, named.table->number()), *named.field);
        return repli ? repli(champ) : ValueRef();
    }
    // A program value may be named by a letter instead: "A" is 1.
    const bool byLetter =
        champ.CodeFile == GroupeChamps::Programme && champ.CodeChamp == 0 && !champ.Code.isEmpty();
    const int numero = byLetter ? champ.Code.front().unicode() - u'A' + 1 : champ.CodeChamp;
    if (const std::optional<ValueRef> value = standardField(owner, champ.CodeFile, numero))
        return *value;
    return repli ? repli(champ) : ValueRef();
}

std::optional<ValueRef> ResoutChampFichePersonnel(F_RENSSAL& fiche, int groupe, int numero)
{
    return personnelField({reinterpret_cast<Byte*>(&fiche), sizeof fiche},
                          groupe > GroupeChamps::Copie ? groupe - GroupeChamps::Copie : groupe,
                          numero);
}

void installStandardBinder()
{
    setStandardBinder(
        [](ContexteEcran& contexte, const DescripteurChamp& champ) {
            return ResoutAdresseChamp(contexte, champ);
        },
        giveNumbers);
    setValueNotes(valueNotesOf);
    declareRecordColumns();
}

} // namespace ravo
