#include "features/generator/template_samples.h"

#include "core/database/own-format/own_files.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "features/generator/documents.h"
#include "features/generator/template_editor.h"
#include "features/generator/template_files.h"
#include "toolkit/fields/word-processor/letter_document.h"

#include <QFile>

namespace ravo {

namespace {

QByteArray sourceOf(const QString& name)
{
    QFile file(dataFolder() + name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// By its name in the schema, or the group and the number of one that the generator computes.
ColonneGA fieldNamed(const QString& name, int numero)
{
    const int groupe = name.section('.', 0, 0).toInt();
    const F_CRT* entry = groupe != 0
                             ? entreeDictionnaire(groupe, name.section('.', 1).toInt())
                             : entreeDictionnaire(namedField(name).groupe, namedField(name).numero);
    ColonneGA field = colonneSur(entry);
    field.numero = numero;
    if (entry)
        field.largeur = std::clamp<int>(entry->CR_Taille, 1, ColonneGA::largeurMaximale);
    return field;
}

bool install(int genre, const QString& titre, const std::function<bool(const QString& nom)>& ecrit)
{
    const File<FETATS> catalogue = openCatalogueGA();
    const QString nom = GA_NouveauNom(genre);
    if (!catalogue || !ecrit(nom))
        return false;
    SVIDER(catalogue);
    catalogue->ET_Genre = genre;
    catalogue->ET_Source = SourceGA::Salaries;
    catalogue->ET_Nom = nom;
    catalogue->ET_Titre = titre;
    return VARINST_CreeAvecExtension(catalogue);
}

bool writeAttestation(const QString& nom)
{
    const std::unique_ptr<QTextDocument> letter =
        readLettre(sourceOf("generator/samples/attestation.hed"));
    if (!letter)
        return false;
    ChampsModele fields;
    visiteMarques(*letter, [&](QTextCursor& selection, const MarqueChamp& mark) {
        const ColonneGA field = fieldNamed(mark.source, mark.numero);
        fields[mark.numero] = field;
        selection.setCharFormat(formatDeMarque({mark.numero, field.titre, decritPourCopie(field)},
                                               selection.charFormat()));
    });
    return saveLettreGA(nom, *letter, fields, SourceGA::Salaries);
}

bool writeSheet(const QString& nom)
{
    constexpr int Top = 200, Left = 200, Value = 800, Right = 1900, Row = 75;
    Form form = baseForm();
    ChampsModele fields;
    int y = Top;
    const auto add = [&](FormKind kind, int x, int width, const QString& text, int points) -> auto&
    {
        TObjetItem item = newFormObject(kind, {twipsOfTenths(x), twipsOfTenths(y)}, form.page);
        item.object.width = twipsOfTenths(width);
        item.object.height = twipsOfTenths(Row - 15);
        item.object.text = toCp1252(text);
        setPointSize(item.object, points);
        return form.bands[0].objects.emplace_back(std::move(item)).object;
    };
    for (const QString& line :
         QString::fromUtf8(sourceOf("generator/samples/fiche-salarie.txt")).split(u'\n')) {
        const QStringList parts = line.split(" | ");
        const bool titled = y > Top;
        if (line.isEmpty() || (line.startsWith(u'#') && !titled))
            continue;
        if (!titled) {
            add(FormKind::Text, Left, Right - Left, line, 18).font.weight = 700;
            y += 2 * Row;
        } else if (line.startsWith("# ")) {
            y += Row / 2;
            add(FormKind::Text, Left, Right - Left, line.mid(2), 12).font.weight = 700;
            y += Row;
            FormObject& rule = add(FormKind::Line, Left, Right - Left, {}, 8);
            rule.height = rule.thickness;
            y += Row / 3;
        } else if (parts.size() == 2) {
            const int number = int(fields.size()) + 1;
            fields[number] = fieldNamed(parts[1], number);
            add(FormKind::Text, Left, Value - Left, parts[0], 10);
            add(FormKind::Variable, Value, Right - Value, parts[0], 10);
            form.bands[0].objects.back().setFieldNumber(number);
            y += Row;
        }
    }
    return saveFormulaireGA(nom, form, fields, SourceGA::Salaries);
}

} // namespace

bool installLettresGA()
{
    return install(GenreDocumentGA::Lettre, "Attestation d'emploi", writeAttestation) &&
           install(GenreDocumentGA::Formulaire, "Fiche du salarié", writeSheet);
}

} // namespace ravo
