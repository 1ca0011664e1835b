/*
 * Recognizes a video's generation service by marker texts in its bytes and collects the values
 * stored near known keys. Each service has its own from_bytes, which first checks its markers,
 * fails with its own "not found" kind if they are absent, and then fills its fields through
 * independent searches over the same bytes. VideoInfo::from_bytes tries the services in a fixed
 * order and keeps the first match. A malformed manifest ends that search, while the other failures
 * let the next service try.
 */
#include "lib/video_info/video_info.h"

#include "lib/runtime/runtime.h"
#include "lib/text/hex.h"
#include "lib/time/time.h"
#include "lib/video_info/scan.h"

namespace video_info {

using namespace scan;
using Kind = VideoInfoError::Kind;

std::string VideoInfoError::display() const {
  switch (kind) {
    case Kind::Io: return "I/O error reading video: " + detail;
    case Kind::NoSeedanceManifest: return "no Seedance C2PA manifest found in video";
    case Kind::NoVeoManifest: return "no Google Veo C2PA manifest found in video";
    case Kind::NoSoraManifest: return "no OpenAI Sora C2PA manifest found in video";
    case Kind::NoDreaminaMetadata: return "no Dreamina metadata found in video";
    case Kind::NoKlingMetadata: return "no Kling metadata found in video";
    case Kind::NoRecognizedProvenance: return "no recognized provenance found in video";
    case Kind::MalformedManifest: return "malformed manifest: " + detail;
  }
  // Reached only if `kind` holds a value outside the enumeration. Without a default case,
  // compilers can warn when a new kind has no message.
  return {};
}

static bool is_alphanumeric(char c) {
  return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Returns the searched text itself, so the result tells that it occurs somewhere, not what stands
// around it.
static std::optional<std::string> if_contained(std::string_view bytes, std::string_view text) {
  return contains(bytes, text) ? std::optional<std::string>(text) : std::nullopt;
}

// Returns the first version in the manifest after the program's name.
static std::optional<std::string> version_behind(std::string_view bytes, std::string_view program) {
  size_t at = find(bytes, program);
  // Cutting the bytes behind the name skips a "version" that belongs to an earlier program. Only
  // the first key after the name is tried; if no CBOR text follows it, the version is absent.
  return at == bytes.npos ? std::nullopt : cbor_text_after(bytes.substr(at + program.size()), "version");
}

static std::optional<std::string> find_description_containing(std::string_view bytes, std::string_view wanted) {
  constexpr std::string_view key = "description";
  constexpr int most_keys = 1000;  // each may have a long text, and the texts may overlap
  size_t at = find(bytes, key);
  // The search resumes right behind the key, not behind its text, so a key inside another
  // description is also tried. Keys without a readable text count towards the limit too.
  for (int keys = 0; keys < most_keys && at != bytes.npos; ++keys, at = find(bytes, key, at + key.size()))
    if (auto text = read_cbor_text(bytes, at + key.size()); text && contains(*text, wanted)) return text;
  return std::nullopt;
}

// --- Seedance

static bool is_number(std::string_view text) {
  return !text.empty() && text.find_first_not_of("0123456789") == text.npos;
}

// Reads a name such as "doubao-seedance-1-0-lite-i2v": the brand, version 1.0, and lite.
static void read_model_name(SeedanceInfo& info) {
  constexpr std::string_view family = "seedance-";
  // This is a view into info.model_name, so the caller must set that field first, and it must not
  // change while the pieces are read.
  std::string_view name = info.model_name;
  // A name that starts with "-seedance" has nothing before the dash and gets no brand.
  if (size_t at = name.find("-seedance"); at != name.npos && at > 0) info.model_brand = name.substr(0, at);
  size_t start = name.find(family);
  if (start == name.npos) return;
  // For "doubao-seedance-1-0-lite-i2v" this leaves "1-0-lite-i2v".
  name.remove_prefix(start + family.size());
  // If the family name occurs again, only the part before its second occurrence describes the
  // model.
  name = name.substr(0, name.find(family));

  std::string version;
  // Takes one piece between dashes at a time: "1" and "0" build "1.0", then "lite" ends the
  // version and sets is_lite. Numbers after that point are no longer added, but the flags are
  // still looked for.
  for (bool in_version = true; !name.empty();) {
    auto piece = name.substr(0, name.find('-'));
    // The last piece has no dash behind it, so the step is limited to what is left.
    name.remove_prefix(std::min(piece.size() + 1, name.size()));
    in_version = in_version && is_number(piece);
    if (in_version) version += (version.empty() ? "" : ".") + std::string(piece);
    info.is_fast |= piece == "fast";
    info.is_lite |= piece == "lite";
  }
  // A name such as "seedance-pro" has no number directly after the family, and its version stays
  // absent instead of empty.
  if (!version.empty()) info.model_version = version;
}

// Finds the domain first and walks back over the characters that may stand before the @, because
// the start of the address has no marker of its own. Only the first occurrence of each domain is
// tried.
static std::optional<std::string> find_signer_email(std::string_view bytes) {
  for (std::string_view domain : {"@volcengine.com", "@byteplus.com"}) {
    size_t at = find(bytes, domain), start = at;
    if (at == bytes.npos) continue;
    auto belongs = [](char c) {
      return is_alphanumeric(c) || std::string_view("%+-._").find(c) != std::string_view::npos;
    };
    while (start > 0 && at - start <= longest_text && belongs(bytes[start - 1])) --start;
    // The walk may go one character past the limit, which is how a text that is too long shows
    // here. If nothing stands before the domain, bytes[start] is the @ itself and the address is
    // rejected, as is one that starts with a dot or a dash.
    if (at - start <= longest_text && is_alphanumeric(bytes[start]))
      return std::string(bytes.substr(start, at - start + domain.size()));
  }
  return std::nullopt;
}

Result<SeedanceInfo, VideoInfoError> SeedanceInfo::from_bytes(std::string_view bytes) {
  SeedanceInfo info;
  // If both platform names occur, the first one tested wins.
  if (contains(bytes, "Volcengine_Ark_CN"))
    info.platform = SeedancePlatform::Volcengine, info.software_agent = "Volcengine_Ark_CN";
  else if (contains(bytes, "BytePlus_ModelArk"))
    info.platform = SeedancePlatform::BytePlus, info.software_agent = "BytePlus_ModelArk";
  else return fail(VideoInfoError{Kind::NoSeedanceManifest});

  auto model_name = cbor_text_after(bytes, "model_name");
  // From here on the platform is known, so a lacking value counts as a malformed manifest, and
  // VideoInfo::from_bytes passes that error on without trying other services.
  if (!model_name) return fail(VideoInfoError{Kind::MalformedManifest, "missing model_name"});
  // The same platforms can name other models. This kind of error lets the search for a service
  // continue.
  if (model_name->find("seedance") == model_name->npos) return fail(VideoInfoError{Kind::NoSeedanceManifest});
  auto generated_at = find_rfc3339(bytes);
  if (!generated_at) return fail(VideoInfoError{Kind::MalformedManifest, "missing generation timestamp"});

  // Needs software_agent, which was set together with the platform above.
  info.software_agent_version = version_behind(bytes, info.software_agent);
  info.model_name = *model_name;
  read_model_name(info);
  info.generated_at = *generated_at;
  // find_rfc3339 checks only the form of the text, so the parsed time is kept apart from it and
  // may be absent.
  info.generated_at_utc = parse_rfc3339(*generated_at);
  info.log_id = cbor_text_after(bytes, "log_id");
  // An id that can't be decoded leaves the hexadecimal form absent but keeps the id itself. "AQID"
  // gives "010203".
  if (info.log_id) info.log_id_decoded_hex = decode_base64url(*info.log_id).transform(to_hex);
  info.digital_source_type = cbor_text_after(bytes, "digitalSourceType");
  info.claim_generator = if_contained(bytes, "c2pa-rs");
  info.claim_generator_version = version_behind(bytes, "c2pa-rs");
  info.manifest_id = find_prefixed_uuid(bytes, "urn:c2pa:");
  info.instance_id = find_prefixed_uuid(bytes, "xmp:iid:");
  info.signer_email = find_signer_email(bytes);
  if (auto organisation = find_org_identifier(bytes)) {
    info.signer_org_id = organisation->text;
    info.signer_country = organisation->country;
  }
  info.cert_serial = find_cert_serial(bytes);
  return info;
}

// --- Veo

Result<VeoInfo, VideoInfoError> VeoInfo::from_bytes(std::string_view bytes) {
  constexpr std::string_view generator = "Google C2PA Core Generator Library",
                             time_stamping = "Google C2PA Core Time-Stamping";
  bool has_manifest = contains(bytes, "Created by Google Generative AI") || contains(bytes, "Google C2PA");
  auto encoder = find_encoder_tag(bytes);
  // An absent encoder also compares as different from "Google". The encoder tag alone is enough to
  // recognize the service, even without a manifest.
  if (!has_manifest && encoder != "Google") return fail(VideoInfoError{Kind::NoVeoManifest});

  // Read before the result is built because two fields depend on it: the description, and the
  // flag, which the plain phrase in the bytes can set as well.
  auto synthid = find_description_containing(bytes, "SynthID");
  auto claim_generator = cbor_text_after(bytes, "claim_generator_info");
  return VeoInfo{
      .producer = "Google",
      .has_c2pa_manifest = has_manifest,
      .encoder = encoder,
      .created_description = find_description_containing(bytes, "Created by"),
      .has_synthid_watermark = synthid || contains(bytes, "SynthID watermark"),
      .synthid_description = synthid,
      .digital_source_type = cbor_text_after(bytes, "digitalSourceType"),
      .claim_generator = claim_generator ? claim_generator : if_contained(bytes, generator),
      .claim_generator_version = version_behind(bytes, generator),
      .manifest_id = find_prefixed_uuid(bytes, "urn:c2pa:"),
      .instance_id = cbor_text_after(bytes, "instanceID"),
      .cert_serial = find_cert_serial(bytes),
      .signer_ca = read_der_string(bytes, "Google C2PA Media Services"),
      .is_timestamped = contains(bytes, time_stamping),
      .timestamp_authority = read_der_string(bytes, time_stamping),
  };
}

// --- Sora

Result<SoraInfo, VideoInfoError> SoraInfo::from_bytes(std::string_view bytes) {
  // The name alone could occur in any file, so a sign of a C2PA manifest is required with it.
  if (!contains(bytes, "OpenAI") || !(contains(bytes, "c2pa.claim") || contains(bytes, "jumbf")))
    return fail(VideoInfoError{Kind::NoSoraManifest});
  // A description that names the producer is preferred. Only if there is none is one with
  // "Generated" taken.
  auto description = find_description_containing(bytes, "OpenAI");
  return SoraInfo{
      .producer = "OpenAI",
      .model_name = if_contained(bytes, "sora"),
      .created_description = description ? description : find_description_containing(bytes, "Generated"),
      .digital_source_type = cbor_text_after(bytes, "digitalSourceType"),
      .claim_generator = cbor_text_after(bytes, "claim_generator"),
      .manifest_id = find_prefixed_uuid(bytes, "urn:c2pa:"),
      .instance_id = cbor_text_after(bytes, "instanceID"),
      .cert_serial = find_cert_serial(bytes),
  };
}

// --- Dreamina

static std::optional<std::string> find_video_id(std::string_view bytes) {
  constexpr std::string_view key = "vid:";
  size_t start = find(bytes, key);
  if (start == bytes.npos) return std::nullopt;
  // Ends at the first character that is neither a letter nor a digit, so "vid:a1_" gives "a1".
  auto id = leading(bytes.substr(start + key.size()), is_alphanumeric);
  return id.empty() ? std::nullopt : std::optional<std::string>(id);
}

Result<DreaminaInfo, VideoInfoError> DreaminaInfo::from_bytes(std::string_view bytes) {
  auto product = json_str_field(bytes, "product"), source_info = json_str_field(bytes, "source_info");
  // One matching field is enough, and case matters. If only source_info matches, a different
  // product is kept as it is, and an absent one becomes "dreamina".
  if (product != "dreamina" && source_info != "dreamina") return fail(VideoInfoError{Kind::NoDreaminaMetadata});
  DreaminaInfo info{
      .product = product.value_or("dreamina"),
      .export_type = json_str_field(bytes, "exportType"),
      .os = json_str_field(bytes, "os"),
      .source_info = source_info,
      .aigc_label_type = json_int_field(bytes, "aigc_label_type"),
      .video_id = find_video_id(bytes),
      .has_c2pa = contains(bytes, "jumbf") || contains(bytes, "c2pa.claim"),
  };
  // Without a C2PA marker the certificate fields stay absent, even if the bytes happen to match
  // one of their patterns.
  if (!info.has_c2pa) return info;
  info.cert_serial = find_cert_serial(bytes);
  if (auto organisation = find_org_identifier(bytes)) {
    info.signer_org_id = organisation->text;
    info.signer_country = organisation->country;
  }
  return info;
}

// --- Kling

// Reads the version at the start of the text, as in "-v2.1-master" or " 1.6 pro".
static std::optional<std::string> read_kling_version(std::string_view text) {
  auto skip_one_of = [&](std::string_view characters) {
    if (!text.empty() && characters.find(text[0]) != characters.npos) text.remove_prefix(1);
  };
  // Each call drops at most one character, and the separator must go before the letter:
  // "-v2.1-master" becomes "v2.1-master", then "2.1-master".
  skip_one_of(" -/_");
  skip_one_of("vV");
  auto number = leading(text, [](char c) { return (c >= '0' && c <= '9') || c == '.'; });
  // A number without a dot is not taken as a version, so the "2" in "kling2" is passed over.
  if (number.find('.') == number.npos) return std::nullopt;
  text.remove_prefix(number.size());
  // The kind must follow the number directly with a dash. In "1.6 pro" a space follows, so the
  // result is "1.6".
  for (std::string_view kind : {"-pro", "-std", "-fast", "-master", "-turbo"})
    if (text.starts_with(kind)) return std::string(number) + std::string(kind);
  return std::string(number);
}

static std::optional<std::string> find_kling_version(std::string_view bytes) {
  constexpr std::string_view name = "kling";
  // Goes on to the next name when no version follows this one. The "kling" within the "kling-ai"
  // marker is such a case.
  for (size_t at = find(bytes, name); at != bytes.npos; at = find(bytes, name, at + name.size()))
    if (auto version = read_kling_version(bytes.substr(at + name.size()))) return version;
  return std::nullopt;
}

Result<KlingInfo, VideoInfoError> KlingInfo::from_bytes(std::string_view bytes) {
  constexpr size_t uuid_size = 16;
  size_t watermark = find(bytes, "kling-ai");
  bool has_watermark = watermark != bytes.npos;
  bool has_label = contains(bytes, "\"ContentProducer\"") && contains(bytes, "\"Label\"");
  if (!has_watermark && !has_label && !contains(bytes, "KLingMuse")) return fail(VideoInfoError{Kind::NoKlingMetadata});

  // Stays absent if the value is not in quotes, so a numeric 1 doesn't set is_ai_generated.
  auto label = json_str_field(bytes, "Label");
  KlingInfo info{
      .model_version = find_kling_version(bytes),
      .is_ai_generated = label == "1",
      .label = label,
      .content_producer = json_str_field(bytes, "ContentProducer"),
      .produce_id = json_str_field(bytes, "ProduceID"),
      .content_propagator = json_str_field(bytes, "ContentPropagator"),
      .propagate_id = json_str_field(bytes, "PropagateID"),
      .reserved_code_1 = json_str_field(bytes, "ReservedCode1"),
      .reserved_code_2 = json_str_field(bytes, "ReservedCode2"),
      .has_stream_watermark = has_watermark,
  };
  // The 16 bytes directly before the marker are the UUID, written as 32 hexadecimal digits. With
  // fewer bytes before it the subtraction would wrap, so the field stays absent.
  if (has_watermark && watermark >= uuid_size)
    info.watermark_uuid = to_hex(bytes.substr(watermark - uuid_size, uuid_size));
  return info;
}

// --- Any service

// Sets `found` if this service made the video. Fails only if the video has a malformed manifest of this service.
template <class Info>
static Result<void, VideoInfoError> try_service(std::string_view bytes, std::optional<VideoInfo>& found) {
  // An earlier service has already matched, so the later ones do no work.
  if (found) return {};
  auto info = Info::from_bytes(bytes);
  if (info) found.emplace(*std::move(info));
  else if (info.error().kind == Kind::MalformedManifest) return fail(std::move(info).error());
  return {};
}

Result<VideoInfo, VideoInfoError> VideoInfo::from_bytes(std::string_view bytes) {
  // The lambda refers to `bytes` and does not copy them, so they must stay valid until it has run.
  return runtime::offload(runtime::Effort::Long, [&]() -> Result<VideoInfo, VideoInfoError> {
    std::optional<VideoInfo> found;
    // The order decides which service is reported when the markers of several occur. A service
    // added later must also be an alternative of VideoInfo.
    TRY(try_service<SeedanceInfo>(bytes, found));
    TRY(try_service<VeoInfo>(bytes, found));
    TRY(try_service<SoraInfo>(bytes, found));
    TRY(try_service<DreaminaInfo>(bytes, found));
    TRY(try_service<KlingInfo>(bytes, found));
    if (!found) return fail(VideoInfoError{Kind::NoRecognizedProvenance});
    return *std::move(found);
  });
}

std::optional<std::string> encoder_tag(std::string_view bytes) { return find_encoder_tag(bytes); }

}  // namespace video_info
