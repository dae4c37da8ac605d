/*
 * Each function asks Qt for a standard place, has the folder made with its parents, and returns
 * the path converted from UTF-8, with a slash at its end.
 */
#include <QDir>
#include <QStandardPaths>

#include "platform/code_page.h"
#include "platform/files.h"

static std::string made(QString folder) {
  QDir().mkpath(folder);
  if (!folder.endsWith('/')) folder += '/';
  return from_utf8(folder.toStdString());
}

std::string temporary_folder() { return made(QDir::tempPath()); }

std::string documents_folder() {
  return made(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
}

std::string configuration_folder() {
  return made(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/quorvald");
}
