#include "lib/files/media/geotags.h"
#include "lib/hashing/hashing.h"
#include "lib/http_client/download.h"
#include "service/web/lumora_web/http_server/web_utils/unpaid_fetch.h"
#include "service/web/lumora_web/testing/unified_api_test.h"
#include "tests/testing/disconnected_client.h"
#include "tests/testing/media.h"

namespace {

using testing::Each, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::SizeIs, testing::StartsWith;

class GenerateWithApiKey : public UnifiedApiTest {
 protected:
  GenerateWithApiKey() {
    server.state->media_host = must(MediaHost::from_settings(ServerEnvironment::Development));
    web.answer("GET", "/fox", {.body = picture});
  }
  std::string order(const std::string& kind, std::string fields, const std::string& token = generate_random_uuid()) {
    for (size_t at; (at = fields.find("WEB")) != fields.npos;) fields.replace(at, 3, web.url());
    return post("omni_api/generate/" + kind, fields, with_key, token);
  }
  Texts fetched_files(std::string_view columns) {
    return rows(columns, "media_files WHERE maybe_creator_user_token = 'user_ann'");
  }

  StandIn web;
  const std::string picture = make_picture("png");
  std::optional<SetEnvironment> own_network{std::in_place, "ALLOW_PRIVATE_DOWNLOADS", "true"};
};

TEST_F(GenerateWithApiKey, StoresMediaFromUrlsAndMakesAVideoOfThem) {
  web.answer("GET", "/film", {.body = make_media({"-f", "lavfi", "-i", "color=size=32x16:rate=10:duration=2"}, "mp4")});
  web.answer("GET", "/tone", {.body = make_media({"-f", "lavfi", "-i", "sine=duration=1"}, "wav")});
  ASSERT_EQ(
      order(
          "video",
          R"("model":"seedance_2p0","prompt":"p","duration_seconds":6,"reference_audio_urls":["WEB/tone"],"reference_video_urls":["WEB/film"],"reference_image_urls":["WEB/fox"])"),
      "ordered");
  EXPECT_THAT(
      fetched_files("media_class, media_type, maybe_public_bucket_prefix, maybe_public_bucket_extension, "
                    "maybe_duration_millis, maybe_frame_width, is_user_upload"),
      ElementsAre("image png image_ .png - - 1", "video mp4 video_ .mp4 2000 32 1", "audio wav aud_ .wav - - 1"));
  EXPECT_EQ(rows("media_token", "prompt_context_items"), fetched_files("token"));
  EXPECT_THAT(jobs("platform_type, maybe_creator_user_token"), ElementsAre("api_key user_ann"));
  EXPECT_THAT(must(json::read<OmniGenGenerateResponse>(reply)).all_job_tokens, SizeIs(1));
  EXPECT_EQ(charged(),
            quote("video", R"("model":"seedance_2p0","duration_seconds":6,"reference_video_media_tokens":["m"])"));
}

TEST_F(GenerateWithApiKey, SendsFalOurCopyOfAnImage) {
  ASSERT_EQ(order("image", R"("model":"gpt_image_1","prompt":"a fox","image_urls":["WEB/fox"])"), "ordered");
  EXPECT_EQ(charged(), quote("image", R"("model":"gpt_image_1","prompt":"a fox","image_media_tokens":["m"])"));
  auto sent = must(json::read<std::map<std::string, json::Raw>>(fal.requests().at(0).body));
  auto urls = must(json::read<Texts>(sent.at("image_urls").text));
  EXPECT_THAT(urls, ElementsAre(StartsWith(server.state->media_host.base_url)));
  EXPECT_EQ(must(http_download_url_to_bytes(urls.at(0), UrlFrom::OurselvesOrProvider)), picture);
  EXPECT_THAT(rows("message", "debug_logs").at(0),
              HasSubstr(fmt::format(R"("image_media_tokens":["{}"],"image_urls":null)", fetched_files("token").at(0))));

  auto photo = make_geotagged_photo();
  web.answer("GET", "/photo", {.body = photo});
  ASSERT_EQ(order("image", R"("model":"gpt_image_1","prompt":"a fox","image_urls":["WEB/photo","WEB/fox"])"),
            "ordered");
  sent = must(json::read<std::map<std::string, json::Raw>>(fal.requests().at(1).body));
  urls = must(json::read<Texts>(sent.at("image_urls").text));
  remove_geotags_from_bytes(photo);
  EXPECT_EQ(must(http_download_url_to_bytes(urls.at(0), UrlFrom::OurselvesOrProvider)), photo);
  EXPECT_EQ(must(http_download_url_to_bytes(urls.at(1), UrlFrom::OurselvesOrProvider)), picture);

  must(Transactor(server.db).execute("DELETE FROM prompt_context_items"));
  ASSERT_EQ(
      order("video",
            R"("model":"veo_3p1","prompt":"p","start_frame_image_url":"WEB/fox","end_frame_image_url":"WEB/photo")"),
      "ordered");
  auto frames = fetched_files("token");
  EXPECT_THAT(rows("media_token, context_semantic_type", "prompt_context_items"),
              ElementsAre(frames.end()[-2] + " vid_start_frame", frames.end()[-1] + " vid_end_frame"));
}

TEST_F(GenerateWithApiKey, RemovesThePlaceWhereAFilmWasMade) {
  auto film =
      make_media({"-f", "lavfi", "-i", "color=size=16x16:rate=10:duration=1", "-metadata", "location=+52-013/"}, "mp4");
  web.answer("GET", "/film", {.body = film});
  ASSERT_EQ(order("video",
                  R"("model":"seedance_2p0","reference_video_urls":["WEB/film"],"reference_audio_urls":["WEB/film"])"),
            "ordered");
  auto with_place = sha256_hash_bytes(film);
  remove_geotags_from_bytes(film);
  EXPECT_NE(sha256_hash_bytes(film), with_place);
  EXPECT_THAT(fetched_files("media_class, checksum_sha2"),
              ElementsAre("video " + sha256_hash_bytes(film), "audio " + sha256_hash_bytes(film)));
}

TEST_F(GenerateWithApiKey, RefundsFailuresAndChargesNoRequestTwice) {
  for (auto [kind, fields] : {std::pair("image", R"("model":"nano_banana","prompt":"a fox","image_urls":[])"),
                              {"video", R"("model":"veo_3p1","prompt":"p")"}}) {
    auto token = generate_random_uuid();
    answer_next({.status = 503});
    EXPECT_EQ(order(kind, fields, token), "500");
    EXPECT_EQ(order(kind, fields, token), "400 repeated idempotency token");
  }
  EXPECT_THAT(fal.requests(), SizeIs(2));
  EXPECT_EQ(charged(), "0");
}

TEST_F(GenerateWithApiKey, RecognizesARepeatedOrderEvenIfItCouldNotBePaidAgain) {
  for (auto [kind, fields] : {std::pair("image", R"("model":"gpt_image_1","prompt":"a fox","image_urls":["WEB/fox"])"),
                              {"video", R"("model":"grok_imagine_video_1p5","start_frame_image_url":"WEB/fox")"}}) {
    auto token = generate_random_uuid();
    ASSERT_EQ(order(kind, fields, token), "ordered");
    must(Transactor(server.db).execute("UPDATE wallets SET banked_credits = 0"));
    EXPECT_EQ(order(kind, fields, token), "400 repeated idempotency token");
    must(Transactor(server.db).execute("UPDATE wallets SET banked_credits = 1000"));
  }
  EXPECT_THAT(web.requests(), SizeIs(2)) << "media must not be fetched again";
}

// Programs tend to time out early, and then repeat their order with the same token.
TEST_F(GenerateWithApiKey, CompletesAnOrderEvenIfTheClientDisconnects) {
  web.answer("GET", "/film", {.body = make_media({"-f", "lavfi", "-i", "color=size=32x16:rate=10:duration=2"}, "mp4")});
  const std::pair<std::string, std::string> orders[] = {
      {"image", R"("model":"gpt_image_1","prompt":"a fox","image_urls":["WEB/fox"])"},
      {"video", R"("model":"seedance_2p0","prompt":"p","reference_video_urls":["WEB/film","WEB/film"])"},
  };
  for (const auto& [kind, fields] : orders)
    on_loop_and_thread([&] {
      DisconnectedClient client;
      EXPECT_EQ(order(kind, fields), "ordered") << fields;
    });
  EXPECT_THAT(rows("maybe_measured_millis", "media_files WHERE maybe_public_bucket_prefix = 'video_'"), Each("2000"));
}

TEST_F(GenerateWithApiKey, RejectsUnusableInputs) {
  web.answer("GET", "/text", {.body = "hello"});
  EXPECT_EQ(order("video",
                  R"("start_frame_image_url":"ftp://a","reference_audio_media_tokens":[],"reference_audio_urls":[])"),
            "400 Either reference_audio_media_tokens or reference_audio_urls must be set, not both");
  EXPECT_EQ(order("image", R"("image_media_tokens":[],"image_urls":[])"),
            "400 Either image_media_tokens or image_urls must be set, not both");
  EXPECT_EQ(order("image", R"("image_urls":["WEB/fox","HTTP://a"])"),
            "400 URL must start with http:// or https://, bad URL: HTTP://a");
  EXPECT_THAT(order("video", R"("model":"seedance_2p0","reference_image_urls":)" + json::write(Texts(10, "WEB/fox"))),
              StartsWith("400 Too many image references"));
  for (auto [kind, key] : {std::pair("image", "image_urls"),
                           {"video", "reference_image_urls"},
                           {"video", "reference_video_urls"},
                           {"video", "reference_audio_urls"}})
    EXPECT_EQ(order(kind, fmt::format(R"("{}":{})", key, json::write(Texts(31, "WEB/fox")))),
              fmt::format("400 too many {} in one request (max 30)", key));
  for (std::string kind : {"image", "video"})
    EXPECT_EQ(post("omni_api/generate/" + kind,
                   fmt::format(R"("image_urls":["{0}"],"end_frame_image_url":"{0}")", web.url()), as_ann),
              "401");
  EXPECT_THAT(web.requests(), IsEmpty());

  EXPECT_EQ(
      order("image", R"("model":"nano_banana","prompt":"a fox","image_urls":)" + json::write(Texts(30, "WEB/gone"))),
      "400 Failed to download URL: " + web.url() + "/gone");
  EXPECT_EQ(order("image", R"("model":"nano_banana","prompt":"a fox","image_urls":["WEB/text"])"),
            "400 Could not determine file type for URL: " + web.url() + "/text");
  EXPECT_EQ(order("video", R"("model":"seedance_2p0","reference_video_urls":["WEB/fox"])"),
            "400 Unpermitted mime type for URL " + web.url() + "/fox: image/png");
  EXPECT_THAT(fetched_files("token"), IsEmpty());
}

TEST_F(GenerateWithApiKey, FetchesNothingForAnOrderThatCannotBePaid) {
  must(Transactor(server.db).execute("UPDATE wallets SET banked_credits = 40"));
  const std::tuple<std::string, std::string, std::string> orders[] = {
      {"image", R"("image_urls":["WEB/fox"])", "400 model is required"},
      {"image", R"("model":"nano_banana","image_batch_count":0,"image_urls":["WEB/fox"])",
       "400 Cannot request zero generations"},
      {"image", R"("model":"grok_imagine_image","image_urls":["WEB/fox"])", "500"},  // no provider has it
      {"video", R"("model":"seedance_2p5","end_frame_image_url":"WEB/fox")",
       "400 Model does not support 'Seedance 2.5 requires a start frame when an end frame is set' for field "
       "'end_frame'"},
      {"image", R"("model":"gpt_image_2","image_batch_count":4,"quality":"high","image_urls":["WEB/fox"])", "402"},
      {"video", R"("model":"seedance_2p5","reference_video_urls":["WEB/film"])", "402"},
      {"video", R"("model":"minimax_h3_ultra","duration_seconds":6,"start_frame_image_url":"WEB/fox")", "402"},
  };
  for (const auto& [kind, fields, refusal] : orders) EXPECT_EQ(order(kind, fields), refusal) << fields;
  EXPECT_THAT(web.requests(), IsEmpty());
  EXPECT_EQ(order("video", R"("model":"minimax_h3_turbo","start_frame_image_url":"WEB/fox")"), "ordered")
      << "it is free";

  web.answer("GET", "/film", {.body = make_media({"-f", "lavfi", "-i", "color=size=32x16:rate=10:duration=2"}, "mp4")});
  auto price = quote("video", R"("model":"seedance_2p5","reference_video_media_tokens":["m"],
      "estimate_only":{"total_input_video_duration_millis":2000})");
  must(Transactor(server.db).execute("UPDATE wallets SET banked_credits = ?", std::stoull(price)));
  EXPECT_EQ(order("video", R"("model":"seedance_2p5","reference_video_urls":["WEB/film"])"), "ordered")
      << "ann has exactly enough";
}

TEST_F(GenerateWithApiKey, AcceptsAnOrderLaterIfItsAddressFetchesTooMuchNow) {
  const struct {
    std::string path, fields;
    const http::Headers& who;
  } orders[] = {
      {"omni_api/generate/image", R"("model":"nano_banana","prompt":"a fox","image_urls":["WEB/fox"])", with_key},
      {"omni_api/generate/video", R"("model":"grok_imagine_video_1p5","start_frame_image_url":"WEB/fox")", with_key},
      {"generate/video/edit/beeble_switchx", R"("source_video_media_token":"m_clip","prompt":"a")", as_ann},
      {"character/create", R"("model":"nano_banana","character_name":"n","image_media_token":"m_fox")", as_ann},
  };
  runtime::task_values().caller.address = "10.0.0.1";
  std::vector<runtime::UsageByAddress::Entry> fetches;
  while (auto fetch = begin_unpaid_fetch()) fetches.push_back(*std::move(fetch));
  EXPECT_THAT(fetches, SizeIs(400));
  EXPECT_EQ(order("image", R"("model":"nano_banana","prompt":"a fox","image_urls":null)"), "ordered")
      << "nothing is fetched for it";
  for (auto [path, fields, who] : orders) {
    if (auto at = fields.find("WEB"); at != fields.npos) fields.replace(at, 3, web.url());
    auto token = generate_random_uuid();
    fields += fmt::format(R"(,"uuid_idempotency_token":"{}")", token);
    EXPECT_EQ(post(path, fields, who, token), "429") << path;
    fetches.pop_back();
    EXPECT_THAT(post(path, fields, who, token), testing::AnyOf("ordered", "500")) << path;
    EXPECT_THAT(post(path, fields, who, token), HasSubstr("repeated")) << path;
    fetches.push_back(must(begin_unpaid_fetch()));
  }
  runtime::task_values() = {};
}

TEST_F(GenerateWithApiKey, FetchesNothingFromTheServersOwnNetwork) {
  own_network.emplace("ALLOW_PRIVATE_DOWNLOADS", "false");
  EXPECT_EQ(order("image", R"("model":"nano_banana","prompt":"a fox","image_urls":["WEB/fox"])"),
            "400 Failed to download URL: " + web.url() + "/fox");
  EXPECT_THAT(web.requests(), IsEmpty());
}

}  // namespace
