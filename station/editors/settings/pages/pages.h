#pragma once

// The tabs of the settings sheet. A page shows the current values when it is made.

class QWidget;
struct SettingsContext;

QWidget* MakeCommonPage(const SettingsContext& context);
QWidget* MakeOperatorsPage(const SettingsContext& context);
QWidget* MakeObjectsPage(const SettingsContext& context);
QWidget* MakeNumberShiftsPage(const SettingsContext& context);
QWidget* MakeObjectTypesPage(const SettingsContext& context);
QWidget* MakeFontsPage(const SettingsContext& context);
QWidget* MakeHolidaysPage(const SettingsContext& context);
QWidget* MakeNetworkPage(const SettingsContext& context);
QWidget* MakeMailAndSmsPage(const SettingsContext& context);
QWidget* MakeFeedbackPage(const SettingsContext& context);
QWidget* MakeServicesPage(const SettingsContext& context);
QWidget* MakeModemsPage(const SettingsContext& context);
QWidget* MakeKeyFobsPage(const SettingsContext& context);
QWidget* MakeResponseTeamsPage(const SettingsContext& context);
QWidget* MakeDatabaseOperationsPage(const SettingsContext& context);
