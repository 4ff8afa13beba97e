#pragma once
// A splitter that keeps the shares of its panes when it is resized; only dragging a bar changes them.

#include <QSplitter>

#include <vector>

class QXUISplitterWnd : public QSplitter {
public:
    explicit QXUISplitterWnd(Qt::Orientation orientation);

    void setShares(std::vector<double> shares);
    const std::vector<double>& getShares() const { return shares_; }

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void apply();

    std::vector<double> shares_;
};
