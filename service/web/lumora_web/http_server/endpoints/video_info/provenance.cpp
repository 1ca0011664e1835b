/*
 * Turns a finding, which is a variant with one struct per kind of mark, into JSON for clients and
 * into a text report for the database. Both forms walk the struct by reflection through record_of,
 * so a field added to such a struct appears in both without a change here. The index of the
 * variant's alternative doubles as the provenance kind and as the position in the tables of this
 * code, which therefore have to follow the order of the alternatives.
 */
#include "service/web/lumora_web/http_server/endpoints/video_info/provenance.h"

#include "lib/time/time.h"

using namespace video_info;

namespace {

struct Member {
  std::string_view name;
  bool is_optional;
  const reflect::Type& type;  // for an optional member, `type` and `value` are those of its content
  const void* value;          // null if it is absent
};

struct Record {
  std::string_view name;
  std::vector<Member> members;
};

// Finds each field by adding its offset to the address of the struct that the variant holds. An
// optional field is unwrapped here, so the callers see its content or a null pointer. The members
// point into `finding`, so a record must not outlive it.
Record record_of(const VideoInfo& finding) {
  auto [type, start] = std::visit(
      []<class Info>(const Info& info) {
        return std::pair(&reflect::type_of<Info>(), reinterpret_cast<const char*>(&info));
      },
      finding);
  Record record{type->name};
  for (const auto& field : type->fields) {
    const auto& held = field.type();
    const void* value = start + field.offset;
    if (held.kind == reflect::Kind::Optional)
      record.members.push_back({field.name, true, held.element(), held.get(value)});
    else record.members.push_back({field.name, false, held, value});
  }
  return record;
}

// An optional field model_version that holds "2.0" becomes "maybe_model_version":"2.0", and an
// empty one becomes null under the same name.
std::string to_json(const VideoInfo& finding) {
  std::string out;
  for (const auto& [name, is_optional, type, value] : record_of(finding).members) {
    out += fmt::format(R"({}"{}{}":)", out.empty() ? '{' : ',', is_optional ? "maybe_" : "", name);
    if (!value) {
      out += "null";
    } else if (type.kind == reflect::Kind::DateTime) {
      auto time = format_rfc3339(*static_cast<const DateTime*>(value));
      json::write_string(out, time.replace(time.size() - 1, 1, "+00:00"));  // in place of the Z
    } else {
      json::write_to(out, type, value);
    }
  }
  return out + '}';
}

// Lays out nested blocks by hand: the struct is indented by 4 spaces, its fields by 8 and the
// content of a present optional by 12, inside Some(...). An absent optional becomes None.
std::string to_report(const VideoInfo& finding) {
  auto record = record_of(finding);
  auto out =
      fmt::format("{}(\n    {} {{\n", variant_name(static_cast<VideoProvenanceKind>(finding.index())), record.name);
  for (const auto& [name, is_optional, type, value] : record.members) {
    auto text = value ? reflect::debug_in_full(type, value) : "None";
    if (value && is_optional) text = fmt::format("Some(\n            {},\n        )", text);
    out += fmt::format("        {}: {},\n", name, text);
  }
  return out + "    },\n)";
}

// Version "1.0" that isn't lite passes the first two checks and ends at the third without a type,
// as does a missing version. Platform and speed matter only for "2.0".
std::optional<UploadedVideoDetectedModelType> model_type_of(const SeedanceInfo& info) {
  using enum UploadedVideoDetectedModelType;
  if (info.model_version == "1.0" && info.is_lite) return Seedance10Lite;
  if (info.model_version == "1.5") return Seedance1p5Pro;
  if (info.model_version != "2.0") return std::nullopt;
  if (info.platform == SeedancePlatform::BytePlus) return info.is_fast ? Seedance2p0BytePlusFast : Seedance2p0BytePlus;
  return info.is_fast ? Seedance2p0Fast : Seedance2p0;
}

}  // namespace

Provenance to_provenance(const std::optional<VideoInfo>& finding, std::optional<std::string> encoder) {
  Provenance provenance{.maybe_encoder = std::move(encoder)};
  // Without a finding the kind stays Unrecognized and the five places stay unset, but the encoder
  // is still reported.
  if (!finding) return provenance;
  // Indexed by the alternative of the variant: index 1 fills maybe_veo, for example. A new
  // alternative needs an entry here and in `families` below.
  constexpr json::Raw Provenance::* places[] = {&Provenance::maybe_seedance, &Provenance::maybe_veo,
                                                &Provenance::maybe_sora, &Provenance::maybe_dreamina,
                                                &Provenance::maybe_kling};
  provenance.kind = static_cast<VideoProvenanceKind>(finding->index());
  provenance.*places[finding->index()] = {to_json(*finding)};
  return provenance;
}

void record_finding(const VideoInfo& finding, mysql_queries::UploadedVideo& video) {
  using enum UploadedVideoDetectedModelFamily;
  constexpr UploadedVideoDetectedModelFamily families[] = {Seedance, Veo, Sora, Seedance,
                                                           Kling};  // Dreamina runs Seedance
  video.maybe_detected_model_family = families[finding.index()];
  // Only Seedance findings are given a model type. For the others the column keeps what the caller
  // put there.
  if (auto* seedance = std::get_if<SeedanceInfo>(&finding)) video.maybe_detected_model_type = model_type_of(*seedance);
  video.maybe_report = to_report(finding);
}
