/*
 * Turns a context into a stream of bytes and back, and wraps that stream in a small header for
 * files. Writing puts tolerances first and then one record for each object, ordered so that
 * references point backwards where they can. Reading parses all records before it makes a context,
 * then creates the objects in such an order through the same calls an application uses. Reader
 * throws EndOfData when bytes run out, and the functions that read turn this into null. Writer and
 * Reader know no field names, so both sides have to keep the same order and widths.
 */
#include "solver/api/DPKModelStream.h"

#include "solver/api/DPKAnalyticCurve.h"
#include "solver/api/DPKExtContext.h"
#include "solver/api/DPKExtCurve.h"
#include "solver/foundation/ReplaceFile.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <limits>
#include <memory>
#include <stdexcept>
#include <unordered_map>

namespace {

constexpr char StreamMagic[4] = {'D', 'P', 'K', 0};
// Readers refuse a higher number than this, so raise it when the layout changes in a way they
// can't follow.
constexpr int32_t StreamVersion = 0x40000;
// Up to this version the records follow right after the count.
constexpr int32_t LastVersionWithoutTolerances = 0x1000A;
constexpr char FileMagic[4] = {'D', 'P', 'K', '1'};
constexpr int32_t FileVersion = 1;

// Appends values as they lie in memory, in the machine's own byte order. Only plain values may go
// in: a pointer or a container would leave its address behind, not its content.
class Writer {
public:
    template <typename T>
    void Put(const T& value) {
        const char* first = reinterpret_cast<const char*>(&value);
        bytes.insert(bytes.end(), first, first + sizeof value);
    }
    // Replaces bytes already written and never grows the buffer, so the whole value has to lie
    // within it.
    template <typename T>
    void Overwrite(std::size_t place, const T& value) {
        std::memcpy(bytes.data() + place, &value, sizeof value);
    }
    std::vector<char> bytes;
};

// Also thrown for negative counts and lengths, which can't belong to a whole stream.
struct EndOfData : std::runtime_error {
    EndOfData() : runtime_error("the data end too early") {}
};

class Reader {
public:
    explicit Reader(std::span<const char> bytes) : rest_(bytes) {}

    // Checks before it moves on. The result points into the caller's bytes and lives no longer
    // than they do.
    const char* Take(std::size_t size) {
        if (size > rest_.size()) throw EndOfData();
        const char* first = rest_.data();
        rest_ = rest_.subspan(size);
        return first;
    }
    template <typename T>
    T Get() {
        T value;
        // Copied because a value may start at any byte, where reading it through a typed pointer
        // wouldn't be allowed.
        std::memcpy(&value, Take(sizeof value), sizeof value);
        return value;
    }
    template <typename T>
    std::vector<T> GetArray(int32_t count) {
        // Checked before anything is allocated, and by division so that the product can't
        // overflow. With 80 bytes left, 10 doubles pass and 11 throw.
        if (count < 0 || static_cast<std::size_t>(count) > rest_.size() / sizeof(T)) throw EndOfData();
        std::vector<T> items(static_cast<std::size_t>(count));
        const char* first = Take(items.size() * sizeof(T));
        if (count > 0) std::memcpy(items.data(), first, items.size() * sizeof(T));
        return items;
    }

private:
    std::span<const char> rest_;
};

// Visits things so that each comes after those it needs; needs(i, k) is the k-th need of i, or -1 behind the last.
template <typename Needs, typename Visit>
void VisitInOrder(std::size_t count, Needs needs, Visit visit) {
    // An open thing and the next of its needs to look at. Keeping these in a vector lets long
    // chains of references run without deep recursion.
    struct Step {
        std::size_t thing;
        int need;
    };
    std::vector<char> reached(count);
    std::vector<Step> open;
    for (std::size_t first = 0; first < count; ++first) {
        if (reached[first]) continue;
        reached[first] = 1;
        open.push_back({first, 0});
        while (!open.empty()) {
            const std::size_t thing = open.back().thing;
            // The need is counted on before anything is pushed, since push_back may move the
            // steps. If 0 needs 2 and nothing else has needs, three things are visited as 2, 0, 1.
            const auto next = needs(thing, open.back().need++);
            if (next < 0) {
                open.pop_back();
                visit(thing);
            } else if (next < static_cast<std::ptrdiff_t>(count) && !reached[next]) {
                reached[next] = 1;
                open.push_back({static_cast<std::size_t>(next), 0});
            }
        }
    }
}

// ReadRecord takes the fields in this same order; change both together. The three counts stand
// before the three arrays.
void WriteObject(Writer& out, DPKExtContext& context, const DPKExtObject& object) {
    out.Put(object.GetKind());
    out.Put(object.GetHandle());
    out.Put<int32_t>(object.GetParamCount());
    out.Put<int32_t>(object.GetRefCount());
    out.Put<int32_t>(object.GetIntCount());
    for (int i = 0; i < object.GetParamCount(); ++i) out.Put(object.GetParam(i));
    for (int i = 0; i < object.GetRefCount(); ++i) out.Put(object.GetRef(i));
    for (int i = 0; i < object.GetIntCount(); ++i) out.Put(object.GetInt(i));

    DPKDataRequest request{0, object.GetUserData(), nullptr};
    // Without a good answer from the application the length is 0 and no bytes follow, so the
    // record stays readable.
    const bool isAnswered = context.Request(object.GetHandle(), DPK_REQUEST_SAVE_DATA, &request) == 0 &&
                            request.length > 0 && request.bytes;
    const int32_t length = isAnswered ? request.length : 0;
    out.Put(length);
    const char* data = static_cast<const char*>(request.bytes);
    if (length > 0) out.bytes.insert(out.bytes.end(), data, data + length);
}

// The numbers are copies, but data is a view into the stream, which has to outlive the record.
struct Record {
    int32_t kind;
    DPKHandle handle;
    std::vector<double> reals;
    std::vector<DPKHandle> references;
    std::vector<int32_t> integers;
    std::span<const char> data;
};

Record ReadRecord(Reader& in) {
    Record record;
    record.kind = in.Get<int32_t>();
    record.handle = in.Get<DPKHandle>();
    const int32_t reals = in.Get<int32_t>(), references = in.Get<int32_t>(), integers = in.Get<int32_t>();
    record.reals = in.GetArray<double>(reals);
    record.references = in.GetArray<DPKHandle>(references);
    record.integers = in.GetArray<int32_t>(integers);
    const int32_t length = in.Get<int32_t>();
    if (length < 0) throw EndOfData();
    record.data = {in.Take(static_cast<std::size_t>(length)), static_cast<std::size_t>(length)};
    return record;
}

// Without an application that knows the curve, the solver has to know its shape.
bool CreateOwnCurve(DPKExtContext& context, const Record& record) {
    // The bytes the application once saved with the curve are taken as its shape. If they don't
    // describe one, or the frame isn't four usable numbers, the curve is left out.
    const auto shape = DPKAnalyticCurve::FromData(record.data);
    constexpr std::size_t frameReals = 4;
    if (!shape || record.reals.size() != frameReals || !DPKAreUsable(record.reals)) return false;
    auto curve = std::make_unique<DPKExtCurve>(context, DPKObjectData{DPK_CURVE, record.reals, {}, {}});
    curve->SetShape(std::make_unique<DPKAnalyticCurve>(*shape));
    return context.SetHandle(record.handle, std::move(curve)) == DPK_OK;
}

// A record that can't be made is skipped and the load goes on, so a model may come back with fewer
// objects than were saved.
void CreateObject(DPKContext context, const Record& record) {
    if (record.handle == 0) return;
    const auto count = [](const auto& items) { return static_cast<int32_t>(items.size()); };
    const bool isCreated =
        record.kind == DPK_CURVE && !context->HasRequestCallback()
            ? CreateOwnCurve(*context, record)
            : DPKCreateObject(context, record.kind, record.handle, count(record.reals), record.reals.data(),
                              count(record.references), record.references.data(), count(record.integers),
                              record.integers.data()) != 0;
    if (!isCreated) return;
    // The object exists by now, so the application can be asked under its handle. It has to copy
    // the bytes it wants to keep: those of a file are gone when the load returns. Without an
    // answer the user data are null.
    DPKDataRequest request{static_cast<int32_t>(record.data.size()), nullptr, record.data.data()};
    const bool isAnswered =
        context->HasRequestCallback() && context->Request(record.handle, DPK_REQUEST_LOAD_DATA, &request) == 0;
    DPKSetObjectUserData(context, record.handle, isAnswered ? request.userData : nullptr);
}

} // namespace

std::vector<char> DPKWriteModel(DPKExtContext& context) {
    Writer out;
    out.Put(StreamMagic);
    out.Put(StreamVersion);
    const std::size_t countPlace = out.bytes.size();
    // Holds the place of the count, which is filled in at the end.
    out.Put<int32_t>(0);
    out.Put(context.Precision());
    out.Put(context.AngularTolerance());
    out.Put(context.LinearTolerance());

    std::vector<const DPKExtObject*> objects;
    std::unordered_map<DPKHandle, std::ptrdiff_t> places;
    // A set that is fixed can't join another any more, so constraints come last.
    for (const int32_t family : {DPK_ANY_GEOMETRY, DPK_ANY_CONSTRAINT})
        for (DPKHandle handle = context.Objects().First(family, 0); handle;
             handle = context.Objects().Next(family, 0, handle)) {
            // The index is taken before the object is added, so it is the place the object is
            // about to get.
            places[handle] = static_cast<std::ptrdiff_t>(objects.size());
            objects.push_back(context.GetObject(handle));
        }
    VisitInOrder(
        objects.size(),
        [&](std::size_t i, int need) -> std::ptrdiff_t {
            if (need >= objects[i]->GetRefCount()) return -1;
            const auto found = places.find(objects[i]->GetRef(need));
            // A handle that isn't in the model gives the size, which VisitInOrder passes over.
            // Returning -1 would end the list and lose the needs behind it.
            return found == places.end() ? static_cast<std::ptrdiff_t>(objects.size()) : found->second;
        },
        [&](std::size_t i) { WriteObject(out, context, *objects[i]); });
    out.Overwrite(countPlace, static_cast<int32_t>(objects.size()));
    // A member isn't moved by a plain return, so without std::move the whole stream would be
    // copied.
    return std::move(out.bytes);
}

// Null when the bytes have another format, a newer version or an early end, or when memory runs
// out. A context already begun is then removed by its holder.
DPKContext DPKReadModel(std::span<const char> bytes, DPKRequestCallback callback) try {
    Reader in(bytes);
    if (std::memcmp(in.Take(sizeof StreamMagic), StreamMagic, sizeof StreamMagic) != 0) return nullptr;
    const int32_t version = in.Get<int32_t>(), count = in.Get<int32_t>();
    if (version > StreamVersion || count < 0) return nullptr;
    double linear = 0, angular = 0; // the usual ones
    if (version > LastVersionWithoutTolerances) {
        // Still has to be read, to reach the tolerances behind it.
        in.Get<double>(); // the precision follows from the tolerances
        angular = in.Get<double>();
        linear = in.Get<double>();
    }
    std::vector<Record> records;
    // Nothing is reserved for the count, which may be wrong; each record has to be there first. No
    // context exists yet, so cut data never reach the application's callback.
    for (int32_t i = 0; i < count; ++i) records.push_back(ReadRecord(in));
    // Older streams have them in any order.
    std::ranges::stable_partition(records, [](const Record& record) { return !DPKIsConstraintKind(record.kind); });
    std::unordered_map<DPKHandle, std::ptrdiff_t> places; // the first record of a handle counts
    // Only after the partition, since the places are indices into the new order.
    for (int32_t i = 0; i < count; ++i) places.try_emplace(records[i].handle, i);

    struct Remove {
        void operator()(DPKContext context) const { DPKRemoveContext(context); }
    };
    std::unique_ptr<DPKExtContext, Remove> context(DPKCreateContextWithCallback(linear, angular, callback));
    if (!context) return nullptr;
    VisitInOrder(
        records.size(),
        [&](std::size_t i, int need) -> std::ptrdiff_t {
            if (need >= static_cast<int>(records[i].references.size())) return -1;
            const auto found = places.find(records[i].references[need]);
            return found == places.end() ? count : found->second;
        },
        [&](std::size_t i) { CreateObject(context.get(), records[i]); });
    // From here the caller owns the context.
    return context.release();
} catch (const EndOfData&) {
    return nullptr;
} catch (const std::bad_alloc&) {
    return nullptr;
}

// The stream stays in the context, so that a pointer to its bytes can be handed out.
const std::vector<char>& DPKExtContext::BuildStream() { return stream_ = DPKWriteModel(*this); }

// A caller without a length vouches for the stream.
DPKContext DPKCreateContextFromBuffer(const void* model, DPKRequestCallback callback) {
    if (!model) return nullptr;
    constexpr std::size_t unknown = std::numeric_limits<std::ptrdiff_t>::max() / 2;
    DPKContext context = DPKReadModel({static_cast<const char*>(model), unknown}, callback);
    // Unlike a file, a stream that can't be read gives an empty context with the usual tolerances.
    // Only a null model is answered with null before any is tried.
    return context ? context : DPKCreateContextWithCallback(0, 0, callback);
}

const void* DPKGetContextBuffer(DPKContext context, int32_t* length) {
    if (length) *length = 0;
    if (!context) return nullptr;
    // The bytes belong to the context, and the next call for it, also from DPKSaveContextToFile,
    // replaces them.
    const std::vector<char>& stream = context->BuildStream();
    if (length) *length = static_cast<int32_t>(stream.size());
    return stream.data();
}

int32_t DPKSaveContextToFile(DPKContext context, const char* path) try {
    if (!context || !path) return DPK_REFUSED;
    int32_t length = 0;
    const char* stream = static_cast<const char*>(DPKGetContextBuffer(context, &length));
    // The file is put together in memory first, so that ReplaceFile gets it whole: magic, version,
    // precision, length, stream.
    Writer out;
    out.Put(FileMagic);
    out.Put(FileVersion);
    out.Put(DPKGetPrecision(context));
    out.Put(length);
    out.bytes.insert(out.bytes.end(), stream, stream + length);

    return ReplaceFile(path, {out.bytes.data(), out.bytes.size()}) ? DPK_OK : DPK_REFUSED;
} catch (const std::bad_alloc&) {
    return DPK_REFUSED;
}

DPKContext DPKLoadContextFromFile(const char* path, DPKRequestCallback callback) try {
    if (!path) return nullptr;
    // With an error code, a missing or unreadable path gives false here instead of an exception.
    std::error_code none;
    if (!std::filesystem::is_regular_file(path, none)) return nullptr; // a pipe may never end
    // Opened at the end so that tellg gives the size; the reading below has to go back to the
    // start.
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    const std::streamoff size = file ? static_cast<std::streamoff>(file.tellg()) : 0;
    if (size <= 0 || size > std::numeric_limits<int32_t>::max()) return nullptr;
    std::vector<char> bytes(static_cast<std::size_t>(size));
    file.seekg(0);
    if (!file.read(bytes.data(), size)) return nullptr;

    Reader in(bytes);
    if (std::memcmp(in.Take(sizeof FileMagic), FileMagic, sizeof FileMagic) != 0) return nullptr;
    if (in.Get<int32_t>() > FileVersion) return nullptr;
    const double precision = in.Get<double>();
    const int32_t length = in.Get<int32_t>();
    if (length < 0) return nullptr;
    const std::size_t payload = static_cast<std::size_t>(length);
    // A length beyond the end of the file throws, and bytes behind the stream are ignored.
    DPKContext context = DPKReadModel({in.Take(payload), payload}, callback);
    // DPKReadModel drops the precision in the stream, so the one from the file's header is set
    // here, once the context exists.
    if (context) DPKSetPrecision(context, precision);
    return context;
} catch (const EndOfData&) {
    return nullptr;
} catch (const std::bad_alloc&) {
    return nullptr;
}
