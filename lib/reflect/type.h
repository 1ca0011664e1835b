#pragma once
// Describes types at run time. A plain struct has one table of (name, offset, type). The JSON reader and writer, the
// MySQL row reader and debug() all use it, so they are ordinary functions that are compiled only once.
#include <boost/pfr/core.hpp>
#include <chrono>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "lib/reflect/token.h"
#include "lib/reflect/words.h"

namespace json {
class Reader;
class Writer;
}  // namespace json

// Times are in UTC and whole seconds, as in the database.
using DateTime = std::chrono::sys_seconds;
using Date = std::chrono::year_month_day;

namespace reflect {

struct Type;
using TypeOf = const Type& (*)();  // a function, so that a record can contain a list of its own type

enum class Kind : uint8_t {
  Boolean,
  Integer,
  Real,
  Text,
  Word,
  DateTime,
  Date,
  Optional,
  List,
  Map,
  Record,
  Choice,
  Custom
};

struct Field {
  std::string_view name;
  TypeOf type;
  size_t offset;
  std::string_view key;    // in JSON; the same as the name, unless the record has a Spelling for it
  std::string_view alias;  // a second key that readers accept, or empty
};

// Gives a field another key in JSON. A record lists these in  static constexpr Spelling spellings[] = {...};
struct Spelling {
  std::string_view field, key, alias = {};
};

struct Type {
  Kind kind;
  std::string_view name;  // of a record, a token or an enumeration, as declared
  size_t size = 0;        // of a number or an enumeration's value
  bool is_signed = false;
  bool may_be_missing = false;          // readers leave the value unchanged if the JSON has no such key
  bool omitted_when_absent = false;     // writers omit the key if the value is absent
  bool absent_when_unreadable = false;  // if a database column contains no valid value
  bool is_flattened = false;            // fields_of replaces it with its own fields
  TypeOf element = nullptr;  // of an optional, a list, or the values of a map; for Custom, a type with the same JSON
  std::span<const Field> fields = {};
  std::span<const TypeOf> alternatives = {};  // of a choice, whose tags are in `words`; null for one without data
  std::span<const std::string_view> words = {}, json_words = {}, names = {};
  std::span<const OlderWord> older_json_words = {};
  std::string (*column_error)(std::string_view text) = nullptr;  // for an unknown word in a database column

  const void* (*get)(const void* optional) = nullptr;  // returns null if absent
  void* (*emplace)(void* optional) = nullptr;          // creates a new value
  void (*clear)(void* optional_or_list) = nullptr;
  size_t (*count)(const void* list) = nullptr;
  const void* (*at)(const void* list, size_t index) = nullptr;
  void* (*append)(void* list) = nullptr;
  void (*each)(const void* map, void* context,
               void (*visit)(void* context, std::string_view key, const void* value)) = nullptr;
  void* (*insert)(void* map, std::string_view key) = nullptr;  // replaces the key's current value
  size_t (*chosen)(const void* choice) = nullptr;
  const void* (*content)(const void* choice) = nullptr;
  void* (*choose)(void* choice, size_t alternative) = nullptr;  // creates a new value

  void (*write_json)(const void* value, json::Writer& writer) = nullptr;
  bool (*read_json)(void* value, json::Reader& reader) = nullptr;  // returns false after reader.fail(...)
};

template <class T>
const Type& type_of();

// An optional field that is omitted from JSON if it is absent, instead of being written as null.
template <class T>
struct OmitEmpty : std::optional<T> {
  using std::optional<T>::optional;
  using std::optional<T>::operator=;
};
// A database column that may contain invalid values, which count as absent.
template <class T>
struct IfReadable : std::optional<T> {
  using std::optional<T>::optional;
  using std::optional<T>::operator=;
};
// A field with a default, which is the value in the record's declaration. It is used if the JSON has no such key.
template <class T>
struct Defaulted {
  T value{};
  Defaulted() = default;
  Defaulted(T from) : value(std::move(from)) {}
  operator const T&() const { return value; }
  bool operator==(const Defaulted&) const = default;
};
// A group of fields that several records share. They are read and written as if they were declared in the record
// itself, also in JSON.
template <class T>
struct Flattened : T {
  Flattened() = default;
  Flattened(T from) : T(std::move(from)) {}
};

namespace detail {
template <class T>
struct Holder {
  const T value;
};
template <class T>
extern const Holder<T> nowhere;  // never defined, because only the names of its members are used
template <class P>
struct Pointer {
  P p;
};
template <Pointer P>
constexpr std::string_view spelled_member() {
  std::string_view text = __PRETTY_FUNCTION__;
  auto value = text.find("value.");  // "{anonymous}" may follow, so a single bracket is not the end
  text = text.substr(0, std::min(text.find(")}", value), text.find("}]", value)));
  text = text.substr(text.rfind(':') + 1);
  return text.substr(0, text.find(')'));  // newer versions of Boost put the member into another pair of brackets
}
constexpr std::string_view without_trailing_underscore(std::string_view name) {  // for keywords: class_ means "class"
  return name.ends_with('_') ? name.substr(0, name.size() - 1) : name;
}

template <class T>
struct IsOptional : std::false_type {};
template <class T>
struct IsOptional<std::optional<T>> : std::true_type {
  using Element = T;
};
template <class T>
struct IsOptional<OmitEmpty<T>> : std::true_type {
  using Element = T;
};
template <class T>
struct IsOptional<IfReadable<T>> : std::true_type {
  using Element = T;
};
template <class T>
struct IsList : std::false_type {};
template <class T>
struct IsList<std::vector<T>> : std::true_type {};
template <class T>
struct IsMap : std::false_type {};
template <class V>
struct IsMap<std::map<std::string, V>> : std::true_type {};
template <class T>
struct IsDefaulted : std::false_type {};
template <class T>
struct IsDefaulted<Defaulted<T>> : std::true_type {
  using Value = T;
};
template <class T>
struct IsFlattened : std::false_type {};
template <class T>
struct IsFlattened<Flattened<T>> : std::true_type {
  using Group = T;
};

std::vector<Field> with_groups_flattened(std::span<const Field> fields);

// A value of one of several types. In JSON, a tag says which: {"F": "m_123"}, or "W" for std::monostate.
//   struct ImageSource : std::variant<MediaFileToken, MediaUploadToken> {
//     using variant::variant;
//     static constexpr auto tags = words("F", "U");
//   };
template <class T>
concept IsChoice = requires {
  T::tags;
  typename T::variant;
};

template <class T, class... Alternatives>
Type describe_choice(const std::variant<Alternatives...>*) {
  using Variant = std::variant<Alternatives...>;
  static_assert(T::tags.size() == sizeof...(Alternatives), "a tag for each alternative");
  static constexpr TypeOf alternatives[] = {[] {
    if constexpr (std::is_same_v<Alternatives, std::monostate>) return TypeOf(nullptr);
    else return TypeOf(&type_of<Alternatives>);
  }()...};
  return {.kind = Kind::Choice,
          .name = spelled_type<T>(),
          .alternatives = alternatives,
          .words = T::tags,
          .chosen = [](const void* p) { return static_cast<const T*>(p)->index(); },
          .content = [](const void* p) -> const void* {
            return std::visit([](const auto& value) -> const void* { return &value; },
                              static_cast<const Variant&>(*static_cast<const T*>(p)));
          },
          .choose = [](void* p, size_t alternative) -> void* {
            void* place = nullptr;
            [&]<size_t... I>(std::index_sequence<I...>) {
              ((I == alternative ? void(place = &static_cast<T*>(p)->template emplace<I>()) : void()), ...);
            }(std::index_sequence_for<Alternatives...>());
            return place;
          }};
}

template <class T>
std::span<const Field> fields_of() {
  static constexpr size_t count = boost::pfr::tuple_size_v<T>;
  static const auto fields = []<size_t... I>(std::index_sequence<I...>) {
    alignas(T) static char room[sizeof(T)];  // never contains a T; only the addresses of its members are used
    auto& record = reinterpret_cast<T&>(room);
    std::array<Field, count> table{
        Field{without_trailing_underscore(spelled_member<Pointer{&boost::pfr::get<I>(nowhere<T>.value)}>()),
              &type_of<std::remove_cvref_t<decltype(boost::pfr::get<I>(record))>>,
              static_cast<size_t>(reinterpret_cast<char*>(&boost::pfr::get<I>(record)) - room),
              {},
              {}}...};
    for (Field& field : table) {
      field.key = field.name;
      if constexpr (requires { T::spellings; })
        for (const Spelling& spelling : T::spellings)
          if (spelling.field == field.name) field.key = spelling.key, field.alias = spelling.alias;
    }
    return with_groups_flattened(table);
  }(std::make_index_sequence<count>());
  return fields;
}

template <class T>
Type describe() {
  if constexpr (
      requires(const T& value, json::Writer& writer) { value.write_json(writer); } ||
      requires(T& value, json::Reader& reader) { value.read_json(reader); }) {
    Type type{.kind = Kind::Custom, .name = spelled_type<T>(), .size = sizeof(T)};
    if constexpr (requires(const T& value, json::Writer& writer) { value.write_json(writer); })
      type.write_json = [](const void* value, json::Writer& writer) {
        static_cast<const T*>(value)->write_json(writer);
      };
    if constexpr (requires(T& value, json::Reader& reader) { value.read_json(reader); })
      type.read_json = [](void* value, json::Reader& reader) { return static_cast<T*>(value)->read_json(reader); };
    if constexpr (requires { T::may_be_missing; }) type.may_be_missing = T::may_be_missing;
    if constexpr (requires { typename T::SameJson; }) type.element = &type_of<typename T::SameJson>;
    return type;
  } else if constexpr (std::is_same_v<T, bool>) {
    return {.kind = Kind::Boolean, .name = "bool", .size = 1};
  } else if constexpr (std::is_integral_v<T>) {
    return {.kind = Kind::Integer, .name = "integer", .size = sizeof(T), .is_signed = std::is_signed_v<T>};
  } else if constexpr (std::is_floating_point_v<T>) {
    return {.kind = Kind::Real, .name = "real", .size = sizeof(T)};
  } else if constexpr (std::is_same_v<T, std::string>) {
    return {.kind = Kind::Text, .name = {}};
  } else if constexpr (AnyToken<T>) {
    return {.kind = Kind::Text, .name = T::type_name()};  // a token has the same address as its text
  } else if constexpr (std::is_same_v<T, ::DateTime>) {
    return {.kind = Kind::DateTime, .name = "DateTime"};
  } else if constexpr (std::is_same_v<T, ::Date>) {
    return {.kind = Kind::Date, .name = "Date"};
  } else if constexpr (Enumeration<T>) {
    return {.kind = Kind::Word,
            .name = spelled_type<T>(),
            .size = sizeof(T),
            .words = Words<T>::words,
            .json_words = Words<T>::json_words,
            .names = names<T>(),
            .older_json_words = Words<T>::older_json_words,
            .column_error = [](std::string_view text) {
              if constexpr (requires { column_error(T{}, text); }) return column_error(T{}, text);
              else return from_str<T>(text).error().message;
            }};
  } else if constexpr (IsOptional<T>::value) {
    using Element = typename IsOptional<T>::Element;
    return {.kind = Kind::Optional,
            .name = {},
            .may_be_missing = true,
            .omitted_when_absent = std::is_same_v<T, OmitEmpty<Element>>,
            .absent_when_unreadable = std::is_same_v<T, IfReadable<Element>>,
            .element = &type_of<Element>,
            .get = [](const void* p) -> const void* {
              auto& o = *static_cast<const T*>(p);
              return o ? &*o : nullptr;
            },
            .emplace = [](void* p) -> void* { return &static_cast<T*>(p)->emplace(); },
            .clear = [](void* p) { static_cast<T*>(p)->reset(); }};
  } else if constexpr (IsDefaulted<T>::value) {
    Type type = describe<typename IsDefaulted<T>::Value>();
    type.may_be_missing = true;
    return type;
  } else if constexpr (IsList<T>::value) {
    using Element = typename T::value_type;
    return {.kind = Kind::List,
            .name = {},
            .element = &type_of<Element>,
            .clear = [](void* p) { static_cast<T*>(p)->clear(); },
            .count = [](const void* p) { return static_cast<const T*>(p)->size(); },
            .at = [](const void* p, size_t i) -> const void* { return &(*static_cast<const T*>(p))[i]; },
            .append = [](void* p) -> void* { return &static_cast<T*>(p)->emplace_back(); }};
  } else if constexpr (IsMap<T>::value) {
    return {.kind = Kind::Map,
            .name = {},
            .element = &type_of<typename T::mapped_type>,
            .clear = [](void* p) { static_cast<T*>(p)->clear(); },
            .count = [](const void* p) { return static_cast<const T*>(p)->size(); },
            .each =
                [](const void* p, void* context, void (*visit)(void*, std::string_view, const void*)) {
                  for (const auto& [key, value] : *static_cast<const T*>(p)) visit(context, key, &value);
                },
            .insert = [](void* p, std::string_view key) -> void* {
              return &(static_cast<T*>(p)->insert_or_assign(std::string(key), typename T::mapped_type()).first->second);
            }};
  } else if constexpr (IsChoice<T>) {
    return describe_choice<T>(static_cast<const typename T::variant*>(nullptr));
  } else if constexpr (IsFlattened<T>::value) {
    Type type = describe<typename IsFlattened<T>::Group>();
    type.is_flattened = true;
    return type;
  } else {
    static_assert(std::is_aggregate_v<T>, "a record is a plain struct");
    return {.kind = Kind::Record, .name = spelled_type<T>(), .size = sizeof(T), .fields = fields_of<T>()};
  }
}
}  // namespace detail

template <class T>
const Type& type_of() {
  static const Type type = detail::describe<T>();
  return type;
}

std::string debug(const Type& type, const void* value);
std::string debug_in_full(const Type& type, const void* value);
// Lists the words that a reader accepts: "one of `a`, `b`, `c`", "`a` or `b`", or "`a`".
std::string one_of(std::span<const std::string_view> words);

}  // namespace reflect

// Returns any value as text for the log: "text", Some(3), MediaFileToken("m_..."), Name { field: value }. Like
// quoted_text(), it cuts the text off at the length of a log line.
template <class T>
std::string debug(const T& value) {
  if constexpr (std::is_convertible_v<const T&, std::string_view>) return quoted_text(value);
  else return reflect::debug(reflect::type_of<T>(), &value);
}
template <class T>
std::string debug_in_full(const T& value) {
  return reflect::debug_in_full(reflect::type_of<T>(), &value);
}
