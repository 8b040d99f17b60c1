#include "features/generator/list_template.h"

#include "core/database/own-format/own_files.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/selection/generator_fields.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/session/records/FTGA.h"

#include <QFile>
#include <QRegularExpression>
#include <QtEndian>

#include <map>
#include <numeric>

namespace ravo {

namespace {

const QRegularExpression reference("#(\\d+)");
constexpr QByteArrayView tag = "LI090209";
constexpr int stampWidth = 10;
constexpr std::array widths{5, 5, 5, 5, 5, 10}; // of the numbers that follow the save stamp
enum Nombre { Marge, LargeurTotale, LargeurDonnees, Source, NbColonnes, Dernier };
constexpr int descriptorInDictionary = sizeof(RecordPosition) + 6;
constexpr int widthInDescriptor = 2, decimalsInDescriptor = 12;
constexpr int writingInDescriptor = 15, alignmentInDescriptor = 16;

// The two groups of numbers that a definition may have: a save uses the one that the stored list
// does not, so the definitions of both are in the file when the header changes.
constexpr int secondRange = ListeGA::colonnesMaximum;

QString fileOf(const QString& nom, const char* extension)
{
    return "GA/" + nom + extension;
}

struct EnTete {
    QByteArray octets{};
    std::array<int, widths.size()> nombres{};
    std::vector<int> ordre;
};

std::optional<EnTete> readHeader(const QString& nom)
{
    QFile file(productPath(fileOf(nom, ".TXT")));
    if (!isPlainFileName(nom) || !file.open(QIODevice::ReadOnly))
        return std::nullopt;
    const QByteArray bytes = file.readAll();
    if (!hasMarkGA(bytes, tag))
        return std::nullopt;
    EnTete header{bytes};
    qsizetype at = tag.size() + 2 * stampWidth;
    for (std::size_t rank = 0; rank < widths.size(); ++rank) {
        bool valid = false;
        header.nombres[rank] = bytes.mid(at, widths[rank]).trimmed().toInt(&valid);
        if (!valid)
            return std::nullopt;
        at += widths[rank];
    }
    const int count = header.nombres[NbColonnes];
    if (count < 0 || count > ListeGA::colonnesMaximum || bytes.size() != at + 2 * count)
        return std::nullopt;
    for (int rank = 0; rank < count; ++rank)
        header.ordre.push_back(qFromLittleEndian<quint16>(bytes.constData() + at + 2 * rank));
    return header;
}

std::map<int, FTGA> readDefinitions(const QString& nom)
{
    std::map<int, FTGA> definitions;
    const File<FTGA> file;
    if (isPlainFileName(nom) && opened(SOUVRIR(file, fileOf(nom, ".TGA")))) {
        for (const FTGA& definition : records(file, 1))
            definitions[definition.TG_Numero] = definition;
    }
    return definitions;
}

Byte* storedExpression(FTGA& definition)
{
    return reinterpret_cast<Byte*>(&definition.TG_Attributs);
}
static_assert(sizeof(OptionsGA) == sizeof FTGA::TG_Attributs);
static_assert(offsetof(FTGA, TG_Attributs) + sizeof ColonneGA::calcul <=
              offsetof(FTGA, TG_Libelle2));

FTGA stored(const ColonneGA& colonne, int numero, const QString& calcul)
{
    FTGA definition;
    definition.TG_Numero = numero;
    definition.TG_Libelle = colonne.titre;
    definition.TG_Filet = colonne.filet;
    definition.TG_Total = colonne.total;
    definition.TG_Libelle2 = colonne.nomFusion;
    if (colonne.champ) {
        std::memcpy(static_cast<void*>(&definition.TG_Descripteur),
                    reinterpret_cast<const Byte*>(colonne.champ) + descriptorInDictionary,
                    sizeof definition.TG_Descripteur);
        std::memcpy(static_cast<void*>(&definition.TG_Attributs), &colonne.options,
                    sizeof colonne.options);
    } else {
        F_CRT calculated;
        calculated.CR_Groupe = GroupeGA::Calculs;
        calculated.CR_Numero = GroupeGA::champCalcul;
        calculated.CR_Type = Byte(TypeValeurGA::Double);
        std::memcpy(static_cast<void*>(&definition.TG_Descripteur),
                    reinterpret_cast<const Byte*>(&calculated) + descriptorInDictionary,
                    sizeof definition.TG_Descripteur);
        const ShortString<32> expression = calcul;
        std::memcpy(storedExpression(definition), &expression, sizeof expression);
    }
    definition.TG_Descripteur.bytes[widthInDescriptor] = colonne.largeur;
    // A calculation once kept none, which meant two.
    definition.TG_Descripteur.bytes[decimalsInDescriptor] =
        colonne.decimales + (colonne.champ ? 0 : 1);
    definition.TG_Descripteur.bytes[writingInDescriptor] = colonne.ecriture;
    definition.TG_Descripteur.bytes[alignmentInDescriptor] = colonne.cadrage;
    return definition;
}

// Nothing for a field that the dictionary no longer knows.
std::optional<ColonneGA> loaded(FTGA definition)
{
    F_CRT named;
    std::memcpy(reinterpret_cast<Byte*>(&named) + descriptorInDictionary,
                &definition.TG_Descripteur, sizeof definition.TG_Descripteur);
    ColonneGA colonne;
    colonne.numero = definition.TG_Numero;
    colonne.titre = definition.TG_Libelle;
    colonne.largeur = std::clamp<int>(named.CR_Taille, 1, ColonneGA::largeurMaximale);
    colonne.filet = definition.TG_Filet;
    colonne.total = definition.TG_Total;
    colonne.ecriture = definition.TG_Descripteur.bytes[writingInDescriptor];
    colonne.cadrage = definition.TG_Descripteur.bytes[alignmentInDescriptor];
    colonne.nomFusion = definition.TG_Libelle2;
    if (named.CR_Groupe == GroupeGA::Calculs && named.CR_Numero == GroupeGA::champCalcul) {
        std::memcpy(static_cast<void*>(&colonne.calcul), storedExpression(definition),
                    sizeof colonne.calcul);
        if (named.CR_Decimales != 0)
            colonne.decimales = std::min(named.CR_Decimales - 1, ColonneGA::decimalesMaximum);
        return colonne;
    }
    colonne.decimales = std::min<int>(named.CR_Decimales, ColonneGA::decimalesMaximum);
    colonne.champ = entreeDictionnaire(named.CR_Groupe, named.CR_Numero);
    std::memcpy(static_cast<void*>(&colonne.options), &definition.TG_Attributs,
                sizeof colonne.options);
    return colonne.champ ? std::optional(colonne) : std::nullopt;
}

bool writeDefinitions(const QString& nom, const std::vector<FTGA>& definitions)
{
    const File<FTGA> file;
    const WorkFile work(file, FTGA::table(), 2 * ListeGA::colonnesMaximum);
    if (!file)
        return false;
    for (const FTGA& definition : definitions) {
        *file = definition;
        if (!written(SCREER(file)))
            return false;
    }
    SFERMER(file);
    return VARINST_CopieFichier(work.name(), fileOf(nom, ".TGA"));
}

} // namespace

bool ColonneGA::isMontant() const
{
    return !champ || TypeValeurGA(champ->CR_Type) == TypeValeurGA::Double;
}

bool ColonneGA::isNombre() const
{
    const auto type = champ ? TypeValeurGA(champ->CR_Type) : TypeValeurGA::Double;
    return type >= TypeValeurGA::Octet && type <= TypeValeurGA::Etendu;
}

ColonneGA colonneSur(const F_CRT* champ)
{
    ColonneGA colonne;
    colonne.champ = champ;
    if (champ) {
        colonne.titre = champ->CR_Titre;
        colonne.decimales = champ->CR_Decimales;
        constexpr int titleShown = 16; // a short value leaves its title whole
        const int titre = std::min(int(colonne.titre.text().size()), titleShown);
        colonne.largeur = std::clamp<int>(std::max<int>(champ->CR_Taille, titre), 1, 30);
    }
    // The bases and the rates of items do not add up.
    colonne.total = colonne.isMontant() && (!champ || champ->CR_Groupe != GroupeGA::Rubriques ||
                                            isAmount(Element(colonneDeRubrique(champ->CR_Numero))));
    return colonne;
}

const ColonneGA* ListeGA::colonne(int numero) const
{
    const auto found = std::ranges::find(colonnes, numero, &ColonneGA::numero);
    return found == colonnes.end() ? nullptr : &*found;
}

bool ListeGA::hasTotals() const
{
    return std::ranges::any_of(colonnes, [](const ColonneGA& each) { return each.total != 0; });
}

bool ListeGA::nameSalarie() const
{
    constexpr int identite = 31, matricule = 1, nom = 3, noms = 152;
    return std::ranges::any_of(colonnes, [](const ColonneGA& each) {
        return each.champ &&
               (each.champ->CR_Groupe == noms ||
                (each.champ->CR_Groupe == identite &&
                 (each.champ->CR_Numero == matricule || each.champ->CR_Numero == nom)));
    });
}

int ListeGA::largeurTotale() const
{
    return std::accumulate(colonnes.begin(), colonnes.end(), 1,
                           [](int sum, const ColonneGA& each) { return sum + each.largeur + 1; });
}

int ListeGA::prochainNumero() const
{
    int last = 0;
    for (const ColonneGA& colonne : colonnes)
        last = std::max(last, colonne.numero);
    return last + 1;
}

std::map<int, ColonneGA> definitionsGA(const QString& nom)
{
    std::map<int, ColonneGA> colonnes;
    for (const auto& [numero, definition] : readDefinitions(nom)) {
        if (const std::optional<ColonneGA> colonne = loaded(definition))
            colonnes[numero] = *colonne;
    }
    return colonnes;
}

std::optional<int> addDefinitionsGA(const QString& nom, const std::vector<int>& utilisees,
                                    const std::vector<ColonneGA>& colonnes)
{
    if (!isPlainFileName(nom))
        return std::nullopt;
    MakeDir("GA");
    const std::map<int, FTGA> old = readDefinitions(nom);
    std::vector<FTGA> definitions;
    int first = 1;
    for (const int numero : utilisees) {
        if (old.contains(numero))
            definitions.push_back(old.at(numero));
        if (numero <= secondRange)
            first = secondRange + 1;
    }
    std::map<int, int> numbers;
    for (int rank = 0; rank < std::ssize(colonnes); ++rank)
        numbers[colonnes[rank].numero] = first + rank;
    for (int rank = 0; rank < std::ssize(colonnes); ++rank)
        definitions.push_back(
            stored(colonnes[rank], first + rank, renumeroteCalcul(colonnes[rank].calcul, numbers)));
    return writeDefinitions(nom, definitions) ? std::optional(first) : std::nullopt;
}

QByteArray horodatageGA(const QString& nom)
{
    const QDateTime saved = VARINST_DateFichier(fileOf(nom, ".TGA"));
    const auto dosDate =
        qint16((saved.date().year() - 1980) << 9 | saved.date().month() << 5 | saved.date().day());
    const auto dosTime =
        qint16(saved.time().hour() << 11 | saved.time().minute() << 5 | saved.time().second() / 2);
    return QByteArray::number(dosDate).rightJustified(stampWidth) +
           QByteArray::number(dosTime).rightJustified(stampWidth);
}

bool hasMarkGA(const QByteArray& enTete, QByteArrayView marque)
{
    constexpr qsizetype letters = 2;
    const QByteArrayView date =
        QByteArrayView(enTete).first(std::min(marque.size(), enTete.size()));
    return date.size() == marque.size() && date.startsWith(marque.first(letters)) &&
           std::ranges::all_of(date.sliced(letters), [](char c) { return c >= '0' && c <= '9'; });
}

bool updateGA(const QString& nom, const QByteArray& enTete, QByteArrayView marque)
{
    return enTete.startsWith(marque) ||
           (opened(SREORGANISER("SOCIETE.BBL", fileOf(nom, ".TGA"), "FTGA")) &&
            replaceFile(fileOf(nom, ".TXT"), marque.toByteArray() + enTete.mid(marque.size())));
}

std::optional<ListeGA> GAEDITE_ChargeListe(const QString& nom)
{
    const std::optional<EnTete> header = readHeader(nom);
    if (!header || !updateGA(nom, header->octets, tag))
        return std::nullopt;
    const std::map<int, ColonneGA> definitions = definitionsGA(nom);
    ListeGA liste{.source = header->nombres[Source], .marge = header->nombres[Marge]};
    for (const int numero : header->ordre) {
        const auto definition = definitions.find(numero);
        if (definition == definitions.end())
            return std::nullopt;
        liste.colonnes.push_back(definition->second);
    }
    // Those on the disk are of use to a save alone.
    std::map<int, int> numbers;
    for (const ColonneGA& colonne : liste.colonnes)
        numbers.try_emplace(colonne.numero, int(numbers.size()) + 1);
    for (ColonneGA& colonne : liste.colonnes) {
        colonne.numero = numbers.at(colonne.numero);
        colonne.calcul = renumeroteCalcul(colonne.calcul, numbers);
    }
    return liste;
}

bool GAEDITE_EnregistreListe(const QString& nom, const ListeGA& liste)
{
    const std::optional<EnTete> before = readHeader(nom);
    const std::optional<int> first =
        addDefinitionsGA(nom, before ? before->ordre : std::vector<int>(), liste.colonnes);
    if (!first)
        return false;
    const int count = int(liste.colonnes.size());
    QByteArray order;
    for (int rank = 0; rank < count; ++rank) {
        const int numero = *first + rank;
        order.append(char(numero & 0xFF)).append(char(numero >> 8));
    }
    QByteArray header = tag.toByteArray() + horodatageGA(nom);
    const int width = liste.largeurTotale();
    const std::array numbersInOrder{liste.marge,  width, width - 1 - count,
                                    liste.source, count, *first + count - 1};
    for (std::size_t rank = 0; rank < widths.size(); ++rank)
        header += QByteArray::number(numbersInOrder[rank]).rightJustified(widths[rank], ' ', true);
    return replaceFile(fileOf(nom, ".TXT"), header + order);
}

std::optional<double> compute(const QString& expression,
                              const std::function<std::optional<double>(const QString&)>& terme)
{
    static const QRegularExpression term("([+*/-]?)([^+*/-]+)");
    double sum = 0;
    double product = 0;
    for (const auto& match : term.globalMatch(expression)) {
        const QString text = match.captured(2).trimmed();
        bool isNumber = false;
        const double number = QString(text).replace(u',', u'.').toDouble(&isNumber);
        const std::optional<double> value = isNumber ? std::optional(number) : terme(text);
        if (!value)
            return std::nullopt;
        const QChar sign = match.captured(1).isEmpty() ? u'+' : match.captured(1).front();
        if (sign == u'*') {
            product *= *value;
        } else if (sign == u'/') {
            if (*value == 0)
                return std::nullopt;
            product /= *value;
        } else {
            sum += std::exchange(product, sign == u'-' ? -*value : *value);
        }
    }
    return sum + product;
}

std::set<int> champsCites(const QString& expression)
{
    std::set<int> numbers;
    for (const auto& match : reference.globalMatch(expression))
        numbers.insert(match.captured(1).toInt());
    return numbers;
}

QString renumeroteCalcul(const QString& expression, const std::map<int, int>& numeros)
{
    QString result;
    qsizetype from = 0;
    for (const auto& match : reference.globalMatch(expression)) {
        const auto number = numeros.find(match.captured(1).toInt());
        result += expression.mid(from, match.capturedStart() - from) + u'#' +
                  QString::number(number == numeros.end() ? 0 : number->second);
        from = match.capturedEnd();
    }
    return result + expression.mid(from);
}

} // namespace ravo
