/*
 * Describes one video in full. The type of record found decides the heading, and findings then
 * walks the record's fields by reflection, so a new field appears in the report without a change
 * here if a shown overload takes its type. A video without recognized provenance is a success with
 * a one-line text, while the other errors go back to the caller.
 */
#include "lib/video_info/video_meta_scan/report.h"

#include "lib/result/match.h"
#include "lib/time/time.h"
#include "lib/video_info/video_info.h"

using namespace video_info;

// Returns the label for a field: its name with blanks, or one of these.
static std::string label_of(std::string_view field) {
  // Only names that need other words than their own are listed. The rest lose just their
  // underscores, so "content_producer" becomes "content producer".
  static const std::map<std::string_view, std::string_view> labels = {
      {"is_fast", "fast variant"},
      {"is_lite", "lite variant"},
      {"generated_at_utc", "generated at (parsed)"},
      {"log_id_decoded_hex", "log id (decoded hex)"},
      {"has_c2pa_manifest", "c2pa manifest"},
      {"has_synthid_watermark", "synthid watermark"},
      {"is_timestamped", "timestamped"},
      {"is_ai_generated", "ai-generated"},
      {"label", "aigc label"},
      {"has_stream_watermark", "stream watermark"},
  };
  if (auto found = labels.find(field); found != labels.end()) return std::string(found->second);
  std::string label(field);
  std::ranges::replace(label, '_', ' ');
  return label;
}

static std::string shown(std::string_view text) { return std::string(text); }
static std::string shown(bool flag) { return flag ? "yes" : "no"; }
static std::string shown(int64_t number) { return std::to_string(number); }
static std::string shown(SeedancePlatform platform) { return shown(to_str(platform)); }
template <class T>
static std::string shown(const std::optional<T>& value) {
  return value ? shown(*value) : "(none)";
}
// Overload resolution prefers this to the template above, so a missing time reads "(unparseable)"
// instead of "(none)".
static std::string shown(const std::optional<DateTime>& time) {
  if (!time) return "(unparseable)";
  auto text = format_rfc3339(*time);
  // Swaps the final "Z" for the numeric offset: "2024-05-01T10:20:30Z" becomes
  // "2024-05-01T10:20:30+00:00".
  return text.replace(text.size() - 1, 1, "+00:00");
}

// The label is padded on the left to 24 characters so that the colons line up. A longer label
// would push its colon to the right.
static std::string label_line(std::string_view label, std::string_view value) {
  return fmt::format("  {:>24} : {}\n", label, value);
}

// Returns a line for every field of the record, in order.
template <class Info>
static std::string findings(const Info& info) {
  std::string lines;
  // The value comes from Boost.PFR and the name from the reflection data, matched by index, so
  // both must list the fields in the same order.
  boost::pfr::for_each_field(info, [&](const auto& value, size_t index) {
    auto field = reflect::type_of<Info>().fields[index].name;
    auto text = shown(value);
    // Without a manifest the encoder tag was what identified the video, and the reader should know
    // how thin that evidence is.
    if (field == "has_c2pa_manifest" && text == "no") text += " (encoder tag only)";
    lines += label_line(label_of(field), text);
  });
  return lines;
}

static std::string header(std::string_view service, std::string_view path) {
  // The last field is an empty text padded to 60 dashes. label_line already ends with a line
  // break, so the dashes start on a line of their own.
  return fmt::format("{} video provenance\n{}  {:-<60}\n", service, label_line("file", path), "");
}

// Names the encoder if there is one, and for ffmpeg adds that re-encoding explains why nothing was
// found.
static std::string without_provenance(const std::optional<std::string>& encoder) {
  std::string line = "No recognized provenance (not Seedance, Veo, Sora, Dreamina, or Kling)";
  if (!encoder) return line + "\n";
  if (!is_reencoded(*encoder)) return fmt::format("{} — encoder: {}\n", line, *encoder);
  return fmt::format("{} — re-encoded through ffmpeg (encoder: {}), which strips provenance\n", line, *encoder);
}

Result<std::string> single_file_report(std::string_view path, std::string_view bytes) {
  auto found = VideoInfo::from_bytes(bytes);
  // The encoder tag is looked up only in this case, as a hint in place of the missing provenance.
  if (!found && found.error().kind == VideoInfoError::Kind::NoRecognizedProvenance)
    return without_provenance(encoder_tag(bytes));
  if (!found) return fail(found.error());
  return match(
      *found, [&](const SeedanceInfo& info) { return header("Seedance", path) + findings(info); },
      [&](const VeoInfo& info) {
        // The record has no field for a model name, so this fixed line tells the reader that none
        // can be expected.
        return header("Google Veo", path) + findings(info) + label_line("model name", "(not embedded in metadata)");
      },
      [&](const SoraInfo& info) { return header("OpenAI Sora", path) + findings(info); },
      [&](const DreaminaInfo& info) { return header("Dreamina (ByteDance/CapCut)", path) + findings(info); },
      [&](const KlingInfo& info) { return header("Kling (Kuaishou)", path) + findings(info); });
}
