#pragma once
// Names what the diagram shows, with a key to its colours.

#include <QAbstractScrollArea>

class IQXObject;

class QXUILabelView : public QAbstractScrollArea {
public:
    explicit QXUILabelView(QWidget* parent);

    void setObject(const IQXObject* object);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    QSize measure() const;
    void layoutBars();

    const IQXObject* object_ = nullptr;
};
