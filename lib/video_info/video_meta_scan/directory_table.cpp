/*
 * Builds the table for a folder. Each file becomes a Summary, then a Row with its name in front
 * and long cells cut, and at the end the rows are aligned together, because the widths depend on
 * all of them. A file that fails gets a row of the kind "error", so only a failure to list the
 * folder fails the whole run. Widths are counted in characters, not bytes, or names outside ASCII
 * would shift their columns.
 */
#include "lib/video_info/video_meta_scan/directory_table.h"

#include "lib/files/filesys/filesys.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"
#include "lib/video_info/video_info.h"
#include "lib/video_info/video_meta_scan/files.h"
#include "lib/video_info/video_meta_scan/report.h"

using namespace video_info;

namespace {

constexpr size_t longest_cell = 30, longest_serial = 14;

struct Summary {
  std::string kind, model, detail, generated, signer;
};
using Row = std::array<std::string, 6>;  // the file's name, then its summary

// The "…" counts towards the limit: with a limit of 30, a text of 31 characters keeps 29 and gets
// the "…", while one of 30 stays whole.
std::string truncate(const std::string& text, size_t most) {
  return count_characters(text) > most ? truncate_str(text, most - 1) + "…" : text;
}

// Either part may be missing, and the blank is written only between two present ones. Only the
// serial is cut, so "CN" and 20 digits become "CN ", 13 digits and "…".
std::string signer_line(const std::optional<std::string>& country, const std::optional<std::string>& serial) {
  auto short_serial = truncate(serial.value_or(""), longest_serial);
  return fmt::format("{}{}{}", country.value_or(""), country && serial ? " " : "", short_serial);
}

Summary summary_of(const SeedanceInfo& info) {
  auto variant = info.is_fast ? " (fast)" : info.is_lite ? " (lite)" : "";
  return {"Seedance", info.model_name, fmt::format("{}{}", info.platform, variant), info.generated_at,
          signer_line(info.signer_country, info.cert_serial)};
}

Summary summary_of(const VeoInfo& info) {
  std::string detail = info.has_synthid_watermark ? "c2pa + synthid" : "c2pa";
  // Without a manifest the encoder tag is the evidence to show, so it replaces the detail chosen
  // above, even if the watermark flag is set.
  if (!info.has_c2pa_manifest) detail = "encoder=" + info.encoder.value_or("?");
  return {"Veo", "Google Veo", detail, "", signer_line({}, info.cert_serial)};
}

Summary summary_of(const SoraInfo& info) {
  return {"Sora", "OpenAI Sora", info.model_name.value_or(""), "", signer_line({}, info.cert_serial)};
}

Summary summary_of(const DreaminaInfo& info) {
  auto signer = info.has_c2pa ? signer_line(info.signer_country, info.cert_serial) : "";
  return {"Dreamina", info.product, info.video_id.value_or(""), "", signer};
}

Summary summary_of(const KlingInfo& info) {
  auto model = info.model_version ? "Kling " + *info.model_version : "Kling";
  // A produce id wins over the watermark. "watermark-only" appears only when there is no id.
  auto detail = info.produce_id.value_or(info.has_stream_watermark ? "watermark-only" : "");
  return {"Kling", model, detail, "", info.content_producer.value_or("")};
}

// The message goes into the model column, where summary_row cuts it to 30 characters. The
// single-file report gives it in full.
Summary summary_of(const VideoInfoError& error) { return {"error", error.display()}; }

Summary summary_without_provenance(const std::optional<std::string>& encoder) {
  if (!encoder) return {"—", "", "no provenance"};
  return {"—", "", (is_reencoded(*encoder) ? "re-encoded: " : "encoder: ") + *encoder};
}

// Never fails: a file that can't be read is turned into the same error type as one that can't be
// parsed, so both get an "error" row.
Summary scan(const std::filesystem::path& file) {
  auto bytes = read_video(file);
  if (!bytes) return summary_of(VideoInfoError{VideoInfoError::Kind::Io, bytes.error().message()});
  auto found = VideoInfo::from_bytes(*bytes);
  // The visitor picks the summary_of overload for the type that was found, so a new type in the
  // variant needs an overload here to compile.
  if (found) return std::visit([](const auto& info) { return summary_of(info); }, *found);
  // Finding no provenance is an ordinary result and gets a row of the kind "—". The other errors
  // mean that something was found but is broken.
  if (found.error().kind != VideoInfoError::Kind::NoRecognizedProvenance) return summary_of(found.error());
  return summary_without_provenance(encoder_tag(*bytes));
}

// The kind and the generated time are never cut, and the name only on request, since a cut name
// may no longer identify the file.
Row summary_row(const std::string& name, const Summary& summary, bool truncate_name) {
  auto cut = [](const std::string& text) { return truncate(text, longest_cell); };
  return {truncate_name ? cut(name) : name,
          summary.kind,
          cut(summary.model),
          cut(summary.detail),
          summary.generated,
          cut(summary.signer)};
}

std::string render_table(std::vector<Row> rows) {
  // The second row starts with empty cells and becomes the line of dashes. Both rows are inserted
  // before the reference to it is taken, because a later insertion could leave that reference
  // dangling.
  rows.insert(rows.begin(), {Row{"FILE", "KIND", "MODEL", "DETAIL", "GENERATED", "SIGNER"}, Row{}});
  Row& rule = rows[1];  // as wide as each column
  // A cell of dashes only grows, so after this loop its size is the width of the column. The rule
  // row is visited too, but its own width changes nothing.
  for (const Row& row : rows)
    for (size_t column = 0; column < row.size(); ++column)
      rule[column].resize(std::max(rule[column].size(), count_characters(row[column])), '-');

  std::string table;
  for (const Row& row : rows) {
    for (size_t column = 0; column < row.size(); ++column)
      table.append(row[column]).append(rule[column].size() - count_characters(row[column]) + 2, ' ');
    table.resize(trim(table).size());  // a row always begins with text, so this only trims its end
    table += '\n';
  }
  return table;
}

}  // namespace

Result<std::string> run_directory(const std::string& directory, bool truncate_names) {
  auto videos = list_videos(directory);
  if (!videos) return fail(fmt::format("cannot list {}: {}", quoted_text(directory), videos.error().message()));
  if (videos->empty()) return fmt::format("no .mp4 files found in {}\n", directory);

  std::vector<Row> rows;
  std::map<std::string, size_t> tally;
  for (const auto& video : *videos) {
    auto summary = scan(video);
    // The map sorts the kinds by their bytes, so capitals come first and "—" last: "Kling: 1, Veo:
    // 1, error: 1, —: 1".
    ++tally[summary.kind];
    rows.push_back(summary_row(filesys::path_to_string(video.filename()), summary, truncate_names));
  }
  std::vector<std::string> counts;
  for (const auto& [kind, count] : tally) counts.push_back(fmt::format("{}: {}", kind, count));
  // render_table works on its own copy, so rows.size() counts the videos without the two heading
  // rows.
  return fmt::format("{}\n{} file(s) — {}\n", render_table(rows), rows.size(), fmt::join(counts, ", "));
}
