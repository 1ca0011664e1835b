#include "service/web/lumora_web/http_server/endpoints/generate/generation_request.h"

#include "lib/json/json.h"

void Chosen::write_json(json::Writer& writer) const {
  writer.value(choices ? std::optional(std::string((*this)->word)) : std::nullopt);
}

const reflect::Type& detail::type_of_required_media() {
  static const reflect::Type type{.kind = reflect::Kind::Custom,
                                  .name = {},
                                  .element = &reflect::type_of<MediaFileToken>,
                                  .read_json = [](void* media, json::Reader& reader) {
                                    return reader.value(static_cast<std::optional<MediaFileToken>*>(media)->emplace());
                                  }};
  return type;
}

static const reflect::Field& member_of(const RequestField& field) {
  return *std::ranges::find(reflect::type_of<PerModelRequest>().fields, field.name, &reflect::Field::name);
}

const Chosen& choice_made(const PerModelRequest& request, const RequestField& option) {
  return *reinterpret_cast<const Chosen*>(reinterpret_cast<const char*>(&request) + member_of(option).offset);
}

RequestType::RequestType(std::string_view name, std::span<const RequestField> fields) {
  fields_.push_back(member_of({"uuid_idempotency_token"}));
  for (const RequestField& field : fields) {
    fields_.push_back(member_of(field));
    fields_.back().key = field.key;
    if (field.type) fields_.back().type = field.type;
  }
  type_ = {.kind = reflect::Kind::Record, .name = name, .size = sizeof(PerModelRequest), .fields = fields_};
}
