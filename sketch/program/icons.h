#pragma once

#include "sketch/program/outline_texts.h"

#include <QIcon>

QIcon CommandIcon(int command); // null for commands without one
const QIcon& KindIcon(OutlineKind kind);
