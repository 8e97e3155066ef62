#include "Products/trellanePlayer/TrellanePlayerApp.h"

#include <QApplication>

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    CtrellanePlayerApp player;
    if (!player.InitInstance(QApplication::arguments().mid(1))) {
        player.ExitInstance();
        return 1;
    }
    const int result = QApplication::exec();
    player.ExitInstance();
    return result;
}
