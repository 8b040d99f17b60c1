#include "core/session/text_screens.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/runtime/text_forms.h"

#include <QFile>
#include <QtEndian>

namespace ravo {

namespace {

QString& pendingName()
{
    static QString name;
    return name;
}

// The numbers of the items, in the order in which they are drawn.
std::vector<int> itemsOf(const QString& name)
{
    constexpr qsizetype CountOffset = 33, ListOffset = 48;
    std::vector<int> numbers;
    QFile file(productPath("GA/" + name + ".TXT"));
    if (!file.open(QIODevice::ReadOnly))
        return numbers;
    const QByteArray bytes = file.readAll();
    const int count = bytes.mid(CountOffset, 5).trimmed().toInt();
    for (int rank = 0; rank < count && ListOffset + 2 * rank + 2 <= bytes.size(); ++rank)
        numbers.push_back(qFromLittleEndian<quint16>(bytes.constData() + ListOffset + 2 * rank));
    return numbers;
}

} // namespace

void GAUTIL_FixeEcran(const QString& prefixe, int numero)
{
    pendingName() = numero == 0 ? QString() : (prefixe + zeroPadded(numero, 5)).left(8);
}

void EcranGA::GAUTIL_AfficheEcran(EcranTexte& ecran)
{
    champs_.clear();
    infos_.clear();
    const QString name = std::exchange(pendingName(), {});
    const File<FTGA> file;
    if (!isPlainFileName(name) || !opened(SOUVRIR(file, "GA/" + name + ".TGA")))
        return;
    for (const int number : itemsOf(name)) {
        SVIDER(file);
        file->TG_Numero = number;
        if (!found(SCHERCHER(file, 1)))
            continue;
        ElementEcranGA shape;
        std::memcpy(static_cast<void*>(&shape), &file->TG_Attributs, sizeof shape);
        const QString text = file->TG_Libelle;
        const auto trait = Trait(int(shape.trait));
        const auto cadrage = CadrageTitre(int(shape.cadrage));
        switch (shape.genre) {
        case ElementEcranGA::Champ:
            addField(ecran, *file, shape);
            break;
        case ElementEcranGA::Cadre:
            ecran.GADRAW_Cadre({shape.colonne, shape.ligne, shape.largeur, shape.hauteur}, trait,
                               text, cadrage);
            break;
        case ElementEcranGA::Texte:
            ecran.write(shape.colonne, shape.ligne, text);
            break;
        case ElementEcranGA::Separation:
            ecran.GADRAW_LigneHorizontale(shape.colonne, shape.ligne, shape.largeur, trait, text,
                                          cadrage);
            break;
        }
    }
}

void EcranGA::addField(EcranTexte& ecran, const FTGA& item, const ElementEcranGA& shape)
{
    // In the descriptor, which is that of the field dictionary.
    enum { Length = 2, Type = 9, Table = 10, Group = 17, Number = 18 };
    const auto& bytes = item.TG_Descripteur.bytes;
    const QString text = item.TG_Libelle;
    if (text.isEmpty())
        return;
    DescripteurChamp field;
    field.TypeChamp = FieldKind(int(bytes[Type]));
    field.LG = bytes[Length];
    field.CodeMulti = bytes[Table] + 256 * bytes[Table + 1];
    field.CodeFile = bytes[Group];
    field.CodeChamp = bytes[Number];
    const bool button = field.TypeChamp == FieldKind::Button;
    field.colonne = button ? shape.colonne : shape.colonneDuChamp;
    field.ligne = button ? shape.ligne : shape.ligneDuChamp;
    field.set(FieldFlag::Input, shape.actif != 0);
    ecran.write(shape.colonne + button, shape.ligne, text);
    champs_.push_back(field);
    infos_.push_back({item.TG_Libelle2, button ? int(shape.ecran) : 0});
}

QString EcranGA::GAUTIL_TexteCle(int rang) const
{
    return rang >= 1 && rang <= std::ssize(infos_) ? infos_[rang - 1].cle : QString();
}

int EcranGA::GAUTIL_EcranBouton(int rang) const
{
    return rang >= 1 && rang <= std::ssize(infos_) ? infos_[rang - 1].ecran : 0;
}

} // namespace ravo
