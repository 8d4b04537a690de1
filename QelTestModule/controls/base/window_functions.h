// Small helpers for windows and menus. A menu is any widget with actions.
#pragma once

#include <QRect>
#include <QString>
#include <vector>

class QMenu;
class QWidget;

// Waits, and serves events and posted messages meanwhile. Above 10 ms it waits the next multiple of 30.
void delay_msg(int milliseconds);

std::vector<QWidget*> getToplevelWindows();
QRect GetItemRectInClient(const QWidget* widget);  // in its parent, else on the screen; empty for null

// Of the menu's own items, the first one with exactly this text. False or null: there is none.
bool ChangeMenuName(QWidget* menu, const QString& text, const QString& newText);  // it loses command and sub-menu
bool DeleteMenu(QWidget* menu, const QString& text);
QMenu* FindMenu(const QWidget* menu, const QString& text);  // its sub-menu
