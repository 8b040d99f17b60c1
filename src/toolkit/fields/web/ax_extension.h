// The host of a control that is known by the identifier of its class: it fills the host's widget,
// its properties are read and written by number, and each of its events has a slot.
#pragma once

#include <QUuid>
#include <QVariant>
#include <QWidget>

#include <functional>
#include <map>
#include <memory>

namespace ravo {

class ControleAX {
public:
    virtual ~ControleAX() = default;

    // Owned by the host's widget.
    virtual QWidget* fenetre() = 0;
    virtual QVariant LitPropriete(int dispId) const = 0;
    virtual void EcritPropriete(int dispId, const QVariant& valeur) = 0;

    // Set by the host. A handler may change the parameters.
    std::function<void(int dispId, QVariantList& parametres)> evenement = [](int, QVariantList&) {};
};

class TAXExtension {
public:
    using Fabrique = std::function<std::unique_ptr<ControleAX>(QWidget* hote)>;
    static void saveClasse(const QUuid& classe, Fabrique fabrique);

    TAXExtension(QWidget& hote, const QUuid& classe) : hote_(hote), classe_(classe) {}
    ~TAXExtension() { DetruitControle(); }

    // False when no control has that class.
    bool CreeControle();
    void DetruitControle();

    QVariant LitPropriete(int dispId) const;
    void EcritPropriete(int dispId, const QVariant& valeur);
    void FixeEvenement(int dispId, std::function<void(QVariantList& parametres)> action);

private:
    QWidget& hote_;
    const QUuid classe_;
    std::unique_ptr<ControleAX> controle_;
    std::map<int, std::function<void(QVariantList&)>> evenements_;
};

} // namespace ravo
