/*
 * Runs generation requests from the HTTP endpoint to the order at a provider, against local test
 * servers and a real database. A typical test asks for a quote, sends the order, then compares the
 * charge, the recorded rows and the body that the provider received. Options travel as fragments
 * of JSON without braces, so small helpers can join them. Statements within a test depend on their
 * order, since checks often look at the latest request, job or ledger entry. Media added under a
 * name get a token with the prefix m_, so "film" becomes m_film.
 */
#include <regex>

#include "api_clients/zentile/zentile_router/orders/order.h"
#include "lib/http_client/download.h"
#include "lib/time/time.h"
#include "service/web/lumora_web/configs/omni_gen/offered_models.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/media_kinds.h"
#include "service/web/lumora_web/testing/unified_api_test.h"
#include "tests/testing/disconnected_client.h"
#include "tests/testing/media.h"
#include "tests/testing/support.h"

namespace {

using testing::Each, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::Not, testing::SizeIs,
    testing::StartsWith;

// Adds to the general API fixture what orders need: an upload answer for splat pictures, real
// films, and checks that tie a quote, a charge and a job together.
class UnifiedGenerationTest : public UnifiedApiTest {
 protected:
  // Marble orders upload their media before they refer to them. The first answer names an upload
  // address on this same server and the id "copy", and the second accepts the PUT. That is why
  // expected Marble bodies contain the id "copy" whichever file was sent.
  UnifiedGenerationTest() {
    others.answer("POST", "/marble/v1/media-assets:prepare_upload",
                  {.body = fmt::format(R"({{"media_asset":{{"media_asset_id":"copy","file_name":"f","kind":"image"}},)"
                                       R"("upload_info":{{"upload_url":"{}/copy","upload_method":"PUT"}}}})",
                                       others.url())});
    others.answer("PUT", "/copy", http::Response{});
  }

  // Expects that the order charges the quoted price and creates a job.
  void expect_priced_and_ordered(const std::string& kind, const std::string& fields) {
    // The price comes from the cost endpoint with the very same fields, so the test compares two
    // endpoints with each other and needs no table of prices.
    auto price = quote(kind, fields);
    // Compares two booleans, so it fails both when another model is free and when flux_1_schnell
    // costs something. The model is found by searching the whole text of the fields, so a prompt
    // with that name in it would count as well.
    EXPECT_EQ(price == "0", fields.contains("flux_1_schnell")) << "a model's row needs a price: " << fields;
    expect_ordered_at(price, kind, fields);
  }
  // Takes the price as an argument because some models can be ordered but not quoted. The trace
  // prints the fields, which tells the many orders of one loop apart when a check fails.
  void expect_ordered_at(const std::string& price, const std::string& kind, const std::string& fields) {
    SCOPED_TRACE(fields);
    // Tests call this repeatedly on the same database, so only the difference in the number of
    // jobs says something about this order.
    size_t jobs_before = jobs("token").size();
    EXPECT_EQ(generate(kind, fields), "ordered");
    EXPECT_EQ(charged(), price);
    // One job is expected even if the fields ask for a whole batch. Several jobs appear in the
    // tests where the partner's answer lists several order ids.
    EXPECT_EQ(jobs("token").size(), jobs_before + 1);
  }
  // Creates a film that really has the given length, for code that measures the file. At 10 frames
  // per second, "2.1" gives 21 frames, or 2100 milliseconds. The length is text because it is
  // pasted into the description of ffmpeg's colour source, and the tiny size keeps the file small.
  void add_film(const std::string& name, std::string_view seconds) {
    add_media(name, "mp4",
              make_media({"-f", "lavfi", "-i", fmt::format("color=size=16x16:rate=10:duration={}", seconds)}, "mp4"));
  }
  // Needs at least one earlier request at this provider, since back() of an empty list is
  // undefined. It returns the latest request whatever it was for, so call it right after the order
  // in question.
  std::string last_order() { return vezero.requests().back().body; }
};

// ---- Every model on offer ----

// For each model, these tests order the largest batch that clients are offered, and send as many files as the model
// accepts according to its entry.

template <class Details>
std::string model_and_prompt(const Details& entry) {
  // Has no comma in front, unlike the results of field(), so it must come first when fragments are
  // joined.
  return fmt::format(R"("model":"{}","prompt":"a fox")", entry.model);
}
// Writes an option with its leading comma, or nothing if the entry states no value. A batch count
// of 4 becomes ,"video_batch_count":4 while an empty optional leaves the option out, so that the
// server has to choose its own default.
template <class T>
std::string field(std::string_view key, const std::optional<T>& value) {
  return value ? fmt::format(R"(,"{}":{})", key, json::write(*value)) : "";
}
// A list of permitted sizes takes precedence over the plain maximum: sizes 1, 2 and 4 give 4. The
// list must not be empty, because the maximum of an empty range is undefined. If the entry has
// neither, the result is empty and field() omits the count.
template <class Details>
std::optional<uint16_t> largest_batch(const Details& entry) {
  if (entry.batch_size_options) return std::ranges::max(*entry.batch_size_options);
  return entry.batch_size_max;
}
// Returns how many files of one kind a model accepts per order. If the list states no maximum, returns 1.
size_t most_files(const std::optional<bool>& are_supported, const std::optional<uint16_t>& most) {
  // A missing support flag counts as unsupported, even if a maximum is stated. So no flag with a
  // maximum of 9 gives 0, true without a maximum gives 1, and true with 9 gives 9.
  return are_supported.value_or(false) ? most.value_or(1) : 0;
}
// Repeats one token, because references are counted per mention and not per distinct file. Two
// copies of m_fox give ["m_fox","m_fox"], and a count of 0 gives the empty list [].
std::string copies(std::string_view file, size_t count) {
  return json::write(std::vector<std::string>(count, std::string(file)));
}

// Places up to four orders per model: prompt alone, start frame, pictures with sounds, and films.
// Each goes out only if the entry claims support, so a wrong claim in the list shows up here as a
// refused order.
TEST_F(UnifiedGenerationTest, EveryOfferedVideoModelIsOrderedAtItsQuotedPrice) {
  // The film must be measurable, because Wan refuses references of unknown length. It is short
  // because Wan also limits the total length of its references to 15 seconds.
  add_film("film", "2.1");
  // Writes all four lists even if they are empty, so these orders also show that an empty list is
  // accepted where a client uses no references.
  auto references = [](size_t pictures, size_t sounds, size_t films) {
    return fmt::format(R"(,"reference_image_media_tokens":{},"reference_audio_media_tokens":{},)"
                       R"("reference_video_media_tokens":{},"reference_character_tokens":[])",
                       copies("m_fox", pictures), copies("m_song", sounds), copies("m_film", films));
  };
  for (const auto& entry : OMNI_GEN_VIDEO_MODELS_AND_PROVIDERS.models) {
    // The cost endpoint refuses these two models, so a comparison with a quote would fail. The
    // next test orders them at fixed prices.
    if (entry.model == CommonVideoModel::MinimaxH3Turbo || entry.model == CommonVideoModel::MinimaxH3Ultra) continue;
    auto fields = model_and_prompt(entry) + field("aspect_ratio", entry.aspect_ratio_default) +
                  field("resolution", entry.resolution_default) + field("bitrate", entry.bitrate_default) +
                  field("output_format", entry.output_format_default) +
                  field("duration_seconds", entry.duration_seconds_default) +
                  field("video_batch_count", largest_batch(entry));
    // The two flags have opposite defaults: a missing text_prompt_supported means no, but a
    // missing text_to_video_supported means yes. A model that takes a prompt only beside a picture
    // must therefore say false in the second.
    if (entry.text_prompt_supported.value_or(false) && entry.text_to_video_supported.value_or(true))
      expect_priced_and_ordered("video", fields);
    // The empty reference lists matter here: some models refuse keyframes together with reference
    // media, and an empty list must not count as such media.
    if (entry.starting_keyframe_supported.value_or(false))
      expect_priced_and_ordered("video", fields + R"(,"start_frame_image_media_token":"m_fox")" + references(0, 0, 0));
    // Zero means that the model takes no such files, which the conditions below use to skip an
    // order.
    size_t pictures = most_files(entry.image_references_supported, entry.image_references_max),
           sounds = most_files(entry.audio_references_supported, entry.audio_references_max),
           films = most_files(entry.video_references_supported, entry.video_references_max);
    // Pictures and sounds go into one order at their full numbers, which also checks that the two
    // maximums may be used together.
    if (pictures + sounds > 0) expect_priced_and_ordered("video", fields + references(pictures, sounds, 0));
    // Films get a separate order, because some models accept either films or pictures.
    if (films > 0) expect_priced_and_ordered("video", fields + references(0, 0, films));
  }
}

// Since no quote is available for these models, the expected prices are written out and each must
// be changed here when the price table changes.
TEST_F(UnifiedGenerationTest, TheModelsOfOurOwnWorkerHavePricesButNoQuotes) {
  // The prices show that the turbo model is free and that resolution and length matter for the
  // other. A length of 600 seconds costs 449 while 6 seconds at the lower resolution cost 111, so
  // the price does not simply grow with the number that was sent.
  std::pair<std::string, std::string> prices[] = {
      {R"("model":"minimax_h3_turbo","start_frame_image_media_token":"m_fox")", "0"},
      {R"("model":"minimax_h3_ultra","reference_image_media_tokens":["m_fox","m_owl"])", "150"},
      {R"("model":"minimax_h3_ultra","resolution":"seven_twenty_p","duration_seconds":6)", "111"},
      {R"("model":"minimax_h3_ultra","duration_seconds":600)", "449"},
  };
  for (const auto& [fields, price] : prices) {
    // The refusal of the quote is itself expected, and the order with the same fields must still
    // succeed. The prompt is added only to the order.
    EXPECT_EQ(quote("video", fields), "400 Bad input for model");
    expect_ordered_at(price, "video", fields + R"(,"prompt":"a fox")");
  }
}

// Orders each model once without pictures and, if it accepts any, once with as many as it accepts.
// Both orders ask for the largest batch, so the quote and the charge must agree on how a batch is
// multiplied.
TEST_F(UnifiedGenerationTest, EveryOfferedImageModelIsOrderedAtItsQuotedPrice) {
  for (const auto& entry : OMNI_GEN_IMAGE_MODELS_AND_PROVIDERS.models) {
    auto fields = model_and_prompt(entry) + field("resolution", entry.resolution_default) +
                  field("quality", entry.default_quality) + field("image_batch_count", largest_batch(entry));
    expect_priced_and_ordered(
        "image", fields + field("aspect_ratio", entry.aspect_ratio_default) + R"(,"image_media_tokens":[])");
    // Editing has a default aspect ratio of its own in the list, so the ratio is added separately
    // to each of the two orders and not to the shared fields.
    if (size_t pictures = most_files(entry.image_refs_supported, entry.image_refs_max))
      expect_priced_and_ordered("image", fields + field("aspect_ratio", entry.aspect_ratio_default_when_editing) +
                                             R"(,"image_media_tokens":)" + copies("m_fox", pictures));
  }
  // Ordered by hand, since the loop above never sets the camera options, and this order has no
  // prompt at all.
  expect_priced_and_ordered("image",
                            R"("model":"qwen_edit_2511_angles","image_media_tokens":["m_fox"],"adjust_zoom":2)");
  // Compares only the beginning of the number, so both 2 and 2.0 match. It relies on the angles
  // order being the latest request at this provider.
  EXPECT_THAT(fal.requests().back().body, HasSubstr(R"("zoom":2)"));
}

// Covers audio, meshes and splats in one test, with a loop for each list because the entries
// describe their inputs with different flags.
TEST_F(UnifiedGenerationTest, EveryOtherOfferedModelIsOrderedAtItsQuotedPrice) {
  for (const auto& entry : OMNI_GEN_AUDIO_MODELS_AND_PROVIDERS.models) {
    auto fields = model_and_prompt(entry) + field("sample_rate_hz", entry.sample_rate_hz_default);
    size_t sounds = most_files(entry.audio_references_supported, entry.audio_references_max),
           pictures = most_files(entry.image_references_supported, entry.image_references_max);
    // Sent for every audio model. One without audio references gets an empty list, which must be
    // accepted like a missing one.
    expect_priced_and_ordered("audio", fields + R"(,"audio_media_tokens":)" + copies("m_song", sounds));
    // Pictures get a separate order, because Seed Audio rejects requests that contain both sounds and a picture.
    if (pictures > 0)
      expect_priced_and_ordered("audio", fields + R"(,"image_media_tokens":)" + copies("m_fox", pictures));
  }
  for (const auto& entry : OMNI_GEN_MESH_MODELS_AND_PROVIDERS.models) {
    // Models that work on a mesh are ordered without a prompt, because at least one of them
    // refuses a prompt. The others get a prompt together with a front picture, so that models
    // which insist on both are satisfied.
    if (entry.mesh_input_supported)
      expect_priced_and_ordered("mesh",
                                fmt::format(R"("model":"{}","input_mesh_media_token":"m_statue")", entry.model));
    else expect_priced_and_ordered("mesh", model_and_prompt(entry) + R"(,"front_image_media_token":"m_fox")");
    // Only models that take text and pictures need this second order, which proves that the
    // picture is optional for them.
    if (entry.text_prompt_supported && entry.image_input_supported)
      expect_priced_and_ordered("mesh", model_and_prompt(entry));
    // Sends all four views, because some models demand certain combinations: a right view without
    // a back view is refused for tripo3d_h3p1, for example.
    if (entry.multi_view_supported == true)
      expect_priced_and_ordered("mesh", model_and_prompt(entry) +
                                            R"(,"front_image_media_token":"m_fox","left_image_media_token":"m_fox",)"
                                            R"("back_image_media_token":"m_fox","right_image_media_token":"m_fox")");
  }
  // Prompt and pictures are ordered separately where they are supported. In the second order they
  // go together, unlike the prompt-only order before it.
  for (const auto& entry : OMNI_GEN_SPLAT_MODELS_AND_PROVIDERS.models) {
    if (entry.text_prompt_supported) expect_priced_and_ordered("splat", model_and_prompt(entry));
    if (size_t pictures = most_files(entry.image_references_supported, entry.image_references_max))
      expect_priced_and_ordered(
          "splat", model_and_prompt(entry) + R"(,"reference_image_media_tokens":)" + copies("m_fox", pictures));
  }
}

// ---- Options ----

// Each order sets some options to unusual values. Together, the orders for a kind of medium set all of its options.
TEST_F(UnifiedGenerationTest, SendsEveryOptionToTheProvider) {
  // Two more pictures, so that the four views of the mesh case have four different names. If two
  // views were swapped on the way to the provider, equal pictures would hide it.
  for (auto name : {"bat", "cat"}) add_media(name, "png");
  // The character has to be active and to have an id at the partner. The partner receives that id,
  // char_17, and not our token.
  server.db.insert("characters", {{"token", "character_1"}, {"is_active", true}, {"vezero_character_id", "char_17"}});

  // Each case names the server that must get the order and the text its body must contain. Values
  // are translated on the way: tall_nine_by_sixteen becomes 9:16, 4 seconds become "4s" at fal,
  // and f_minor becomes Fm. For GPT Image, two_k with a ratio of 3 to 4 gives a height of 2048 and
  // a width of 2048 * 3 / 4 = 1536.
  const struct {
    std::string kind, fields;
    const StandIn& provider;
    std::string sent;  // with names in place of the addresses of media
  } cases[] = {
      {"video", R"("model":"veo_3p1","prompt":"p","negative_prompt":"n","start_frame_image_media_token":"m_fox",
          "end_frame_image_media_token":"m_owl","aspect_ratio":"tall_nine_by_sixteen","resolution":"four_k",
          "duration_seconds":4,"generate_audio":false)",
       fal, R"({"prompt":"p","first_frame_url":"fox","last_frame_url":"owl","aspect_ratio":"9:16","duration":"4s",
          "resolution":"4k","generate_audio":false,"negative_prompt":"n"})"},
      {"video", R"("model":"minimax_h3","prompt":"p","reference_image_media_tokens":["m_fox"],
          "reference_video_media_tokens":["m_clip"],"reference_audio_media_tokens":["m_song"])",
       fal, R"({"prompt":"p","reference_image_urls":["fox"],"reference_video_urls":["clip"],
          "reference_audio_urls":["song"]})"},
      {"video", R"("model":"seedance_2p0","prompt":"p","reference_character_tokens":["character_1"])", vezero,
       R"({"prompt":"p","resolution":"16:9","contentMode":"normal","model":"seedance-20","duration":"5s",
          "mode":"reference","outputResolution":"720p","characterIds":["char_17"]})"},
      {"video", R"("model":"seedance_2p5","prompt":"p","bitrate":"high","output_format":"mov","video_batch_count":3)",
       vezero, R"({"prompt":"p","aspectRatio":"16:9","contentMode":"normal","model":"seedance2-5","duration":"5s",
          "mode":"reference","outputResolution":"720p","faceBlurMode":"off","batchCount":3,"bitrate_mode":"high",
          "output_format":"mov"})"},
      {"image", R"("model":"gpt_image_2","prompt":"a fox","image_media_tokens":["m_fox"],"resolution":"two_k",
          "aspect_ratio":"tall_three_by_four","quality":"low","image_batch_count":3)",
       fal, R"({"prompt":"a fox","image_urls":["fox"],"image_size":{"width":1536,"height":2048},"quality":"low",
          "num_images":3,"output_format":"png"})"},
      {"image", R"("model":"qwen_edit_2511_angles","image_media_tokens":["m_fox"],"adjust_horizontal_angle":30,
          "adjust_vertical_angle":-15,"adjust_zoom":2)",
       fal, R"({"image_urls":["fox"],"horizontal_angle":30.0,"vertical_angle":-15.0,"zoom":2.0,"num_images":1,
          "enable_safety_checker":false,"output_format":"png"})"},
      {"audio", R"("model":"seed_audio_1p0","prompt":"p","audio_media_tokens":["m_song"],"sample_rate_hz":16000,
          "speed":1.5,"volume":0.5,"pitch":-3)",
       fal, R"({"prompt":"p","audio_urls":["song"],"output_format":"mp3","sample_rate":16000,"speed":1.5,"volume":0.5,
          "pitch":-3})"},
      {"audio", R"("model":"seed_audio_1p0","prompt":"p","image_media_tokens":["m_fox"])", fal,
       R"({"prompt":"p","image_url":"fox","output_format":"mp3"})"},
      {"audio", R"("model":"suno_music","prompt":"p","style_prompt":"s","is_instrumental":true)", vezero,
       R"({"model":"suno-music","prompt":"p","custom":false,"instrumental":true,"mv":"chirp-v5-5","tags":"s",
          "generateVideo":false,"isStorage":true})"},
      {"audio", R"("model":"suno_remix","prompt":"p","audio_media_tokens":["m_song"],"keep_lyrics":true)", vezero,
       R"({"model":"suno-remix","prompt":"p","audioUrl":"https://partner/upload","custom":false,
          "keepLyrics":true,"mv":"chirp-v5-5","isStorage":true})"},
      {"audio", R"("model":"suno_sounds","prompt":"p","is_loopable":true,"bpm":90,"musical_key":"f_minor")", vezero,
       R"({"model":"suno-sounds","prompt":"p","mv":"chirp-v5-5","type":"loop","bpm":90,"key":"Fm",
          "isStorage":true})"},
      {"mesh", R"("model":"hunyuan_3d_3","front_image_media_token":"m_fox","back_image_media_token":"m_owl",
          "left_image_media_token":"m_bat","right_image_media_token":"m_cat","mesh_output_type":"low_poly",
          "polygon_type":"quad","face_count":50000,"enable_pbr":true)",
       fal, R"({"input_image_url":"fox","back_image_url":"owl","left_image_url":"bat","right_image_url":"cat",
          "face_count":50000,"generate_type":"LowPoly","polygon_type":"quadrilateral","enable_pbr":true})"},
      {"mesh", R"("model":"tripo3d_h3p1","prompt":"p","enable_texture":false,"texture_quality":"detailed",
          "geometry_quality":"detailed")",
       fal, R"({"prompt":"p","texture":false,"pbr":false,"texture_quality":"detailed","geometry_quality":"detailed"})"},
      {"mesh", R"("model":"rodin_2p5_fast","prompt":"p","reference_image_media_tokens":["m_fox"])", fal,
       R"({"image_urls":["fox"],"prompt":"p"})"},
      {"mesh", R"("model":"hunyuan_3d_3p1_part","input_mesh_media_token":"m_statue")", fal,
       R"({"input_file_url":"statue"})"},
      {"splat", R"("model":"marble_1p1","prompt":"p","reference_image_media_tokens":["m_fox"],"is_panoramic":true,
          "disable_recaption":true)",
       others, R"({"type":"image","image_prompt":{"source":"media_asset","media_asset_id":"copy"},"text_prompt":"p",
          "is_pano":true,"disable_recaption":true})"},
      {"splat", R"("model":"marble_1p1","reference_video_media_token":"m_clip")", others,
       R"({"type":"video","video_prompt":{"source":"media_asset","media_asset_id":"copy"}})"},
  };
  // Collects the options that the cases use for each kind of medium. The end of the test compares
  // these sets with the fields of the request types.
  std::map<std::string, std::set<std::string, std::less<>>> tested;
  tested["video"] = {"quality", "estimate_only"};  // never sent to a provider
  // Reduces the address of a file to its name without extension, so an address that ends in
  // /fox.png becomes fox. The pattern cannot cross a quotation mark, which keeps neighbouring
  // addresses in a JSON list apart.
  const std::regex address_of_media(cdn.url() + R"([^"]*/(\w+)\.\w+)");
  for (const auto& [kind, fields, provider, sent] : cases) {
    for (std::string api : {"omni_gen", "omni_api"}) {
      if (api == "omni_api" && kind != "video" && kind != "image") continue;  // not offered to programs
      // Has to be an assertion that stops the test: after a refused order, the latest request at
      // the provider would belong to an earlier case, and the next check would compare the wrong
      // body.
      ASSERT_EQ(post(api + "/generate/" + kind, fields, with_key), "ordered") << fields;
      // The expected text is written over several lines for reading, so one_line() is applied to
      // it before the comparison with the body that was sent.
      EXPECT_THAT(std::regex_replace(provider.requests().back().body, address_of_media, "$1"),
                  HasSubstr(one_line(sent)))
          << api;
    }
    // Braces turn the fragment into an object, from which only the keys are used. The values stay
    // raw because they are of different types.
    for (const auto& [option, value] : must(json::read<std::map<std::string, json::Raw>>("{" + fields + "}")))
      tested[kind].insert(option);
  }
  // The request types themselves supply the list of options through reflection, so no second list
  // has to be kept in step with them.
  const std::pair<std::string, const reflect::Type&> requests[] = {
      {"video", reflect::type_of<OmniGenVideoCostAndGenerateRequest>()},
      {"image", reflect::type_of<OmniGenImageCostAndGenerateRequest>()},
      {"audio", reflect::type_of<OmniGenAudioCostAndGenerateRequest>()},
      {"mesh", reflect::type_of<OmniGenMeshCostAndGenerateRequest>()},
      {"splat", reflect::type_of<OmniGenSplatCostAndGenerateRequest>()},
  };
  // A field that is added to a request type makes this fail until a case sets it or the set of
  // exceptions names it. The idempotency token is exempt because the cases above do not write it
  // in their fields.
  for (const auto& [kind, request] : requests)
    for (const auto& option : request.fields)
      EXPECT_TRUE(option.key == "idempotency_token" || tested[kind].contains(option.key))
          << "add a case for the " << kind << " option " << option.key;
}

// Covers both sides of the rule: large pictures are replaced by smaller ones for videos, meshes
// and splats, while image and audio orders keep the original address.
TEST_F(UnifiedGenerationTest, MakesVideosAndObjectsFromSmallerCopiesOfLargeImages) {
  // Makes all files count as large except the owl. In orders with both pictures, only the fox may
  // be replaced, which shows that the size of each file decides and not the size of the order.
  must(Transactor(server.db).execute("UPDATE media_files SET file_size_bytes = 20000000 WHERE token != 'm_owl'"));
  server.state->media_host.resizes_images = true;
  const struct {
    std::string kind, fields;
    const StandIn& provider;
    std::string sent;  // with names in place of the addresses of media
  } cases[] = {
      {"video", R"("model":"kling_3p0_pro","prompt":"p","start_frame_image_media_token":"m_fox",
          "end_frame_image_media_token":"m_owl")",
       fal, R"("start_image_url":"smaller fox","end_image_url":"owl")"},
      {"video", R"("model":"minimax_h3","prompt":"p","reference_image_media_tokens":["m_owl","m_fox"],
          "reference_video_media_tokens":["m_clip"])",
       fal, R"("reference_image_urls":["owl","smaller fox"],"reference_video_urls":["clip"])"},
      {"video", R"("model":"grok_imagine_video_1p5","start_frame_image_media_token":"m_fox")", others,
       R"("url":"smaller fox")"},
      {"mesh", R"("model":"hunyuan_3d_3","front_image_media_token":"m_fox")", fal,
       R"("input_image_url":"smaller fox")"},
      {"splat", R"("model":"triposplat","reference_image_media_tokens":["m_fox"])", fal,
       R"("image_url":"smaller fox")"},
      {"image", R"("model":"nano_banana","prompt":"a fox","image_media_tokens":["m_fox"])", fal,
       R"("image_urls":["fox"])"},
      {"audio", R"("model":"seed_audio_1p0","prompt":"p","image_media_tokens":["m_fox"])", fal, R"("image_url":"fox")"},
      // These providers get copies of the original, the only file that the CDN of this test has.
      {"video", R"("model":"seedance_2p0","prompt":"p","reference_image_media_tokens":["m_fox"])", vezero,
       R"("https://partner/upload")"},
      {"splat", R"("model":"marble_1p1","reference_image_media_tokens":["m_fox"])", others,
       R"("media_asset_id":"copy")"},
  };
  // The first pattern fixes the exact conversion: 1920 pixels wide, JPEG, quality 95. The second
  // accepts only an address with /media directly after the host. An address with another
  // conversion matches neither, stays in full and makes the comparison fail.
  const std::regex smaller(
      cdn.url() + R"(/cdn-cgi/image/width=1920,format=jpeg,onerror=redirect,quality=95/media/[^"]*/(\w+)\.\w+)"),
      original(cdn.url() + R"(/media/[^"]*/(\w+)\.\w+)");
  for (const auto& [kind, fields, provider, sent] : cases) {
    ASSERT_EQ(generate(kind, fields), "ordered") << fields;
    // Marks converted addresses with the word "smaller" first, then shortens the plain ones. The
    // expected text can thus tell the two apart by name alone.
    auto body = std::regex_replace(provider.requests().back().body, smaller, "smaller $1");
    EXPECT_THAT(std::regex_replace(body, original, "$1"), HasSubstr(sent));
  }
}

// ---- What is recorded ----

TEST_F(UnifiedGenerationTest, RecordsTheRequestAndItsProvider) {
  // The texts list columns in the order of the queries below, with a dash for a missing value.
  // Some recorded values differ from what was sent: the sketch model is stored as hunyuan_3d_3, a
  // length of 0 seconds as 5, and context items run pictures, films, sounds although the sound was
  // sent first. An empty list of pictures still records "edit", whereas no list records "text".
  struct {
    std::string kind, fields, job, prompt;
    Texts context = {}, trail = {"http_request", "fal_request"};
  } cases[] = {
      {"video",
       R"("model":"veo_3p1","prompt":"p","negative_prompt":"n","start_frame_image_media_token":"m_fox","end_frame_image_media_token":"m_owl","duration_seconds":4,"resolution":"seven_twenty_p","generate_audio":false)",
       "fal_queue fal_video veo_3p1 0 1",
       "keyframe p n seven_twenty_p - 0 4 - -",
       {"m_fox vid_start_frame", "m_owl vid_end_frame"}},
      {"video",
       R"("model":"grok_imagine_video","prompt":"p")",
       "grok_api_queue grok_api_video grok_imagine_video 0 1",
       "text p - - - - - - -",
       {},
       {"http_request", "grok_api_request"}},
      {"video",
       R"("model":"seedance_2p0_bp","reference_audio_media_tokens":["m_song"],"reference_image_media_tokens":["m_owl"],"reference_video_media_tokens":["m_clip"])",
       "seedance2pro_alt_queue seedance2pro_video_alt seedance_2p0_bp 1 1",
       "reference - - - - - - - -",
       {"m_owl imgref", "m_clip vidref", "m_song audioref"},
       {"http_request", "vezero_request"}},
      {"video",
       R"("model":"minimax_h3_ultra","prompt":"p","duration_seconds":0,"aspect_ratio":"tall","bitrate":"high")",
       "zentile_minimax_h3_ultra zentile_minimax_h3 minimax_h3_ultra 1 1",
       "text p - - - - 5 tall high",
       {},
       {"http_request"}},
      {"image",
       R"("model":"nano_banana","prompt":"a fox","image_media_tokens":[],"image_batch_count":2,
          "resolution":"two_k","aspect_ratio":"square")",
       "fal_queue fal_image nano_banana 0 0", "edit a fox - two_k 2 - - square -"},
      {"image",
       R"("model":"seedream_5p0_pro_u","prompt":"p")",
       "seedance2pro_bpu_queue seedance2pro_image_bpu seedream_5p0_pro_u 1 0",
       "text p - - - - - - -",
       {},
       {"http_request", "vezero_request"}},
      {"audio",
       R"("model":"seed_audio_1p0","prompt":"p","image_media_tokens":["m_fox"])",
       "fal_queue fal_audio seed_audio_1p0 0 1",
       "reference p - - - - - - -",
       {"m_fox imgref"}},
      {"mesh",
       R"("model":"hunyuan_3d_3_sketch","prompt":"p","front_image_media_token":"m_fox")",
       "fal_queue fal_object hunyuan_3d_3 0 1",
       "reference p - - - - - - -",
       {"m_fox imgref"}},
      {"mesh", R"("model":"hunyuan_3d_3p1_part","input_mesh_media_token":"m_statue")",
       "fal_queue fal_object hunyuan_3d_3p1_part 0 1", "reference - - - - - - - -"},
      {"splat",
       R"("model":"marble_1p1","prompt":"p")",
       "worldlabs_queue worldlabs_splat marble_1p1 1 1",
       "text p - - - - - - -",
       {},
       {"http_request"}},
  };
  // Each case reads the newest job and ledger entry, so a failed order must end the test at once
  // and not leave older rows to be compared.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.fields);
    ASSERT_EQ(generate(c.kind, c.fields), "ordered");
    // The response type for images serves for every kind here, because only the token of the first
    // job is needed and each reply has it.
    auto job = must(json::read<OmniGenImageGenerateResponse>(reply)).inference_job_token;
    // Replies for images are the exception: they name one job but not the list of all jobs.
    EXPECT_EQ(reply.contains("all_job_tokens"), c.kind != "image");
    auto price = charged();
    // The last two digits of the expected text come from these two conditions: whether the job row
    // names its ledger entry, and whether its recorded cost equals the charge. The operator <=> is
    // MySQL's equality that yields 0 and not NULL for a missing cost.
    EXPECT_EQ(jobs(fmt::format("job_type, product_category, maybe_model_type, maybe_wallet_ledger_entry_token IS NOT "
                               "NULL, maybe_system_cost_credits <=> {}",
                               price))
                  .back(),
              c.job);
    // Charges are stored as negative changes of the balance, so the sign is reversed before the
    // comparison with the price. The entry refers to the job by its token.
    EXPECT_EQ(rows("maybe_entity_ref, -credits_delta", "wallet_ledger_entries").back(), job.text + " " + price);
    // Builds a table name with a condition, which rows() accepts in place of a bare table. The
    // subquery goes through the job row, so the checks below also prove that the job points at its
    // prompt and its log.
    auto of_job = [&](std::string_view table, std::string_view key, std::string_view column) {
      return fmt::format("{} WHERE {} = (SELECT {} FROM generic_inference_jobs WHERE token = '{}')", table, key, column,
                         job);
    };
    // Demands exactly one prompt row for the job, with all nine columns as expected.
    EXPECT_THAT(rows("maybe_generation_mode, maybe_positive_prompt, maybe_negative_prompt, maybe_resolution, "
                     "maybe_batch_count, maybe_generate_audio, maybe_duration_seconds, maybe_aspect_ratio, "
                     "maybe_bitrate",
                     of_job("prompts", "token", "maybe_prompt_token")),
                ElementsAre(c.prompt));
    EXPECT_EQ(rows("media_token, context_semantic_type",
                   of_job("prompt_context_items", "prompt_token", "maybe_prompt_token")),
              c.context);
    // The trail shows who was asked: a log of the provider's request follows that of the caller's.
    // Our own worker's order has only the first, because nothing is sent out.
    EXPECT_EQ(rows("debug_log_type", of_job("debug_logs", "event_token", "maybe_debug_log_event_token")), c.trail);
  }
  // Looks at the very first order, the one with a start frame, and checks the full address that
  // the provider has to fetch.
  EXPECT_THAT(fal.requests().front().body, HasSubstr(cdn.url() + path_of("fox", "png")));
  // Request logs must hold neither the key for fal nor the cookie of the partner account called
  // "whitelist". One of the cases above orders at that account, so its cookie could have ended up
  // in a log.
  EXPECT_THAT(rows("message", "debug_logs"),
              Each(testing::AllOf(Not(HasSubstr(server.state->fal.api_key)), Not(HasSubstr("whitelist")))));
}

TEST_F(UnifiedGenerationTest, RecordsThePlatformOfTheCaller) {
  // The row holds the stored form of the credential, while the request below sends the plain one.
  // The session also needs an end in the future to be accepted.
  server.db.insert("mcp_sessions", {{"user_token", ann},
                                    {"private_session_token", mysql_queries::stored_credential("mcp_session_ann")},
                                    {"expires_at", utc_now() + std::chrono::hours(1)}});
  // The same user calls in three ways: with a login, with an API key and with an MCP session. The
  // list of headers is copied for each, so adding the agent does not change the shared ones.
  for (auto who : {as_ann, with_key, http::Headers{{"Authorization", "mcp_session_ann"}}}) {
    // All three send the same agent, yet only the login is recorded as "curl". The other two ways
    // of calling take precedence over the agent.
    who.add("User-Agent", "curl/8");
    EXPECT_EQ(post("omni_gen/generate/image", R"("model":"flux_1_dev")", who), "ordered");
  }
  EXPECT_THAT(jobs("platform_type, maybe_creator_user_token"),
              ElementsAre("curl user_ann", "api_key user_ann", "mcp user_ann"));
}

// Checks a batch from end to end: one request to the partner, one charge, three jobs, and the
// right account and queue for the model.
TEST_F(UnifiedGenerationTest, CreatesOneJobPerOrderOfABatchAtTheAccountOfItsModel) {
  for (auto [kind, model, cookies, queue] : {std::tuple("video", "seedance_2p0", "regular", "seedance2pro_queue"),
                                             {"video", "seedance_2p0_bp_mini", "whitelist", "seedance2pro_alt_queue"},
                                             {"video", "seedance_2p0_bpu", "ultra", "seedance2pro_bpu_queue"},
                                             {"image", "seedream_5p0_pro_u", "ultra", "seedance2pro_bpu_queue"}}) {
    // Empties the table so that the exact comparisons below see only the jobs of this case. Ledger
    // entries are kept, which is why the newest one is read later.
    must(Transactor(server.db).execute("DELETE FROM generic_inference_jobs"));
    auto fields = fmt::format(R"("model":"{}","prompt":"p","{}_batch_count":3)", model, kind);
    // The partner's main order, A, stands second in its list. It must still become the first job,
    // and B and C follow in their listed order.
    answer_next(
        {.body = from_partner(R"({"taskId":"t","orderId":"A","orderIds":["B","A","C"],"violationWarning":false})")});
    ASSERT_EQ(generate(kind, fields), "ordered");
    EXPECT_EQ(vezero.requests().back().headers.get("Cookie"), cookies);
    // The batch is charged once, and the quote for the same count of 3 must give the full amount.
    EXPECT_EQ(charged(), quote(kind, fields));
    auto tokens = jobs("token");
    ASSERT_THAT(tokens, SizeIs(3));
    EXPECT_THAT(reply, HasSubstr(R"("inference_job_token":)" + json::write(tokens[0])));
    // The list of all jobs is expected for videos only. One side must be a string view, because
    // comparing two character pointers would compare addresses and not text.
    EXPECT_EQ(reply.contains(json::write(tokens)), kind == std::string_view("video"));
    auto charge = rows("token", "wallet_ledger_entries").back();
    // Each of the three jobs is expected to name the same ledger entry, since one charge paid for
    // all of them.
    auto row = [&](int position, char order) {
      return fmt::format("{} {} {} {}", tokens[position], order, queue, charge);
    };
    EXPECT_THAT(jobs("token, maybe_external_third_party_id, job_type, maybe_wallet_ledger_entry_token"),
                ElementsAre(row(0, 'A'), row(1, 'B'), row(2, 'C')));
  }
}

// Each account may order only some of the partner's models, and has a queue in which its jobs are polled. Add new
// models here.
TEST_F(UnifiedGenerationTest, OrdersEachModelOfThePartnerAtItsAccount) {
  // The cookie shows which account was used, and the queue shows where the jobs are polled. Both
  // have to match, or a job would be looked up at an account that never ordered it. The model
  // suno_remix is absent because it needs a sound, and the orders here have only a prompt.
  const struct {
    std::string kind, cookies, queue, models;
  } accounts[] = {
      {"video", "regular", "seedance2pro_queue",
       "seedance_2p0,seedance_2p0_fast,seedance_2p0_mini,seedance_2p5_preview,seedance_2p5,happy_horse_1p0"},
      {"image", "regular", "seedance2pro_queue", "midjourney_7,midjourney_7_niji,midjourney_8,seedream_5p0_pro"},
      {"audio", "regular", "seedance2pro_queue", "suno_music,suno_sounds"},
      {"video", "whitelist", "seedance2pro_alt_queue",
       "seedance_2p0_bp,seedance_2p0_bp_fast,seedance_2p0_bp_mini,preview_model,preview_model_fast"},
      {"video", "ultra", "seedance2pro_bpu_queue",
       "seedance_2p0_bpu,seedance_2p0_bpu_fast,seedance_2p0_bpu_mini,seedance_2p5_u,wan_3p0,wan_3p0_prime"},
      {"image", "ultra", "seedance2pro_bpu_queue", "seedream_5p0_pro_u"},
  };
  for (const auto& [kind, cookies, queue, models] : accounts)
    for (auto model : comma_separated(models)) {
      EXPECT_EQ(generate(kind, fmt::format(R"("model":"{}","prompt":"p")", model)), "ordered") << model;
      EXPECT_EQ(vezero.requests().back().headers.get("Cookie"), cookies) << model;
      // Reads the newest job, so it relies on the order just before it having created one.
      EXPECT_EQ(jobs("maybe_model_type, job_type").back(), fmt::format("{} {}", model, queue));
    }
}

TEST_F(UnifiedGenerationTest, KeepsTheOtherOrdersOfABatchWhenALaterOneCannotBeRecorded) {
  // The second of the three ids has 1000 characters, too many to be recorded, so exactly the
  // middle job fails. The partner has accepted all three by then, and giving up on A and C would
  // lose work that is paid for.
  answer_next({.body = from_partner(
                   fmt::format(R"({{"taskId":"t","orderId":"A","orderIds":["A","{}","C"],"violationWarning":false}})",
                               std::string(1000, 'B')))});
  ASSERT_EQ(generate("video", R"("model":"seedance_2p0","prompt":"p","video_batch_count":3)"), "ordered");
  // The reply still says that the order succeeded, but it names only the two jobs that exist.
  EXPECT_THAT(must(json::read<OmniGenGenerateResponse>(reply)).all_job_tokens, SizeIs(2));
  EXPECT_THAT(jobs("maybe_external_third_party_id"), ElementsAre("A", "C"));
}

// No model uses these two providers at present.
TEST_F(UnifiedGenerationTest, RecordsAVideoAtGmiCloudButNoneThatAnotherDeploymentKeeps) {
  // Accepts at once with a fixed id and sends nothing over the network, so the test covers only
  // what happens after a provider accepts.
  struct Accepted : zentile_router::Order {
    std::string debug() const override { return {}; }
    RouterResult<GenerationResponse> send(const RouterClient&) const override {
      return GenerationResponse{.id = "theirs"};
    }
  };
  // Calls the two halves of the pipeline directly, as an endpoint would: begin_generation()
  // prepares the records, then run_pipeline_v2() sends the order. No request could lead here,
  // since no model chooses these providers.
  auto order_at = [&](RouterProvider provider) {
    http::Request request;
    PromptRecords records{{.maybe_model_type = CommonModelType::Veo3}};
    auto generation = must(
        begin_generation({request, *server.state}, video_kind.rules, {ann}, generate_random_uuid(), records, "{}"));
    GenerationRequest order(provider, {}, std::make_shared<Accepted>());
    return must(run_pipeline_v2(generation, order, order));
  };
  // For this provider, the returned id is itself the token of the job, because the row is kept
  // elsewhere.
  EXPECT_THAT(order_at(RouterProvider::Zentile), ElementsAre(InferenceJobToken("theirs")));
  auto token = order_at(RouterProvider::GmiCloud).at(0);
  // The single row belongs to the second order, so this also proves that the first one recorded
  // nothing here.
  EXPECT_THAT(jobs("token, job_type, product_category, maybe_external_third_party_id"),
              ElementsAre(token.text + " gmicloud_queue gmicloud_video theirs"));
}

TEST_F(UnifiedGenerationTest, SendsThePartnersIdsOfCharacters) {
  server.db.insert("characters",
                   {{"token", "character_ready"}, {"is_active", true}, {"vezero_character_id", "char_17"}});
  // Has an id at the partner but is not marked as active, so a check of the id alone would let it
  // through.
  server.db.insert("characters", {{"token", "character_pending"}, {"vezero_character_id", "char_18"}});
  EXPECT_EQ(
      generate("video", R"("model":"seedance_2p0","prompt":"p","reference_character_tokens":["character_pending"])"),
      "400 Character token 'character_pending' was not found, or its character isn't ready yet");
  // The character is looked up before money is taken or given back, so either way nothing remains
  // charged.
  EXPECT_EQ(charged(), "0");
  EXPECT_EQ(
      generate("video", R"("model":"seedance_2p0","prompt":"p","reference_character_tokens":["character_ready"])"),
      "ordered");
  EXPECT_THAT(last_order(), HasSubstr("char_17"));
  // A character alone is enough to make the order a "reference" generation. One row also means
  // that the refused order left no prompt behind.
  EXPECT_THAT(rows("maybe_generation_mode", "prompts"), ElementsAre("reference"));
}

// ---- Money ----

// One order for each kind of medium and provider.
const std::pair<std::string, std::string> every_pipeline[] = {
    {"video", R"("model":"veo_3p1","prompt":"p")"},
    {"video", R"("model":"grok_imagine_video","prompt":"p")"},
    {"video", R"("model":"seedance_2p0","prompt":"p")"},
    {"image", R"("model":"nano_banana","prompt":"a fox")"},
    {"image", R"("model":"midjourney_8","prompt":"p")"},
    {"audio", R"("model":"seed_audio_1p0","prompt":"p")"},
    {"audio", R"("model":"suno_music","prompt":"p")"},
    {"mesh", R"("model":"meshy_v6","prompt":"p")"},
    {"splat", R"("model":"marble_1p0","prompt":"p")"},
    {"splat", R"("model":"triposplat","reference_image_media_tokens":["m_fox"])"},
};

// Refunds rely on this, and so do staff who look for lost charges.
TEST_F(UnifiedGenerationTest, EveryChargeNamesItsJob) {
  // Fills the ledger with one charge per pipeline. Our own worker is added below, since it is not
  // part of the shared list.
  for (const auto& [kind, fields] : every_pipeline) EXPECT_EQ(generate(kind, fields), "ordered") << fields;
  EXPECT_EQ(generate("video", R"("model":"minimax_h3_ultra")"), "ordered");
  // Compares the two columns row by row, so a charge without a job, a job without a charge or a
  // mix-up between two orders would each fail.
  EXPECT_EQ(rows("maybe_entity_ref", "wallet_ledger_entries"), jobs("token"));
}

// Tries two kinds of failure: an error status, and a success whose body names no job. The second
// must be refunded as well, because nothing could ever be delivered for it.
TEST_F(UnifiedGenerationTest, RefundsTheChargeWhenTheProviderAcceptsNoJob) {
  for (const auto& [kind, fields] : every_pipeline)
    for (const auto& answer : {http::Response{.status = 503, .body = "busy"}, http::Response{.body = "{}"}}) {
      SCOPED_TRACE(fields + answer.body);
      answer_next(answer);
      EXPECT_EQ(generate(kind, fields), "500");
      EXPECT_EQ(charged(), "0");
      // The beginning of the message differs in capitals from the name of the kind, so both are
      // compared in lower case.
      EXPECT_THAT(to_ascii_lower(rows("debug_log_type, message", "debug_logs").back()),
                  StartsWith("backend_failure " + kind + " generation pipeline failed: "));
    }
  // Refunds mark the entry and do not delete it. Ten orders with two failures each leave 20 marked
  // entries.
  EXPECT_THAT(rows("token", "wallet_ledger_entries WHERE is_refunded"), SizeIs(2 * std::size(every_pipeline)));
  EXPECT_THAT(jobs("token"), IsEmpty());
  // The prompt is stored before the provider answers, so a failed order has to remove it again.
  EXPECT_THAT(rows("token", "prompts"), IsEmpty());
}

TEST_F(UnifiedGenerationTest, OrdersNothingAtFalWithoutAWebhook) {
  // Without an address for results, fal could finish a job and nobody would hear of it. The order
  // must therefore stop before anything is sent.
  server.state->fal.webhook_url = "";
  for (std::string model : {"veo_3p1", "sora_2"})
    EXPECT_EQ(generate("video", fmt::format(R"("model":"{}","prompt":"p")", model)), "500");
  // The older endpoint for images has its own request format, with another name for the
  // idempotency token, and must obey the same rule.
  EXPECT_EQ(post("generate/image/multi_function/nano_banana_pro",
                 fmt::format(R"("uuid_idempotency_token":"{}","prompt":"a fox")", generate_random_uuid()), as_ann),
            "500");
  EXPECT_THAT(fal.requests(), IsEmpty());
  // Three refunded entries, two for the videos and one for the picture, show that the missing
  // address is noticed only after the charge.
  EXPECT_THAT(rows("token", "wallet_ledger_entries WHERE is_refunded"), SizeIs(3));
  EXPECT_EQ(charged(), "0");
}

TEST_F(UnifiedGenerationTest, RefundsTheChargeWhenTheJobCannotBeRecorded) {
  // Hides the table, so that the provider accepts the order but the job cannot be stored. This is
  // a later point of failure than in the test of refused orders.
  must(Transactor(server.db).execute("RENAME TABLE generic_inference_jobs TO mislaid"));
  for (const auto& [kind, fields] : every_pipeline) EXPECT_EQ(generate(kind, fields), "500") << fields;
  // For our own worker the stored job is the order itself, so there is nothing to deliver without
  // the table.
  EXPECT_EQ(generate("video", R"("model":"minimax_h3_ultra")"), "500");
  must(Transactor(server.db).execute("RENAME TABLE mislaid TO generic_inference_jobs"));
  EXPECT_EQ(charged(), "0");
  // Ten pipelines and the order for our own worker make 11 refunds.
  EXPECT_THAT(rows("token", "wallet_ledger_entries WHERE is_refunded"), SizeIs(std::size(every_pipeline) + 1));
  EXPECT_THAT(rows("token", "prompts"), IsEmpty());
}

// Otherwise the provider would work at our expense.
TEST_F(UnifiedGenerationTest, RecordsAcceptedJobsWhateverTheirCallerSends) {
  // One fox takes 4 bytes in UTF-8, so the loop stops at 60,000 bytes with 15,000 characters.
  std::string foxes;
  while (foxes.size() < 60'000) foxes += "🦊";
  // Headers that are far too long for a typical column, or not valid UTF-8 as with the byte ff.
  // They end up in records about the caller, and must not prevent the job from being stored.
  const std::pair<std::string, std::string> headers[] = {{"X-Forwarded-For", std::string(5000, 'x')},
                                                         {"X-Forwarded-For", "\xff"},
                                                         {"User-Agent", "lumora-client" + std::string(5000, 'x')},
                                                         {"Cookie", "visitor=" + std::string(5000, 'x')}};
  // The doubled backslash leaves an escape for the JSON parser to read, so the server receives a
  // real null character in one prompt and a mark that reverses the direction of text in another.
  for (std::string prompt : {foxes, std::string("\\u0000"), std::string("\\u202e ")})
    for (const auto& [name, value] : headers) {
      auto who = as_ann;
      who.add(name, value);
      SCOPED_TRACE(name + prompt.substr(0, 10));
      EXPECT_EQ(post("omni_gen/generate/video", fmt::format(R"("model":"veo_2","prompt":"{}")", prompt), who),
                "ordered");
      EXPECT_NE(charged(), "0");
    }
  // Each request that reached the provider must have a job, over all 12 combinations of prompt and
  // header.
  EXPECT_THAT(jobs("token"), SizeIs(fal.requests().size()));
}

// Clients can compute the idempotency tokens of jobs at the partner site, and use them for other jobs first.
TEST_F(UnifiedGenerationTest, RecordsAcceptedJobsWhoseIdempotencyTokensAreTaken) {
  // The token is made in advance, because the rows that block it have to exist before the order is
  // sent.
  auto token = generate_random_uuid();
  // Blocks the derived tokens of both jobs in the batch: the first is computed from the bare token
  // and the second from the token with "-batch-1".
  for (const auto& taken : {token, token + "-batch-1"})
    server.db.insert("generic_inference_jobs", {{"uuid_idempotency_token", partner_job_idempotency_token(taken)}});
  answer_next({.body = from_partner(R"({"taskId":"t","orderId":"A","orderIds":["A","B"],"violationWarning":false})")});
  auto fields = R"("model":"seedance_2p0","prompt":"p","video_batch_count":2)";
  EXPECT_EQ(post("omni_gen/generate/video", fields, as_ann, token), "ordered");
  EXPECT_EQ(charged(), quote("video", fields));
  // The first two rows are the blockers, which have no id at the partner. A and B follow them, so
  // both jobs were stored in spite of the clash.
  EXPECT_THAT(jobs("maybe_external_third_party_id"), ElementsAre("-", "-", "A", "B"));
}

TEST_F(UnifiedGenerationTest, OnlyOurOwnWorkerNeedsThePrompt) {
  // Hides one table at a time, so that a failure to store the prompt and a failure to store its
  // pictures are tested separately.
  for (std::string table : {"prompts", "prompt_context_items"}) {
    must(Transactor(server.db).execute(fmt::format("RENAME TABLE {} TO mislaid", table)));
    const std::string fields = R"(,"prompt":"p","start_frame_image_media_token":"m_fox")";
    // Our own worker is sent nothing but the job, so it depends on the stored prompt and its
    // pictures. The order must fail and be refunded.
    EXPECT_EQ(generate("video", R"("model":"minimax_h3_ultra")" + fields), "500") << table;
    EXPECT_EQ(charged(), "0");
    // An outside provider already gets the prompt and the picture in the request, so the missing
    // record is tolerated.
    EXPECT_EQ(generate("video", R"("model":"minimax_h3")" + fields), "ordered") << table;
    EXPECT_NE(charged(), "0");
    must(Transactor(server.db).execute(fmt::format("RENAME TABLE mislaid TO {}", table)));
  }
  // Tells the two rounds apart: without the table of prompts, the job names no prompt, but without
  // the table of context items the prompt itself is still stored and linked. The model of our own
  // worker leaves no job in either round.
  EXPECT_THAT(jobs("maybe_model_type, maybe_prompt_token IS NULL"), ElementsAre("minimax_h3 1", "minimax_h3 0"));
}

TEST_F(UnifiedGenerationTest, ReportsErrorsThatTheCallerCanFixAndRefundsTheCharge) {
  // The partner's own wording is replaced by advice that the caller can follow, still with the
  // status 400.
  answer_next({.status = 400, .body = R"(String must contain at most 10000 character(s) "prompt")"});
  EXPECT_EQ(generate("image", R"("model":"midjourney_8","prompt":"p")"),
            "400 The prompt is too long. Please shorten it below 10,000 characters and try again.");
  // A refusal for content is passed on with its reason, and another 403 without its text. A 402
  // means that our own account at the provider lacks money, which the caller cannot change, so it
  // is reported as 500.
  for (auto [status, body, expected] : {std::tuple(403, "NSFW", "403 NSFW"), {403, "no", "403"}, {402, "", "500"}}) {
    answer_next({.status = status, .body = body});
    EXPECT_EQ(generate("splat", R"("model":"marble_1p1","prompt":"p")"), expected);
  }
  EXPECT_EQ(charged(), "0");
}

TEST_F(UnifiedGenerationTest, ChargesOnceForARequestThatIsSentManyTimesAtOnce) {
  auto body =
      fmt::format(R"({{"idempotency_token":"{}","model":"seedance_2p0","prompt":"p"}})", generate_random_uuid());
  // The list gets its full size before the threads start, because each thread keeps a reference to
  // one element.
  Texts answers(8);
  {
    // The inner block ends the life of the threads, and jthread joins when it is destroyed. All
    // answers are therefore complete before they are counted.
    std::vector<std::jthread> clients;
    for (auto& answer : answers)
      clients.emplace_back([&] { answer = ask("POST", "omni_gen/generate/video", as_ann, body); });
  }
  // Of eight identical requests, one wins the token and seven are refused. The charge of 93 is the
  // price of a single order.
  EXPECT_EQ(std::ranges::count(answers, "400 repeated idempotency token"), 7);
  EXPECT_EQ(charged(), "93");
  EXPECT_THAT(vezero.requests(), SizeIs(1));
}

TEST_F(UnifiedGenerationTest, NamesTheJobOfARepeatedOrderToItsOwner) {
  const std::pair<std::string, std::string> orders[] = {
      {"video", "veo_2"},        {"video", "minimax_h3_ultra"}, {"video", "seedance_2p0"}, {"image", "flux_1_dev"},
      {"image", "midjourney_8"}, {"audio", "suno_music"},       {"mesh", "meshy_v6"},      {"splat", "marble_1p1"},
  };
  for (const auto& [kind, model] : orders) {
    // The token is created once, when the lambda is made, so each call for this model sends the
    // same one and the next model gets a new one.
    auto order = [&, token = generate_random_uuid()](const http::Headers& who) {
      return server
          .ask("POST", "/v1/omni_gen/generate/" + kind, who,
               fmt::format(R"({{"idempotency_token":"{}","model":"{}","prompt":"p"}})", token, model))
          .body;
    };
    auto job = must(json::read<OmniGenImageGenerateResponse>(order(as_ann))).inference_job_token;
    // Leaves out the closing brace, since the reply to the owner goes on with the token of the job
    // while the reply to others ends here.
    constexpr auto refusal =
        R"({"success":false,"error_code":400,"error_code_str":"Bad Request","message":"repeated idempotency token")";
    EXPECT_EQ(order(as_ann), fmt::format(R"({},"inference_job_token":"{}"}})", refusal, job)) << model;
    // Another user with the same token is told only that it is taken. Naming the job would reveal
    // someone else's order.
    EXPECT_EQ(order(as_ben), fmt::format("{}}}", refusal)) << model;
  }
}

TEST_F(UnifiedGenerationTest, OrdersNothingForCallersWhoCannotPayUnlessItIsFree) {
  EXPECT_EQ(post("omni_gen/generate/mesh", R"("model":"meshy_v6","prompt":"p")", as_ben), "402");
  // The log has no request to a provider between the two entries, so the order stopped at the
  // payment.
  EXPECT_THAT(rows("debug_log_type", "debug_logs"), ElementsAre("http_request", "backend_failure"));
  // A length of 0 seconds must not make a paid model free.
  EXPECT_EQ(post("omni_gen/generate/video", R"("model":"minimax_h3_ultra","duration_seconds":0)", as_ben), "402");
  EXPECT_THAT(fal.requests(), IsEmpty());
  EXPECT_EQ(post("omni_gen/generate/image", R"("model":"flux_1_schnell")", as_ben), "ordered");
  EXPECT_EQ(post("omni_gen/generate/video", R"("model":"minimax_h3_turbo")", as_ben), "ordered");
  // Free orders may leave entries of 0 credits, so only other amounts are excluded.
  EXPECT_THAT(rows("token", "wallet_ledger_entries WHERE credits_delta != 0"), IsEmpty());
}

TEST_F(UnifiedGenerationTest, ChargesForWhatIsActuallyOrdered) {
  // Each model gets a value that it does not offer, next to the value that is really ordered. A
  // Kling video of 11 seconds, for example, is ordered and charged as one of 10.
  std::tuple<std::string, std::string, std::string> same_price[] = {
      {"kling_2p6_pro", R"("duration_seconds":11)", R"("duration_seconds":10)"},
      {"grok_imagine_video", R"("video_batch_count":4)", R"("video_batch_count":1)"},
      {"happy_horse_1p0", R"("resolution":"half_k")", R"("resolution":"ten_eighty_p")"},
  };
  for (const auto& [model, asked, ordered] : same_price) {
    auto fields = fmt::format(R"("model":"{}","prompt":"p",)", model);
    EXPECT_EQ(generate("video", fields + asked), "ordered");
    // The quote uses the value that is ordered and not the one that was asked for, so charging by
    // the caller's number would fail.
    EXPECT_EQ(charged(), quote("video", fields + ordered)) << model;
  }
}

TEST_F(UnifiedGenerationTest, RefundsTheChargeAfterAnException) {
  // Throws in place of returning an error, which takes a different way out of the pipeline than a
  // refusal by a provider.
  struct Broken : zentile_router::Order {
    std::string debug() const override { return {}; }
    RouterResult<GenerationResponse> send(const RouterClient&) const override { throw std::bad_alloc(); }
  };
  http::Request request;
  PromptRecords records{{.maybe_model_type = CommonModelType::NanoBanana2}};
  auto generation =
      must(begin_generation({request, *server.state}, image_kind.rules, {ann}, generate_random_uuid(), records, "{}"));
  // The order needs a price above zero, or there would be no charge whose refund could be seen.
  GenerationRequest order(RouterProvider::Fal, GenerationCostEstimate::of_cents(10), std::make_shared<Broken>());
  // The exception must not leave the pipeline: it becomes an ordinary error with status 500, after
  // the refund.
  EXPECT_EQ(run_pipeline_v2(generation, order, order).error().status_code(), 500);
  EXPECT_EQ(charged(), "0");
}

// ---- Reference videos ----

TEST_F(UnifiedGenerationTest, ChargesForTheMeasuredLengthOfReferenceVideos) {
  add_film("short", "2.1");
  // The row now claims 4001 milliseconds while the file lasts 2100. The two lead to different
  // prices, so the checks below can tell which of them was used.
  must(Transactor(server.db).execute("UPDATE media_files SET maybe_duration_millis = 4001 WHERE token = 'm_short'"));
  auto fields = [](std::string_view videos) {
    return fmt::format(R"("model":"seedance_2p5","prompt":"p","reference_video_media_tokens":[{}])", videos);
  };
  // Names the same film twice and adds the length that a client claims for all of its films
  // together.
  auto claiming = [&](int millis) {
    return fields(R"("m_short","m_short")") +
           fmt::format(R"(,"estimate_only":{{"total_input_video_duration_millis":{}}})", millis);
  };
  // Lengths are charged by the started second, so 5001 milliseconds cost as much as 6 seconds. The
  // next check confirms that 5000 cost a different amount.
  auto for_six_seconds = quote("video", claiming(5001)), for_thirty = quote("video", claiming(30'000));
  EXPECT_NE(for_six_seconds, quote("video", claiming(5000)));
  // Without a claim, the quote uses the length in the row and rounds up each film by itself: 4.001
  // seconds become 5, and two of them make 10. Rounding the sum of 8.002 would give 9.
  EXPECT_EQ(quote("video", fields(R"("m_short","m_short")")), quote("video", claiming(10'000)))
      << "it has not been measured yet";
  // If nothing is known about the length, the quote assumes 30 seconds.
  EXPECT_EQ(quote("video", fields(R"("m_clip")")), for_thirty) << "its row has no length either";
  // Quotes need no login, so they must not cause downloads of films.
  EXPECT_THAT(cdn.requests(), IsEmpty());

  EXPECT_EQ(generate("video", claiming(1)), "ordered");
  // The claim of 1 millisecond is ignored when money is taken. Each copy was measured at 2.1
  // seconds and counts as 3, which makes 6.
  EXPECT_EQ(charged(), for_six_seconds);
  EXPECT_THAT(cdn.requests(), SizeIs(1)) << "measured once, and uploaded from that copy";
  // The measured length has been stored, so the quote without a claim drops from 10 seconds to 6.
  EXPECT_EQ(quote("video", fields(R"("m_short","m_short")")), for_six_seconds);

  EXPECT_EQ(generate("video", fields(R"("m_clip")")), "ordered") << "it is not a video";
  // A file that cannot be measured does not stop this model, but it is charged like the longest
  // assumption.
  EXPECT_EQ(charged(), for_thirty);
  // Even an unknown token gets a price, whereas an order with a missing file is refused.
  EXPECT_THAT(quote("video", fields(R"("m_gone")")), testing::MatchesRegex("[0-9]+"));
}

TEST_F(UnifiedGenerationTest, FetchesNoVideoForCallersWhoCannotPay) {
  add_film("film", "2.1");
  const std::string order = R"("model":"seedance_2p5","prompt":"p","reference_video_media_tokens":["m_film"])";
  EXPECT_EQ(post("omni_gen/generate/video", order, as_ben), "402");
  // The refusal must come before the download, or a caller without credits could make the server
  // fetch large files.
  EXPECT_THAT(cdn.requests(), IsEmpty());

  auto price = quote("video", order + R"(,"estimate_only":{"total_input_video_duration_millis":2100})");
  // Gives ben exactly the price for 2.1 measured seconds. A check that demanded more before the
  // film has been measured would wrongly refuse him.
  make_wallet(server.db, ben, std::stoull(price));
  EXPECT_EQ(post("omni_gen/generate/video", order, as_ben), "ordered") << "ben has exactly enough";
}

TEST_F(UnifiedGenerationTest, MeasuresReferenceVideosEvenIfTheClientDisconnects) {
  add_film("film", "2.1");
  // Has to exist before the order is sent, and lasts to the end of the test.
  DisconnectedClient client;
  EXPECT_EQ(generate("video", R"("model":"seedance_2p5","prompt":"p","reference_video_media_tokens":["m_film"])"),
            "ordered");
  // The order alone would not prove that the film was measured, since this model also accepts
  // films of unknown length. The stored 2100 milliseconds do.
  EXPECT_THAT(rows("token", "media_files WHERE maybe_measured_millis = 2100"), ElementsAre("m_film"));
}

TEST_F(UnifiedGenerationTest, FetchesAtMost500MegabytesOfReferenceVideos) {
  auto large = must(TemporaryFile::create());
  // One file has 260 * 1,048,576 = 272,629,760 bytes, below the limit, but two have 545,259,520
  // and exceed it. Resizing gives the length without writing any content.
  std::filesystem::resize_file(large.path(), 260 << 20);
  for (std::string name : {"one", "two"}) {
    add_media(name, "mp4");
    // The answer refers to a file on disk, so the large body need not be held in memory by the
    // test.
    cdn.answer("GET", path_of(name, "mp4"), {.file = std::make_shared<const std::filesystem::path>(large.path())});
    // Uses up the first response, which add_media() has set.
    must(http_download_url_to_bytes(cdn.url() + path_of(name, "mp4"), UrlFrom::OurselvesOrProvider));
  }
  auto wan = [&](std::string_view videos) {
    return generate("video", fmt::format(R"("model":"wan_3p0","reference_video_media_tokens":[{}])", videos));
  };
  // The same film twice is fetched once and stays below the limit. The order then fails only
  // because the file holds no video, which shows that the size was accepted.
  EXPECT_EQ(wan(R"("m_one","m_one")"), "400 Could not determine a Wan reference video's duration");
  EXPECT_EQ(wan(R"("m_one","m_two")"),
            "400 the reference videos are too large to be measured in one request: try again with a new idempotency "
            "token, or upload them again");
  EXPECT_EQ(charged(), "0");
}

TEST_F(UnifiedGenerationTest, StoresNoLengthOfAVideoThatIsReplacedMeanwhile) {
  for (std::string name : {"old", "film"}) {
    std::string film;
    add_film(name, "2.1");
    // Changes the row of m_old while its film is being downloaded, as if the file had been
    // replaced at that moment. The measured length would then belong to the former file.
    cdn.answer("GET", path_of(name, "mp4"), [&](const ReceivedRequest&) {
      must(Transactor(server.db).execute(
          "UPDATE media_files SET public_bucket_directory_hash = 'new' WHERE token = 'm_old'"));
      return http::Response{.body = film};
    });
    // Fetches the real film once, which uses up the answer from add_film() and leaves the handler
    // above for the server's own download.
    film = must(http_download_url_to_bytes(cdn.url() + path_of(name, "mp4"), UrlFrom::OurselvesOrProvider));
    // The result is ignored, since only the stored length matters here.
    generate("video", fmt::format(R"("model":"seedance_2p5","reference_video_media_tokens":["m_{}"])", name));
  }
  // The second film goes through the same steps but its own row is never changed, so its length is
  // stored. Without it, the test would also pass if no length were ever stored.
  EXPECT_THAT(rows("token", "media_files WHERE maybe_measured_millis = 2100"), ElementsAre("m_film"));
}

TEST_F(UnifiedGenerationTest, FetchesNothingIfThereAreTooManyReferenceVideos) {
  Texts tokens;
  // Creates 11 films, one more than the limit of 10.
  for (int i = 0; i < 11; ++i) {
    add_media(fmt::format("film{}", i), "mp4");
    tokens.push_back(fmt::format("m_film{}", i));
  }
  auto fields = R"("model":"seedance_2p5","prompt":"p","reference_video_media_tokens":)" + json::write(tokens);
  EXPECT_EQ(generate("video", fields), "400 there must not be more than 10 reference videos");
  // Whatever the quote answers, it must not fetch anything either.
  quote("video", fields);
  EXPECT_THAT(cdn.requests(), IsEmpty());
}

TEST_F(UnifiedGenerationTest, FetchesMediaFromTheOverrideOfTheCdn) {
  add_film("short", "2.1");
  must(Transactor(server.db).execute("UPDATE media_files SET file_size_bytes = 20000000"));
  // Nothing can be fetched from this host, so a success below proves that the override was used.
  // Smaller copies are switched on, to show that the override wins over them too.
  server.state->media_host = {"http://127.0.0.1:1", true};
  // The slash at the end is deliberate: the addresses below are expected without a doubled slash.
  server.state->media_cdn_override = cdn.url() + "/";
  EXPECT_EQ(generate("video", R"("model":"wan_3p0","prompt":"p","reference_video_media_tokens":["m_short"])"),
            "ordered");
  EXPECT_THAT(cdn.requests(), SizeIs(1));
  for (auto [kind, fields] :
       {std::pair("image", R"("model":"nano_banana","prompt":"a fox","image_media_tokens":["m_fox"])"),
        {"video", R"("model":"veo_3p1","prompt":"p","start_frame_image_media_token":"m_fox")"}}) {
    EXPECT_EQ(generate(kind, fields), "ordered");
    // All files count as large here, but the provider still gets the plain address of the
    // original, even for the video.
    EXPECT_THAT(fal.requests().back().body, HasSubstr(cdn.url() + path_of("fox", "png")));
  }
}

TEST_F(UnifiedGenerationTest, ChecksTheLengthLimitsOfWan) {
  // The films lie on both sides of the limits: 0.9 seconds is too short for a single film, while
  // 15 is just allowed.
  add_film("blink", "0.9");
  add_film("four", "4.1");
  for (auto seconds : {"2", "8", "15"}) add_film(seconds, seconds);
  auto wan = [&](std::string_view videos, int seconds) {
    return generate(
        "video",
        fmt::format(R"("model":"wan_3p0","prompt":"p","reference_video_media_tokens":[{}],"duration_seconds":{})",
                    videos, seconds));
  };
  EXPECT_EQ(wan(R"("m_clip")", 5), "400 Could not determine a Wan reference video's duration");
  EXPECT_EQ(wan(R"("m_blink")", 5), "400 Each Wan reference video must be between 1 and 15 seconds");
  // Two films of 8 seconds pass on their own but make 16 together.
  EXPECT_EQ(wan(R"("m_8","m_8")", 5), "400 Wan reference videos must total at most 15 seconds");
  // The film of 15 seconds passes, but with 16 seconds of output the sum is 31. The order with 15
  // seconds of output below makes exactly 30 and succeeds.
  EXPECT_EQ(wan(R"("m_15")", 16), "400 Wan reference video duration plus output duration must not exceed 30 seconds");
  EXPECT_THAT(
      generate("video",
               R"("model":"wan_3p0","end_frame_image_media_token":"m_fox","reference_video_media_tokens":["m_8"])"),
      testing::AllOf(StartsWith("400 "), HasSubstr("Wan cannot combine keyframes with reference media")));
  EXPECT_EQ(charged(), "0");
  EXPECT_EQ(wan(R"("m_15")", 15), "ordered");
  EXPECT_EQ(wan(R"("m_four")", 5), "ordered");
  // The limit applies to exact lengths: 3 * 4.1 + 2 = 14.3 passes, while lengths rounded up as for
  // prices would make 5 + 5 + 5 + 2 = 17. The film of 4.1 seconds was measured by the order
  // before, so stored and new lengths are added together.
  EXPECT_EQ(wan(R"("m_four","m_four","m_four","m_2")", 5), "ordered")
      << "14.3 seconds, of which 2 weren't measured yet";
}

// ---- Rejected requests ----

TEST_F(UnifiedGenerationTest, RejectsImpossibleRequestsBeforeItIdentifiesTheCaller) {
  auto images = [](int count) { return json::write(Texts(count, "m_fox")); };
  // Completes 9,999 letters with the given ending. One é makes 10,000 characters and passes
  // although it takes 10,001 bytes, so characters are counted. Two of them make 10,001 and fail,
  // but é with a Chinese character passes at the same length.
  auto long_prompt = [](std::string_view end) {
    return fmt::format(R"("prompt":"{}{}")", std::string(9'999, 'a'), end);
  };
  // The token "m" belongs to no file. That does not matter here, because the media are not looked
  // up before the caller is known.
  const std::string references = R"("reference_image_media_tokens":)", front = R"("front_image_media_token":"m")",
                    back = R"("back_image_media_token":"m")", left = R"("left_image_media_token":"m")",
                    right = R"("right_image_media_token":"m")", mesh = R"("input_mesh_media_token":"m")",
                    prompt = R"("prompt":"p")";
  // Where a limit exists, many cases come in pairs, just inside and just outside: 39,999 faces
  // fail and 40,000 pass, for instance. Others show that a blank prompt counts as missing, and
  // that an empty list of references does not conflict with a front picture.
  struct {
    std::string kind, model, fields, refusal;  // empty if the request passes
  } cases[] = {
      {"video", "seedance_2p5", R"("video_batch_count":5)", "video_batch_count must be between 1 and 4 for this model"},
      {"video", "seedance_2p0", R"("video_batch_count":0)", "video_batch_count must be between 1 and 4 for this model"},
      {"video", "wan_3p0_prime", R"("video_batch_count":2)", "video_batch_count must be 1 for Wan 3.0 models"},
      {"video", "grok_imagine_video_1p5", references + "[]", "Image is required"},
      {"video", "grok_imagine_video_1p5", references + images(1), ""},
      {"video", "seedance_2p0", long_prompt("éé"),
       "Prompt is too long: Seedance 2.0 models accept at most 10000 characters (got 10001)."},
      {"video", "seedance_2p0", long_prompt("é"), ""},
      {"video", "seedance_2p0", long_prompt("é漢"), ""},
      {"video", "seedance_2p0_mini", references + images(10),
       "Too many image references: Seedance 2.0 models accept at most 9 reference images (got 10)."},
      {"video", "seedance_2p0_bpu", references + images(10), ""},
      {"audio", "suno_music", R"("audio_media_tokens":["m"])", "model SunoMusic does not accept audio references"},
      {"audio", "suno_remix", prompt, "model SunoRemix requires exactly one audio reference"},
      {"audio", "suno_sample", R"("audio_media_tokens":["m"],"image_media_tokens":["m"])",
       "model SunoSample does not accept image references"},
      {"audio", "suno_sounds", R"("speed":5)", ""},
      {"audio", "seed_audio_1p0", R"("audio_media_tokens":)" + images(4),
       "model seed_audio_1p0 accepts at most 3 audio references"},
      {"audio", "seed_audio_1p0", R"("image_media_tokens":)" + images(2),
       "model seed_audio_1p0 accepts at most 1 image reference"},
      {"audio", "seed_audio_1p0", R"("audio_media_tokens":["m"],"image_media_tokens":["m"])",
       "model seed_audio_1p0 cannot combine audio and image references"},
      {"audio", "seed_audio_1p0", R"("sample_rate_hz":22050)",
       "sample_rate_hz must be one of [8000, 16000, 24000, 32000, 44100, 48000]"},
      {"audio", "seed_audio_1p0", R"("speed":0.4)", "speed must be between 0.5 and 2.0"},
      {"audio", "seed_audio_1p0", R"("speed":0.5,"volume":2.1)", "volume must be between 0.5 and 2.0"},
      {"audio", "seed_audio_1p0", R"("volume":2,"pitch":-12.5)", "pitch must be between -12 and 12 semitones"},
      {"audio", "seed_audio_1p0", R"("speed":2,"volume":0.5,"pitch":-12)", ""},
      {"audio", "seed_audio_1p0", R"("pitch":12)", ""},
      {"mesh", "rodin_2p5_fast", references + images(6),
       "at most 5 reference image(s) supported for model Rodin2p5Fast; use the front/back/left/right fields for "
       "multi-view input"},
      {"mesh", "rodin_2p5_fast", references + images(5), ""},
      {"mesh", "hunyuan_3d_3", references + images(1) + "," + front,
       "provide either reference_image_media_tokens or front_image_media_token, not both"},
      {"mesh", "hunyuan_3d_3", prompt + "," + back, "multi-view side images require a front/reference image"},
      {"mesh", "hunyuan_3d_3", references + "[]," + front + "," + back, ""},
      {"mesh", "hunyuan_3d_2p1", prompt, "model Hunyuan3d2p1 requires exactly one input image"},
      {"mesh", "hunyuan_3d_2p0", front + R"(,"face_count":39999)",
       "face_count must be between 40000 and 1500000 for model Hunyuan3d2p0"},
      {"mesh", "hunyuan_3d_2p0", front + R"(,"face_count":40000)", ""},
      {"mesh", "hunyuan_3d_2p0", front + R"(,"face_count":1500000)", ""},
      {"mesh", "hunyuan_3d_3_sketch", front + R"(,"prompt":" ")",
       "model hunyuan_3d_3_sketch requires both a sketch image and a prompt"},
      {"mesh", "hunyuan_3d_3p1_part", front, "model Hunyuan3d3p1Part requires an input mesh (input_mesh_media_token)"},
      {"mesh", "hunyuan_3d_3p1_part", mesh + "," + back, "model Hunyuan3d3p1Part takes an input mesh, not images"},
      {"mesh", "hunyuan_3d_3p1_topology", mesh + "," + prompt,
       "model Hunyuan3d3p1SmartTopology does not take a prompt"},
      {"mesh", "meshy_v6", mesh, "model MeshyV6 does not take an input mesh"},
      {"mesh", "meshy_v6", back, "model MeshyV6 requires an input image or a prompt"},
      {"mesh", "meshy_v6", front + "," + back, "model MeshyV6 does not support multi-view input"},
      {"mesh", "tripo3d_h3p1", front + "," + back, "model Tripo3dH3p1 requires a left image with a back or right one"},
      {"mesh", "tripo3d_h3p1", front + "," + left + "," + right,
       "model Tripo3dH3p1 requires a back image with a right one"},
      {"mesh", "tripo3d_h3p1", front + "," + left, ""},
      {"mesh", "tripo3d_h3p1", front + "," + left + "," + back + "," + right, ""},
      {"splat", "triposplat", prompt, "model triposplat requires exactly one reference image"},
      {"splat", "triposplat", references + R"(["m"],"reference_video_media_token":"m")",
       "model triposplat does not support a reference video"},
      {"splat", "triposplat", references + R"(["m"],"is_panoramic":true)",
       "model triposplat does not support panoramic input"},
      {"splat", "marble_1p1", R"("prompt":" ")",
       "at least one of prompt, reference images, or a reference video must be provided"},
      {"splat", "marble_1p1", references + R"(["m"],"reference_video_media_token":"m")",
       "a reference video cannot be combined with reference images"},
      {"splat", "marble_1p1", references + images(5), "at most 4 reference images are supported"},
      {"splat", "marble_1p1", references + images(4), ""},
      {"splat", "marble_1p1", R"("reference_video_media_token":"m","is_panoramic":true)",
       "is_panoramic requires exactly one reference image"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(post("omni_gen/generate/" + c.kind, fmt::format(R"("model":"{}",{})", c.model, c.fields), signed_out),
              c.refusal.empty() ? "401" : "400 " + c.refusal)
        << c.model;
}

TEST_F(UnifiedGenerationTest, ChargesNothingForWhatItCannotOrder) {
  auto token = generate_random_uuid();
  EXPECT_EQ(post("omni_gen/generate/image", R"("prompt":" SIWFIFE_dglsoln_iglijtp")", signed_out), "402");
  EXPECT_EQ(ask("POST", "omni_gen/generate/audio", as_ann, "{}"),
            "400 idempotency token does not match the expected format");
  // The same token goes into this request and the next. It is used up even though the first
  // request was refused, so a client has to choose a new one after correcting its request.
  EXPECT_EQ(post("omni_gen/generate/mesh", R"("prompt":"p")", as_ann, token), "400 model is required");
  EXPECT_EQ(post("omni_gen/generate/mesh", R"("prompt":"p","model":"meshy_v6")", as_ann, token),
            "400 repeated idempotency token");
  EXPECT_THAT(generate("image", R"("model":"nano_banana","image_media_tokens":["m_gone"])"),
              StartsWith("400 Not all media files could be found"));
  EXPECT_THAT(generate("video", R"("model":"seedance_2p0_u")"), StartsWith("400 Unsupported video model: "));
  // Refusals that the caller causes leave no entry in the log up to this point, unlike failures at
  // a provider.
  EXPECT_THAT(rows("message", "debug_logs"), IsEmpty());
  // These are rejected before the charge, so nothing has to be refunded.
  std::tuple<std::string, std::string, std::string> unsendable[] = {
      {"image", R"("model":"grok_imagine_image")", "500"},  // no provider has it
      {"video", R"("model":"seedance_2p0","prompt":"p","reference_character_tokens":["character_none"])",
       "400 Character token 'character_none' was not found, or its character isn't ready yet"},
      {"video", R"("model":"kling_3p0_pro","end_frame_image_media_token":"m_fox")",
       "400 Model does not support 'Kling 3.0 Pro requires a start_frame when end_frame is provided' for field "
       "'end_frame'"},
      {"video",
       R"("model":"seedance_2p5","start_frame_image_media_token":"m_fox","reference_image_media_tokens":["m_owl"])",
       "400 Model does not support 'Seedance 2.5 cannot combine keyframes with reference media; send one or the other' "
       "for field 'reference_images'"},
      {"image", R"("model":"nano_banana","prompt":"a fox","image_batch_count":0)",
       "400 Cannot request zero generations"},
      {"audio", R"("model":"suno_music")", "400 A prompt is required for Suno Music"},
      {"video", R"("model":"wan_3p0","prompt":" ")", "400 prompt: a prompt is required when no media is supplied"},
      {"video", fmt::format(R"("model":"wan_3p0_prime","prompt":"{}")", std::string(20'001, 'a')),
       "400 prompt: must not exceed 20000 characters"},
  };
  for (const auto& [kind, fields, refusal] : unsendable)
    EXPECT_EQ(generate(kind, fields), refusal) << fields.substr(0, 100);
  // One character more than this model accepts. The reply states both the limit and the length, so
  // the caller knows how much to cut.
  EXPECT_EQ(generate("video", fmt::format(R"("model":"kling_3p0_pro","prompt":"{}")", std::string(2501, 'a'))),
            "400 The prompt is too long: this model accepts at most 2500 characters (got 2501).");
  EXPECT_EQ(generate("image", R"("model":"nano_banana_2","prompt":"hi","image_media_tokens":["m_fox"])"),
            "400 The prompt is too short: this model needs at least 3 character(s).");
  // No prompt is sent at all, and it counts as one of length 0.
  EXPECT_EQ(generate("video", R"("model":"minimax_h3","start_frame_image_media_token":"m_fox")"),
            "400 The prompt is too short: this model needs at least 1 character(s).");
  // The ledger has no entries whatsoever, not even refunded ones, so these requests were refused
  // before any charge.
  EXPECT_THAT(rows("token", "wallet_ledger_entries"), IsEmpty());
  // Exactly 20,000 characters pass, the counterpart of the refused 20,001 above. This order is
  // charged, so it must come after the check of the ledger.
  EXPECT_EQ(generate("video", fmt::format(R"("model":"wan_3p0","prompt":"{}")", std::string(20'000, 'a'))), "ordered");
}

TEST_F(UnifiedGenerationTest, QuotesWithoutALogin) {
  // Quotes need neither a login nor an idempotency token, since they change nothing. The whole
  // reply is compared, so a new field in it has to be added here.
  EXPECT_EQ(ask("POST", "omni_gen/cost/video", signed_out, R"({"model":"seedance_2p0"})"), one_line(R"(
      {"success":true,"cost_in_credits":93,"cost_in_usd_cents":93,"is_free":false,"is_unlimited":false,
      "is_rate_limited":false,"has_watermark":false,"failures_are_refunded":null})"));
  EXPECT_EQ(quote("splat", R"("prompt":"p")"), "400 model is required");
  // No provider has this model, and the quote reports that as bad input, whereas an order for it
  // ends with 500.
  EXPECT_EQ(quote("image", R"("model":"grok_imagine_image")"), "400 Bad input for model");
}

}  // namespace
