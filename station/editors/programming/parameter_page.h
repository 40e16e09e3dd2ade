#pragma once

#include "station/editors/programming/parameter_table.h"

struct s_fx2_device_model;

namespace FX2 {

/// The parameters of one kind of control panel, laid out from its table and bound to its map.
class CUBPage : public QWidget {
public:
    /// Writes every parameter's minimum into the map, and shows the map.
    CUBPage(const s_fx2_device_model& model, QByteArray& map, QWidget* parent = nullptr);

    s_SDT_table& Parameters() { return *m_parameters; }

private:
    std::optional<s_SDT_table> m_parameters;
};

} // namespace FX2
