/*
 * Declares one plain result type per service, with a from_bytes that searches a video's bytes for
 * that service alone, and a variant over them for when the service is not known beforehand.
 * Failures are reported as a VideoInfoError, whose kind tells an absent service from a damaged
 * manifest. Optional fields are absent when their value was not found or not valid.
 */
#pragma once
// Determines which generation service made a video, and reads what it recorded in the file:
//   auto info = VideoInfo::from_bytes(bytes);
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "lib/reflect/type.h"
#include "lib/result/result.h"

namespace video_info {

struct VideoInfoError {
  enum class Kind : uint8_t {
    Io,
    NoSeedanceManifest,
    NoVeoManifest,
    NoSoraManifest,
    NoDreaminaMetadata,
    NoKlingMetadata,
    NoRecognizedProvenance,
    MalformedManifest
  } kind;
  std::string detail = {};  // of Io and MalformedManifest
  std::string display() const;
};

enum class SeedancePlatform : uint8_t { Volcengine, BytePlus };
// The words stand in the order of the enumerators; keep it so when adding one.
constexpr auto words_of(SeedancePlatform) { return words("volcengine", "byteplus"); }

// Plain fields other than the two flags are set whenever reading succeeds, because it fails
// without a platform, a model name or a time.
struct SeedanceInfo {
  SeedancePlatform platform;
  std::string software_agent;
  std::optional<std::string> software_agent_version;
  std::string model_name;
  // Both are derived from model_name: "doubao-seedance-1-0-lite-i2v" gives "doubao" and "1.0".
  std::optional<std::string> model_brand, model_version;
  bool is_fast = false, is_lite = false;
  std::string generated_at;
  std::optional<DateTime> generated_at_utc;
  std::optional<std::string> log_id, log_id_decoded_hex, digital_source_type, claim_generator, claim_generator_version,
      manifest_id, instance_id, signer_email, signer_org_id, signer_country, cert_serial;

  static Result<SeedanceInfo, VideoInfoError> from_bytes(std::string_view bytes);
};

struct VeoInfo {
  std::string producer;
  // False if the video was recognized by its encoder tag alone.
  bool has_c2pa_manifest = false;
  std::optional<std::string> encoder, created_description;
  // Can be true while synthid_description is absent, because the phrase may occur outside a
  // readable description.
  bool has_synthid_watermark = false;
  std::optional<std::string> synthid_description, digital_source_type, claim_generator, claim_generator_version,
      manifest_id, instance_id, cert_serial, signer_ca;
  bool is_timestamped = false;
  std::optional<std::string> timestamp_authority;

  static Result<VeoInfo, VideoInfoError> from_bytes(std::string_view bytes);
};

struct SoraInfo {
  std::string producer;
  // The model name is "sora" or absent; no version is read.
  std::optional<std::string> model_name, created_description, digital_source_type, claim_generator, manifest_id,
      instance_id, cert_serial;

  static Result<SoraInfo, VideoInfoError> from_bytes(std::string_view bytes);
};

struct DreaminaInfo {
  // Can be something other than "dreamina" if source_info identified the service.
  std::string product;
  std::optional<std::string> export_type, os, source_info;
  std::optional<int64_t> aigc_label_type;
  std::optional<std::string> video_id;
  bool has_c2pa = false;
  // Read only if has_c2pa is true.
  std::optional<std::string> signer_org_id, signer_country, cert_serial;

  static Result<DreaminaInfo, VideoInfoError> from_bytes(std::string_view bytes);
};

struct KlingInfo {
  std::optional<std::string> model_version;
  // True only for the label "1".
  bool is_ai_generated = false;
  std::optional<std::string> label, content_producer, produce_id, content_propagator, propagate_id, reserved_code_1,
      reserved_code_2;
  bool has_stream_watermark = false;
  // Absent if fewer than 16 bytes precede the watermark's name.
  std::optional<std::string> watermark_uuid;

  static Result<KlingInfo, VideoInfoError> from_bytes(std::string_view bytes);
};

// The inherited constructors let a result of one service become a VideoInfo directly, and std::get
// and std::holds_alternative work on it.
struct VideoInfo : std::variant<SeedanceInfo, VeoInfo, SoraInfo, DreaminaInfo, KlingInfo> {
  using variant::variant;
  static Result<VideoInfo, VideoInfoError> from_bytes(std::string_view bytes);
};

// Returns the name of the tool that wrote an MP4 file, as stored in the file. This works for any video.
std::optional<std::string> encoder_tag(std::string_view bytes);

}  // namespace video_info
