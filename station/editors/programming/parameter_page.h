#pragma once

#include <QWidget>

#include <functional>
#include <optional>
#include <vector>

class QFormLayout;
struct s_fx2_device_model;
struct s_SDT_ParamInfo;

namespace FX2 {

/// The parameters of one kind of control panel, laid out from its table.
class CUBPage : public QWidget {
public:
    CUBPage(const s_fx2_device_model& model, int mapSize, QWidget* parent = nullptr);

    /// Why some parameters are disabled: they do not fit into this device's map.
    QStringList BindingErrors() const { return m_errors; }

    void Load(const QByteArray& map);
    /// Afterwards the controls show the values as stored, within their bounds.
    void Store(QByteArray& map);

private:
    struct Control {
        QWidget* widget;
        std::function<void(quint64)> show;
        /// Nothing when a list has no entry for what the map holds; the map then keeps its value.
        std::function<std::optional<quint64>()> value;
    };

    struct Binding {
        const s_SDT_ParamInfo* parameter;
        Control control;
    };

    static Control MakeControl(const s_SDT_ParamInfo& parameter);
    static Control MakeTwoChoices(const s_SDT_ParamInfo& parameter);
    void AddParameter(QFormLayout& form, const s_SDT_ParamInfo& parameter, int mapSize);

    std::vector<Binding> m_bindings;
    QStringList m_errors;
};

} // namespace FX2
