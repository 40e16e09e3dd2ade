#include "receiver/shell/settings/rule_editor.h"

#include "receiver/shell/controls.h"
#include "receiver/shell/settings/code_table.h"

#include <QComboBox>
#include <QFormLayout>
#include <QGridLayout>
#include <QLabel>
#include <QMessageBox>
#include <QRegularExpressionValidator>
#include <QSpinBox>
#include <QTabWidget>

namespace {

constexpr auto kGroupsPattern = R"(\d{1,}((-\d{1,})|(,\d{1,})?){1,})";

QWidget* MakeTab(const QString& objectName, QWidget* content)
{
    auto* tab = MakeNamed<QWidget>(objectName);
    (new QVBoxLayout(tab))->addWidget(content);
    return tab;
}

QLabel* MakePartitionLabel(int partition)
{
    auto* label = new QLabel(QString::number(partition));
    label->setFrameShape(QFrame::StyledPanel);
    label->setAlignment(Qt::AlignCenter);
    label->setFixedWidth(50);
    return label;
}

/// The position of an entry is the partition that it stands for.
QComboBox* MakeReplacementCombo(int partition)
{
    auto* combo = MakeNamed<QComboBox>(QString("post_t_zone_%1").arg(partition));
    combo->addItem("не конвертировать");
    for (int replacement = 1; replacement <= kMaxReplacementPartition; ++replacement)
        combo->addItem(QString::number(replacement));
    return combo;
}

} // namespace

s_kyrel_security_item_editor::s_kyrel_security_item_editor(QWidget* parent, s_kyrel_security_rule rule)
    : SaveDialog(parent, "s_kyrel_security_item_editor", "Редактирование правила"), m_rule(std::move(rule)),
      m_tabs(MakeNamed<QTabWidget>("tabWidget")), m_name(MakeNamed<QLineEdit>("m_name")),
      m_password(MakeNumberEdit("adminpass")), m_groups(MakeNamed<QLineEdit>("groups")),
      m_replaceGroup(MakeNamed<QGroupBox>("post_replacegroup_ison", "Конвертирование ID групп")),
      m_replacementGroup(MakeNamed<QSpinBox>("post_replacegroup_val")), m_numberOffset(MakeNumberEdit("m_num_modif")),
      m_replacePartitions(MakeNamed<QGroupBox>("post_replacerazd_ison", "включено")), m_codes(new CodeTableBox)
{
    m_tabs->setUsesScrollButtons(false);
    m_tabs->addTab(MakeCommonTab(), "Общие");
    m_tabs->addTab(MakePartitionsTab(), "Конвертирование разделов при приёме");
    m_tabs->addTab(MakeTab("m_tab_conv_mes_codes", m_codes), "Конвертирование кодов при отправке в Contact-ID");
    SetContent(m_tabs);
    resize(642, 516);
    FillFromRule();
    m_name->setFocus();
}

QWidget* s_kyrel_security_item_editor::MakeCommonTab()
{
    m_password->setEchoMode(QLineEdit::Password);
    m_groups->setValidator(new QRegularExpressionValidator(QRegularExpression(kGroupsPattern), m_groups));

    m_replaceGroup->setCheckable(true);
    m_replacementGroup->setRange(0, kMaxReplacementGroup);
    (new QFormLayout(m_replaceGroup))->addRow("все группы заменять на ", m_replacementGroup);

    auto* offset = MakeNamed<QGroupBox>("groupBox", "Модификация номера объекта");
    (new QVBoxLayout(offset))->addWidget(m_numberOffset);

    auto* tab = MakeNamed<QWidget>("m_tab_com");
    auto* form = new QFormLayout(tab);
    form->addRow("Название правила", m_name);
    form->addRow("Пароль администратора", m_password);
    form->addRow("Фильтр ID групп\n(формат ввода: 1,2,4-6)", m_groups);
    form->addRow(m_replaceGroup);
    form->addRow(offset);
    return tab;
}

QWidget* s_kyrel_security_item_editor::MakePartitionsTab()
{
    m_replacePartitions->setCheckable(true);
    auto* grid = new QGridLayout(m_replacePartitions);
    grid->setVerticalSpacing(1);
    grid->addWidget(new QLabel("ф-серия"), 0, 0);
    grid->addWidget(new QLabel("ш-серия"), 0, 2);
    for (int partition = 1; partition <= kConvertiblePartitions; ++partition) {
        m_partitions[partition - 1] = MakeReplacementCombo(partition);
        grid->addWidget(MakePartitionLabel(partition), partition, 0);
        grid->addWidget(new QLabel("-->"), partition, 1);
        grid->addWidget(m_partitions[partition - 1], partition, 2);
    }
    grid->setColumnStretch(3, 1);
    grid->setRowStretch(kConvertiblePartitions + 1, 1);
    return MakeTab("m_tab_conv_part", m_replacePartitions);
}

void s_kyrel_security_item_editor::accept()
{
    if (m_password->text().isEmpty()) {
        m_tabs->setCurrentIndex(0);
        m_password->setFocus();
        QMessageBox::warning(this, windowTitle(), "Пароль администратора должен быть числом от 0 до 4294967295.");
        return;
    }
    s_number_ranges groups;
    groups.ParseNumberRanges(m_groups->text());
    if (groups.ranges.empty()) {
        m_tabs->setCurrentIndex(0);
        m_groups->setFocus();
        QMessageBox::warning(this, windowTitle(),
                             "С таким фильтром ID групп приёмник не примет сообщений ни от одного прибора. "
                             "Укажите группы, например 0 или 0-99.");
        return;
    }
    StoreToRule();
    QDialog::accept();
}

void s_kyrel_security_item_editor::FillFromRule()
{
    m_name->setText(m_rule.m_name);
    ShowNumber(*m_password, m_rule.adminpass);
    m_groups->setText(m_rule.groups.NumberRangesToText());
    m_replaceGroup->setChecked(m_rule.post_replacegroup_ison);
    m_replacementGroup->setValue(static_cast<int>(std::min(m_rule.post_replacegroup_val, kMaxReplacementGroup)));
    ShowNumber(*m_numberOffset, m_rule.m_num_modif);
    m_replacePartitions->setChecked(m_rule.post_replacerazd_ison);
    for (int i = 0; i < kConvertiblePartitions; ++i) {
        const int replacement = m_rule.post_t_zone[i];
        m_partitions[i]->setCurrentIndex(replacement >= 0 && replacement <= kMaxReplacementPartition ? replacement : 0);
    }
    m_codes->Show(m_rule.m_CID_userConverter);
}

void s_kyrel_security_item_editor::StoreToRule()
{
    m_rule.m_name = m_name->text();
    m_rule.adminpass = m_password->text().toUInt();
    m_rule.groups.ParseNumberRanges(m_groups->text());
    m_rule.post_replacegroup_ison = m_replaceGroup->isChecked();
    m_replacementGroup->interpretText();
    m_rule.post_replacegroup_val = m_replacementGroup->value();
    m_rule.m_num_modif = m_numberOffset->text().toUInt();
    m_rule.post_replacerazd_ison = m_replacePartitions->isChecked();
    std::ranges::transform(m_partitions, m_rule.post_t_zone.begin(), &QComboBox::currentIndex);
    m_rule.m_CID_userConverter = m_codes->Converter();
}
