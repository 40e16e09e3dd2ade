#include "station/widgets/dialogs/client_failure_dialog.h"

Cask1_DIALOG::Cask1_DIALOG(QWidget* parent) : FormDialog(parent, "clientFailure", {})
{
    Add(MakeNote("   Не удалось запустить клиент. Может быть. не включена или неисправна СЕТЬ, и программа не видит "
                 "сервер и его базу. Также, могут не совпадать НАСТРОЙКИ подключения на клиенте и сервере. "
                 "Попробуйте ещё раз после устранения неполадок."));
    Add(MakeNote("  Если  хотите поменять настройки клиента, переведите программу в режим сервера (кнопка S).\n"
                 "   Иначе просто нажмите на кнопку Выход"));
    auto* exit = MakeButton("exit", "Выход", [this] { accept(); });
    Add(InRow({MakeSmallButton("becomeServer", "S", [this] { done(kBecomeServer); }), Stretch{}, exit}));
    exit->setDefault(true);
    exit->setFocus();
    setMinimumWidth(480);
}
