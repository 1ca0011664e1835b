// Writes docs/openapi.json, the description of all endpoints for the authors of clients, from the endpoints' types.
#include <gtest/gtest.h>

#include <set>

#include "lib/files/filesys/filesys.h"
#include "lib/text/replace_all.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/common_responses/media_file_info.h"
#include "service/web/lumora_web/testing/test_server.h"

using reflect::Kind, reflect::Type;
using Source = EndpointDescription::Source;
using Texts = std::vector<std::string>;

static std::string joined(const Texts& texts, std::string_view separator = ",") {
  return fmt::format("{}", fmt::join(texts, separator));
}

// "rename_folder" becomes "RenameFolder".
static std::string type_name(std::string_view operation) {
  std::string name;
  // A letter is in upper case at the start and after each underscore, which itself is dropped.
  for (bool is_first = true; char letter : operation) {
    if (letter != '_') name += is_first ? static_cast<char>(std::toupper(letter)) : letter;
    is_first = letter == '_';
  }
  return name;
}

namespace {

// ---- The types of requests and replies ----

// A request may omit the fields that its reader doesn't require. A reply omits those that its writer leaves out. Forms
// and URLs can't contain null.
enum class Use : uint8_t { Json, FormOrUrl, Reply };

// Describes types as JSON schemas. Records and enumerations are named after their C++ types, and described only once.
class Schemas {
 public:
  // The endpoint whose types follow. If several types have the same name, the name of their first endpoint is added.
  std::string operation;

  // Returns the schema of a type, and calls itself for the types within it. Records, choices and
  // enumerations with a name are stored in named_, and the result is only a reference to them.
  std::string of(const Type& type, Use use) {
    switch (type.kind) {
      case Kind::Boolean: return R"({"type":"boolean"})";
      case Kind::Integer: return R"({"type":"integer"})";
      case Kind::Real: return R"({"type":"number"})";
      case Kind::Text: return R"({"type":"string"})";
      case Kind::DateTime: return R"({"type":"string","format":"date-time"})";
      case Kind::Date: return R"({"type":"string","format":"date"})";
      case Kind::Word: return word(type);
      // The element alone describes an optional value of a form or URL. Whether it may be missing
      // is up to the list of required fields.
      case Kind::Optional: return use == Use::FormOrUrl ? of(type.element(), use) : or_null(of(type.element(), use));
      case Kind::List: return R"({"type":"array","items":)" + of(type.element(), use) + "}";
      case Kind::Map: return R"({"type":"object","additionalProperties":)" + of(type.element(), use) + "}";
      // The content is described before it is stored under its name, so this relies on records
      // that don't contain themselves.
      case Kind::Record: return named(type.name, record(type, use));
      case Kind::Choice: return named(type.name, choice(type, use));
      case Kind::Custom: break;
    }
    // The type is recognised by the address of its description. Other custom types are described
    // by their element or, without one, by "{}", the schema that accepts any value.
    if (&type == &reflect::type_of<MediaFileDetails>()) return named(type.name, media_file());
    return type.element ? of(type.element(), use) : "{}";
  }

  std::string of_form(const Type& texts, std::string_view file_field) {
    return named(texts.name, record(texts, Use::FormOrUrl, file_field));
  }

  // Returns all named schemas, and replaces the numbers with names in all references to them, also in `text`.
  std::string definitions(std::string& text) const {
    std::map<std::string, std::string> by_name;
    for (size_t i = 0; i < named_.size(); ++i) by_name.emplace(name_of(i), named_[i].schema);
    Texts all;
    for (const auto& [name, schema] : by_name) all.push_back(fmt::format("\"{}\":{}", name, schema));
    auto schemas = joined(all, ",\n");
    // Stored schemas refer to each other, so the numbers are replaced in them as well as in the
    // text. The sign at both ends of a number keeps #1# from matching within #12#.
    for (size_t i = 0; i < named_.size(); ++i)
      for (auto* place : {&schemas, &text}) replace_all(*place, reference_to(i), "#/components/schemas/" + name_of(i));
    return schemas;
  }

 private:
  struct Named {
    // The operation is the one during which the schema was first stored, and serves to tell apart
    // schemas of the same name.
    std::string name, operation, schema;
  };

  // Stands in for the name until all types are known, because a later type of the same name
  // changes what name_of() returns.
  static std::string reference_to(size_t index) { return fmt::format("#{}#", index); }

  std::string name_of(size_t index) const {
    const auto& [name, operation, schema] = named_[index];
    // If two different schemas are called Folder, the one first seen in rename_folder becomes
    // FolderOfRenameFolder.
    return std::ranges::count(named_, name, &Named::name) == 1 ? name : name + "Of" + type_name(operation);
  }

  std::string named(std::string_view name, std::string schema) {
    // The schema is compared, too, since one record can have different schemas in a request and in
    // a reply, for example in its required fields.
    auto is_same = [&](const Named& other) { return other.name == name && other.schema == schema; };
    size_t index = std::ranges::find_if(named_, is_same) - named_.begin();
    // If nothing was found, the index equals the old size, which is the position of the new entry.
    if (index == named_.size()) named_.push_back({std::string(name), operation, std::move(schema)});
    return fmt::format(R"({{"$ref":"{}"}})", reference_to(index));
  }

  // Adds null to the type where that is enough: {"type":"string","format":"date"} becomes
  // {"type":["string","null"],"format":"date"}. A reference has no type to extend, and an
  // enumeration would still exclude null because it isn't among its words. Both become
  // alternatives in anyOf.
  static std::string or_null(const std::string& schema) {
    constexpr std::string_view start = R"({"type":")";
    if (!schema.starts_with(start) || schema.contains(R"("enum":)"))
      return fmt::format(R"({{"anyOf":[{},{{"type":"null"}}]}})", schema);
    auto end = schema.find('"', start.size());
    return fmt::format(R"({{"type":["{}","null"]{})", schema.substr(start.size(), end - start.size()),
                       schema.substr(end + 1));
  }

  static std::string word_of(std::span<const std::string_view> words) {
    return fmt::format(R"({{"type":"string","enum":["{}"]}})", fmt::join(words, R"(",")"));
  }

  std::string word(const Type& type) {
    auto schema = word_of(type.json_words);
    // An enumeration without a name is written out wherever it is used.
    return type.name.empty() ? schema : named(type.name, schema);
  }

  // The properties are complete "key":schema pairs, and the required keys already have their
  // quotes.
  static std::string object(const Texts& properties, const Texts& required) {
    if (properties.empty()) return R"({"type":"object"})";
    auto schema = fmt::format("{{\"type\":\"object\",\"properties\":{{\n{}}}", joined(properties, ",\n"));
    if (!required.empty()) schema += fmt::format(",\n\"required\":[{}]", joined(required));
    return schema + "}";
  }

  std::string record(const Type& type, Use use, std::string_view file_field = {}) {
    Texts properties, required;
    // The file isn't a field of the type, so it is added here, and it is required.
    if (!file_field.empty()) {
      properties.push_back(fmt::format(R"("{}":{{"type":"string","format":"binary"}})", file_field));
      required.push_back(fmt::format("\"{}\"", file_field));
    }
    for (const auto& field : type.fields) {
      const Type& value = field.type();
      // Such a field is described by its element, without null, and isn't required. Other optional
      // fields of a reply are there even when they are null, and so they are required.
      bool is_omitted = use == Use::Reply && value.omitted_when_absent;  // instead of being null
      properties.push_back(fmt::format("\"{}\":{}", field.key, of(is_omitted ? value.element() : value, use)));
      // In a reply, the writer decides whether a field is there. In a request, the reader decides
      // whether it may be missing.
      bool is_required = use == Use::Reply ? !is_omitted : !value.may_be_missing;
      if (is_required) required.push_back(fmt::format("\"{}\"", field.key));
    }
    return object(properties, required);
  }

  std::string choice(const Type& type, Use use) {
    Texts alternatives;
    for (size_t i = 0; i < type.words.size(); ++i) {
      auto tag = fmt::format("\"{}\"", type.words[i]);
      auto content = type.alternatives[i];
      // An alternative with content is an object whose only key is the tag, such as
      // {"circle":{...}}. One without content is just the word "circle".
      alternatives.push_back(content ? object({tag + ":" + of(content(), use)}, {tag}) : word_of({&type.words[i], 1}));
    }
    return fmt::format(R"({{"oneOf":[{}]}})", joined(alternatives));
  }

  std::string media_file() {
    // Collects the schemas of each key over all kinds of files. The set keeps equal ones once, so
    // anyOf is needed only if a key has different types.
    std::map<std::string, std::set<std::string>> types;
    const auto& files = fields_of_media_files();
    for (const auto& [names, fields] : files)
      for (const auto& [key, type] : fields) types[key].insert(of(type(), Use::Reply));
    Texts properties, required;
    for (const auto& [key, schemas] : types) {
      auto all = joined({schemas.begin(), schemas.end()});
      if (schemas.size() > 1) all = fmt::format(R"({{"anyOf":[{}]}})", all);
      properties.push_back(fmt::format("\"{}\":{}", key, all));
      // A field is required only if each kind of file has it.
      bool is_always_there = std::ranges::all_of(files, [&](const auto& file) { return file.second.contains(key); });
      if (is_always_there) required.push_back(fmt::format("\"{}\"", key));
    }
    // Position 1 is just behind the opening brace of the object.
    return object(properties, required).insert(1, R"("description":"Each endpoint returns some of these fields.",)");
  }

  std::vector<Named> named_;
};

// ---- The endpoints ----

// Collects the types of one endpoint.
class Operation : public EndpointDescription {
 public:
  // Keeps a reference to the schemas and a view of the path, so both must outlive this object.
  Operation(Schemas& schemas, std::string_view path) : schemas_(schemas), rest_of_path_(path) {}

  void takes(Source source, const Type& type) override {
    // A path parameter is reported without a name and gets that of the next placeholder, so
    // handlers must take them in the order of the path.
    if (source == Source::Path) {
      add_path_parameter(type);
    } else if (source == Source::Query) {
      // The type of a query is a record, and each of its fields becomes a parameter of its own.
      for (const auto& field : type.fields) add_parameter("query", field.key, field.type());
    } else {
      body_ = content("application/json", schemas_.of(type, Use::Json));
    }
  }
  void takes_form(const Type& texts, std::string_view file_field) override {
    body_ = content("multipart/form-data", schemas_.of_form(texts, file_field));
  }
  void returns(const Type& type) override { reply_ = content("application/json", schemas_.of(type, Use::Reply)); }

  // Call this once, after the handler has reported its types, because it assembles what they left
  // in the members and uses up the rest of the path.
  std::string text(std::string_view tag, bool is_deprecated) {
    while (rest_of_path_.contains('{')) add_path_parameter(reflect::type_of<std::string>());  // the handler ignores it
    auto text = fmt::format(R"({{"operationId":"{}","tags":["{}"])", schemas_.operation, tag);
    if (is_deprecated) text += R"(,"deprecated":true)";
    if (!parameters_.empty()) text += fmt::format(",\n\"parameters\":[\n{}]", joined(parameters_, ",\n"));
    if (!body_.empty()) text += fmt::format(",\n\"requestBody\":{{\"required\":true,{}}}", body_);
    // The reply is empty if the handler has not called returns().
    auto reply = reply_.empty() ? R"("description":"Not JSON")" : R"("description":"Success",)" + reply_;
    text += fmt::format(",\n\"responses\":{{\"200\":{{{}}},", reply);
    // In OpenAPI, "default" covers the statuses that aren't listed, here those other than 200. The
    // reference leads to the text in `errors`.
    return text + R"("default":{"$ref":"#/components/responses/Error"}}})";
  }

 private:
  static std::string content(std::string_view type, std::string_view schema) {
    return fmt::format(R"("content":{{"{}":{{"schema":{}}}}})", type, schema);
  }

  // Takes the next placeholder and drops the path up to its end. With
  // "/folders/{folder}/items/{item}", the first call adds "folder" and leaves "/items/{item}".
  // There must be a placeholder left.
  void add_path_parameter(const Type& type) {
    auto start = rest_of_path_.find('{') + 1, end = rest_of_path_.find('}');
    add_parameter("path", rest_of_path_.substr(start, end - start), type);
    rest_of_path_.remove_prefix(end + 1);
  }

  void add_parameter(std::string_view place, std::string_view name, const Type& type) {
    // OpenAPI takes a parameter without "required" as optional.
    parameters_.push_back(fmt::format(R"({{"name":"{}","in":"{}"{},"schema":{}}})", name, place,
                                      type.may_be_missing ? "" : R"(,"required":true)",
                                      schemas_.of(type, Use::FormOrUrl)));
  }

  Schemas& schemas_;
  std::string_view rest_of_path_;
  Texts parameters_;
  std::string body_, reply_;
};

}  // namespace

// The group and the name of an endpoint, as in the table of routes.
struct EndpointName {
  std::string group, handler;
};

// Returns the names in the order of endpoint_routes().
static std::vector<EndpointName> names_in_table() {
  std::vector<EndpointName> names;
  // The path is relative, so the test must run in the root directory of the repository.
  std::istringstream table(must(filesys::file_read_bytes("service/web/lumora_web/http_server/routes/routes.inc")));
  for (std::string line, group; std::getline(table, line);) {
    // A comment line in the table begins a group, which holds for the routes up to the next such
    // line.
    if (line.starts_with("// ")) group = line.substr(3);
    if (!line.starts_with("ROUTE(")) continue;
    // What follows the first quoted text is the handler: `"/v1/folders", list_folders_handler,
    // ...` gives "list_folders". A handler without that suffix ends at the comma.
    auto handler = line.substr(line.find("\", ") + 3);
    names.push_back({group, handler.substr(0, std::min(handler.find(','), handler.find("_handler,")))});
  }
  return names;
}

// Some handlers have several paths. Returns the one that clients should use for each of them.
static std::map<std::string, std::string_view> preferred_paths(const std::vector<EndpointName>& names) {
  // The first round enters the paths below /v1/ and the second one the others. As emplace() keeps
  // an existing entry, an older path is preferred only for a handler without a versioned one. The
  // names and the routes must have the same order, because one index serves both.
  std::map<std::string, std::string_view> preferred;
  for (bool is_versioned : {true, false})
    for (size_t i = 0; i < names.size(); ++i)
      if (auto path = endpoint_routes()[i].pattern; path.starts_with("/v1/") == is_versioned)
        preferred.emplace(names[i].handler, path);
  return preferred;
}

// This is put into a JSON string without escaping, so it must not contain double quotes,
// backslashes or line breaks.
static constexpr std::string_view introduction =
    "Most endpoints need the session cookie that `POST /v1/login` sets. Orders below `/v1/omni_gen`, and everything "
    "below `/v1/omni_api`, also accept an API key, in the header `Authorization: Bearer zentile_api_...`.";
// The schema has no list of required properties, so a client can't count on a particular one. The
// text is passed to fmt::format() as an argument, which is why its braces aren't doubled.
static constexpr std::string_view errors =
    R"("Error":{"description":"Failure","content":{"application/json":{"schema":{"type":"object","properties":{
"message":{"type":"string"},
"error_reason":{"type":"string"},
"error_type":{"type":"string"},
"error_message":{"type":"string"},
"error_fields":{"type":"object","additionalProperties":{"type":"string"}},
"kind":{"type":"string"},
"BadInput":{"type":"string"},
"BadRequest":{"anyOf":[{"type":"string"},{"type":"object","properties":{"reason":{"type":"string"}}}]},
"NotAuthorizedVerbose":{"type":"string"},
"NotFoundVerbose":{"type":"string"},
"ServerErrorVerbose":{"type":"string"},
"inference_job_token":{"type":"string"}}}}}})";

// Calls the handler of each route with an empty request and an Operation as its description, to
// which the handler reports its types. The texts of the operations are then grouped by path and
// joined with the schemas they refer to.
static std::string describe_endpoints() {
  TestServer server;
  Schemas schemas;
  auto routes = endpoint_routes();
  auto names = names_in_table();
  auto preferred = preferred_paths(names);
  Texts groups;
  std::set<std::string> operations;
  std::map<std::string_view, Texts> paths;
  for (size_t i = 0; i < routes.size(); ++i) {
    const auto& [method, path, handler, others] = routes[i];
    // If the table yields fewer names than there are routes, at() throws instead of reading past
    // the end.
    const auto& [group, name] = names.at(i);
    auto tag = fmt::format(R"({{"name":"{}"}})", group);
    // Only the previous tag is compared, so the routes of a group must follow each other in the
    // table, or its tag would appear twice.
    if (groups.empty() || groups.back() != tag) groups.push_back(tag);
    bool is_deprecated = preferred.at(name) != path;
    // Operation ids must be unique in OpenAPI. If rename_folder has three paths, the other two
    // become older_rename_folder and older_older_rename_folder. The name must be final before the
    // handler runs, because new schemas are stored with it.
    schemas.operation = is_deprecated ? "older_" + name : name;
    while (!operations.insert(schemas.operation).second) schemas.operation.insert(0, "older_");
    Operation operation(schemas, path);
    http::Request request;
    Call call{.request = request, .server = *server.state, .description = &operation};
    (void)handler(call);
    // Methods of the same path go into one object, under names in lower case, as OpenAPI requires.
    // The map sorts the paths, so their order doesn't depend on the table.
    paths[path].push_back(fmt::format("\"{}\":{}", to_ascii_lower(method), operation.text(group, is_deprecated)));
  }
  Texts all;
  for (const auto& [path, methods] : paths) all.push_back(fmt::format("\"{}\":{{\n{}}}", path, joined(methods, ",\n")));
  auto text = joined(all, ",\n");
  // This also changes `text`, so it must come after the last operation and before the text is
  // inserted below.
  auto definitions = schemas.definitions(text);
  return fmt::format(R"({{
"openapi":"3.1.0",
"info":{{"title":"Lumora","version":"1","description":"{}"}},
"tags":[
{}],
"paths":{{
{}}},
"components":{{
"responses":{{
{}}},
"schemas":{{
{}}}}}}}
)",
                     introduction, joined(groups, ",\n"), text, errors, definitions);
}

TEST(Endpoints, AreDescribedForClients) {
  constexpr auto file = "docs/openapi.json";
  auto description = describe_endpoints();
  // A file that can't be read counts as empty and is written anew. After an update the test fails
  // once, and passes in the next run if nothing else changes.
  if (filesys::file_read_bytes(file).value_or("") == description) return;
  must(filesys::file_write_bytes(file, description));
  FAIL() << file << " was outdated. The test has updated it. Check what changes for clients, and commit it.";
}
