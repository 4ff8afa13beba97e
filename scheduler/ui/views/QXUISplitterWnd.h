#pragma once
// A splitter whose owner says how the room is shared, until the user drags a bar. The shares that the user has given
// stay when it is resized.

#include <QSplitter>

#include <functional>
#include <vector>

class QXUISplitterWnd : public QSplitter {
public:
    // The shares of all panes, which add up to 1, for so many pixels.
    using Sharing = std::function<std::vector<double>(int room)>;

    QXUISplitterWnd(Qt::Orientation orientation, Sharing sharing);

    void share();     // again, as the panes want other room now; nothing when the user has chosen
    void shareAnew(); // also when the user has chosen
    void choose(std::vector<double> shares);
    const std::vector<double>& getShares() const { return shares_; }

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    Sharing sharing_;
    std::vector<double> shares_;
    bool isChosen_ = false;
};
