#include "receiver/shell/settings/cid_line_box.h"

#include "receiver/settings/cid_assembly.h"
#include "receiver/shell/controls.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QMenu>
#include <QToolButton>

namespace {

QLabel* MakePreview(const QString& piece, const QString& text = {})
{
    auto* label = MakeNamed<QLabel>(QString("m_cid_assemb_%1__preview").arg(piece), text);
    label->setTextFormat(Qt::PlainText);
    return label;
}

QComboBox* MakeEditor(const QString& piece, const std::vector<s_cid_choice>& choices)
{
    auto* combo = MakeNamed<QComboBox>(QString("m_cid_assemb_%1__editor").arg(piece));
    combo->setFocusPolicy(Qt::NoFocus);
    combo->setFrame(false);
    for (const s_cid_choice& choice : choices)
        combo->addItem(choice.text, choice.value);
    return combo;
}

void ShowChoice(QComboBox& combo, auto choice)
{
    combo.setCurrentIndex(combo.findData(static_cast<quint32>(choice)));
}

template <typename Choice>
Choice ChoiceIn(const QComboBox& combo, Choice fallback)
{
    return combo.currentIndex() >= 0 ? static_cast<Choice>(combo.currentData().toUInt()) : fallback;
}

} // namespace

CidLineBox::CidLineBox(s_CID_converter_new_stream& assembly)
    : m_assembly(assembly), m_prefix(MakePreview("prefix")), m_separator(MakePreview("const18")),
      m_par1(MakeEditor("par1", CidPar1Choices())), m_par2(MakeEditor("par2", CidPar2Choices())),
      m_qualifier(MakeEditor("Q", CidQualifierChoices())), m_postfix(MakeEditor("postfix", CidPostfixChoices())),
      m_resendRegistration(
          MakeNamed<QCheckBox>("m_cid_options_resend_reg_modem", "Передавать сообщение\n\"Регистрация модема\""))
{
    setObjectName("m_cid_communication_stdtempl_groupbox");
    auto* layout = new QHBoxLayout(this);
    layout->addWidget(MakeLineBox(), 1);
    layout->addWidget(MakeOptionsBox());
}

QWidget* CidLineBox::MakeLineBox()
{
    struct Row {
        const char* label;
        QWidget* preview = nullptr;
        QWidget* editor = nullptr;
    };
    const Row rows[] = {
        {"Номер протокола", m_prefix},
        {"Параметр 1", MakePreview("par1", "00"), m_par1},
        {"Параметр 2", MakePreview("par2", "0"), m_par2},
        {"Пробел"},
        {"Разделитель", m_separator},
        {"Номер объекта", MakePreview("objnum", "AAAA")},
        {"Признак кода", MakePreview("Q", "Q"), m_qualifier},
        {"Код сообщения", MakePreview("codeXYZ", "XYZ")},
        {"Раздел", MakePreview("partitionGG", "GG")},
        {"Пользователь", MakePreview("dataCCC", "CCC")},
        {"Завершающие символы", nullptr, m_postfix},
    };

    QToolButton* choose = MakeToolButton("m_cid_communication_stdtempl_choose", "Выбрать стандартный шаблон");
    connect(choose, &QToolButton::clicked, this, &CidLineBox::ChooseTemplate);

    auto* box = new QGroupBox("Настройка строки сообщения");
    auto* grid = new QGridLayout(box);
    grid->setVerticalSpacing(2);
    grid->setColumnStretch(2, 1);
    grid->addWidget(choose, 0, 0, 1, 3);
    for (const Row& row : rows) {
        const int line = grid->rowCount();
        grid->addWidget(new QLabel(row.label), line, 0);
        if (row.preview)
            grid->addWidget(row.preview, line, 1);
        if (row.editor)
            grid->addWidget(row.editor, line, 2);
    }
    return box;
}

QWidget* CidLineBox::MakeOptionsBox()
{
    auto* box = new QGroupBox("Другие параметры");
    (new QVBoxLayout(box))->addWidget(m_resendRegistration, 0, Qt::AlignTop);
    return box;
}

void CidLineBox::FillFromSettings()
{
    m_resendRegistration->setChecked(m_assembly.m_cid_options_resend_reg_modem);
    ShowLine();
}

void CidLineBox::ShowLine()
{
    m_prefix->setText(m_assembly.m_cid_assemb_prefix);
    m_separator->setText(m_assembly.m_cid_assemb_const18);
    ShowChoice(*m_par1, m_assembly.m_cid_assemb_par1);
    ShowChoice(*m_par2, m_assembly.m_cid_assemb_par2);
    ShowChoice(*m_qualifier, m_assembly.m_cid_assemb_Q);
    ShowChoice(*m_postfix, m_assembly.m_cid_assemb_postfix);
}

void CidLineBox::StoreToSettings() const
{
    const s_CID_converter_new_stream defaults;
    m_assembly.m_cid_assemb_par1 = ChoiceIn(*m_par1, defaults.m_cid_assemb_par1);
    m_assembly.m_cid_assemb_par2 = ChoiceIn(*m_par2, defaults.m_cid_assemb_par2);
    m_assembly.m_cid_assemb_Q = ChoiceIn(*m_qualifier, defaults.m_cid_assemb_Q);
    m_assembly.m_cid_assemb_postfix = ChoiceIn(*m_postfix, defaults.m_cid_assemb_postfix);
    m_assembly.m_cid_options_resend_reg_modem = m_resendRegistration->isChecked();
}

void CidLineBox::ChooseTemplate()
{
    QMenu menu(this);
    menu.addAction("Отмена");
    menu.addSeparator();
    for (const s_cid_template& preset : CidStandardTemplates()) {
        menu.addAction(preset.name, this, [this, &preset] {
            const bool resend = m_assembly.m_cid_options_resend_reg_modem;
            m_assembly = preset.assembly;
            m_assembly.m_cid_options_resend_reg_modem = resend;
            ShowLine();
        });
    }
    menu.exec(QCursor::pos());
}
