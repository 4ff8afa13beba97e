#pragma once
// What a project document tells its windows: every change of the model, and requests to all of them.
//
// A view gets each hint at once, because objects die right after it: forget them at once, but repaint only with the
// next round of events (QWidget::update does that). During a search hints arrive once a second, in order.

#include "desktop/Document.h"
#include "scheduler/model/IQXObject.h"

enum class News {
    Refresh, // anything may have changed, as with a view's first update
    Created,
    Added, // by the user, who goes on with it
    Renamed,
    Changed,   // also by the value of one of its slots
    Destroyed, // the object is only good for comparing
    Replaced,  // by `other`, which is shown in its place from now on
    Attached,  // `other`, to the object
    Detached,
    Search,      // one of the project began or ended
    Calendar,    // the project's one or its use
    Format,      // digits of values
    CommitEdits, // take over open in-place edits: the project is about to be saved or searched
};

struct ModelHint : desktop::Hint {
    ModelHint(News news) : desktop::Hint{sent}, news(news) {}
    ModelHint(News news, IQXObject& object, IQXObject* other = nullptr)
        : desktop::Hint{sent}, news(news), type(object.getObjectType()), object(&object), other(other) {}

    // The hint as OnUpdate gets it; a view's first update (code 0) has no news.
    static ModelHint of(const desktop::Hint& hint) {
        return hint.code == sent ? static_cast<const ModelHint&>(hint) : ModelHint(News::Refresh);
    }
    // The object must not be touched any more.
    bool isGone() const { return news == News::Destroyed || news == News::Replaced; }

    News news;
    TQXObjectType type = otNone;
    IQXObject* object = nullptr;
    IQXObject* other = nullptr;

private:
    static constexpr int sent = 1;
};
