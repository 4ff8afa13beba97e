#pragma once
// Ties a kind of document to its windows and files: makes, opens and keeps the documents of that kind.

#include <QString>

#include <functional>
#include <memory>
#include <vector>

namespace desktop {

class ChildFrame;
class Document;
class View;

struct DocumentTexts {
    QString windowTitle;
    QString documentName; // "Noname": new documents are Noname1, Noname2 ...
    QString newName;
    QString filterName; // "Sketches (*.dpk)"
    QString extension;  // ".dpk"
    QString typeId;
    QString typeName;

    // From one text whose fields are separated by line ends.
    static DocumentTexts Parse(const QString& text);
    QString FileFilter() const;
};

class DocumentTemplate {
public:
    using MakeDocument = std::function<std::unique_ptr<Document>()>;
    using MakeView = std::function<std::unique_ptr<View>()>;
    using MakeFrame = std::function<std::unique_ptr<ChildFrame>()>;

    DocumentTemplate(DocumentTexts texts, MakeDocument makeDocument, MakeView makeView, MakeFrame makeFrame = {});
    virtual ~DocumentTemplate();

    const DocumentTexts& GetTexts() const { return texts_; }
    std::vector<Document*> GetDocuments() const;

    // An empty path makes a new document; a file that is open already comes to the front. Null: it failed and nothing
    // is left of it.
    virtual Document* OpenDocumentFile(const QString& path = {}, bool visible = true);
    // Null when the documents of this kind use the main frame.
    virtual ChildFrame* CreateNewFrame(Document& document);
    // The frame is null when the main frame serves. Shows the window and gives its views their first update.
    virtual void InitialUpdateFrame(ChildFrame* frame, Document& document, bool visible = true);

    Document* CreateNewDocument();
    Document* FindDocument(const QString& path) const;
    // The document that has the file open comes to the front; null: there is none.
    Document* BringUp(const QString& path) const;
    bool MatchesPath(const QString& path) const;
    // False: the user cancelled or a save failed.
    virtual bool SaveAllModified();
    virtual void CloseAllDocuments();
    // The document dies when control returns to the event loop.
    void RemoveDocument(Document* document);

    std::unique_ptr<View> CreateView() const { return makeView_ ? makeView_() : nullptr; }

private:
    bool Fill(Document& document, const QString& path);

    DocumentTexts texts_;
    MakeDocument makeDocument_;
    MakeView makeView_;
    MakeFrame makeFrame_;
    std::vector<std::unique_ptr<Document>> documents_;
    int newDocuments_ = 0;
};

} // namespace desktop
