/*
 * Checks the byte searches and the service readers on small inputs built in memory, so no video
 * files are needed. Helpers put a text behind a CBOR head or a one-byte length, and another joins
 * such pieces into a complete Seedance manifest. The tests go from single searches to whole
 * manifests, the choice between services and the limits on length and number of keys.
 */
#include "lib/video_info/video_info.h"

#include <gtest/gtest.h>

#include "lib/video_info/scan.h"

using namespace video_info;
using namespace video_info::scan;

// Returns a key, followed by its text as CBOR.
static std::string cbor(std::string_view key, std::string_view text) {
  std::string out(key);
  // CBOR keeps a length below 24 in the head itself. The other branch writes a single length byte,
  // so texts passed here may have at most 255 bytes.
  if (text.size() < 24) out += static_cast<char>(0x60 + text.size());
  else out += '\x78', out += static_cast<char>(text.size());
  return out += text;
}

static std::string counted(std::string_view text) { return static_cast<char>(text.size()) + std::string(text); }

// The explicit size is needed because the first byte is zero, where a plain C string would end.
static const std::string junk("\0\xff\x60moov", 7);

TEST(VideoScan, IgnoresIncompleteValues) {
  const std::optional<std::string> none;
  // The first time has a fraction and the second an offset instead of Z, so both are passed over.
  // The third matches although there is no month 13, because only digits are checked.
  EXPECT_EQ(find_rfc3339("T2024-05-01T10:20:30.5Z 2024-05-01T10:20:30+00:00 2024-13-01T10:20:31Z"),
            "2024-13-01T10:20:31Z");
  EXPECT_EQ(json_int_field(R"({"a":-12,"b": 1,"c":"1","d":12345678901234567890,"e":-})", "a"), -12);
  // In turn: a space after the colon, a quoted number, a number too large for 64 bits, a minus
  // without digits, and a name that doesn't occur.
  for (auto name : {"b", "c", "d", "e", "f"})
    EXPECT_FALSE(json_int_field(R"({"a":-12,"b": 1,"c":"1","d":12345678901234567890,"e":-})", name)) << name;
  // The text ends at the escaped quote, and the backslash before it stays.
  EXPECT_EQ(json_str_field(R"("a":"x\"y")", "a"), "x\\");
  EXPECT_EQ(json_str_field(R"("a":"")", "a"), "");
  EXPECT_EQ(json_str_field(R"("a":"x)", "a"), none);
  EXPECT_EQ(json_str_field("\"a\":\"\xff\"", "a"), none);

  EXPECT_EQ(read_cbor_text("\x60", 0), "");
  // The two length bytes give 2, so the z is left out.
  EXPECT_EQ(read_cbor_text(std::string("\x79\x00\x02xyz", 6), 0), "xy");
  // Most of these end before the length or text that their head promises. The heads 7a and 7f
  // start longer or open-ended CBOR texts, which the reader doesn't take.
  for (std::string_view cut : {"", "\x61", "\x78", "\x78\x02x", "\x79", "\x79\x01", "\x7a", "\x7f", "x"})
    EXPECT_EQ(read_cbor_text(cut, 0), none);

  EXPECT_EQ(read_der_string(junk + counted("Google CA 1") + "more", "Google"), "Google CA 1");
  // Nothing stands before the match, so there is no length byte.
  EXPECT_EQ(read_der_string("Google", "Google"), none);
  // A length of 5 doesn't even cover the prefix of 6.
  EXPECT_EQ(read_der_string("\x05Google", "Google"), none);
  EXPECT_EQ(read_der_string("\x07Google\n", "Google"), none);
  // The length promises 7 bytes, but only 6 remain.
  EXPECT_EQ(read_der_string("\x07Google", "Google"), none);

  const std::string version("\xa0\x03\x02\x01\x02\x02", 6);
  // The leading zero byte is kept in the result.
  EXPECT_EQ(find_cert_serial(version + std::string("\x03\x00\xab\x01", 4)), "00AB01");
  EXPECT_EQ(find_cert_serial(version + std::string("\x00\x01", 2)), none);
  EXPECT_EQ(find_cert_serial(version + char(41) + std::string(41, 'x')), none);
  EXPECT_EQ(find_cert_serial(version), none);

  const std::string type_and_locale(8, '\0');
  EXPECT_EQ(find_encoder_tag("\xa9too....data" + type_and_locale + "Lavf59.27 x"), "Lavf59.27");
  // A space directly after the locale makes the first tag empty, and the search doesn't go on to
  // the second "data".
  EXPECT_EQ(find_encoder_tag("\xa9too....data" + type_and_locale + " data" + type_and_locale + "x"), none);
  EXPECT_EQ(find_encoder_tag("data" + type_and_locale + "x"), none);

  EXPECT_EQ(find_prefixed_uuid("id:" + std::string(40, 'a'), "id:"), "id:" + std::string(36, 'a'));
  EXPECT_EQ(find_prefixed_uuid("id:x", "id:"), none);
  // The Singapore number is returned although the Chinese one comes first.
  EXPECT_EQ(find_org_identifier(counted("NTRCN-1") + counted("NTRSG-22"))->text, "NTRSG-22");
  // The length byte 5 is shorter than the prefix, so the Singapore number is rejected and the
  // Chinese one is used.
  EXPECT_EQ(find_org_identifier(counted("NTRCN-1") + "\x05NTRSG-22")->country, "CN");

  EXPECT_EQ(decode_base64url("AQID"), "\x01\x02\x03");
  EXPECT_EQ(decode_base64url("AQ=="), "\x01");
  EXPECT_EQ(decode_base64url("A"), std::string(1, '\0'));
  EXPECT_EQ(decode_base64url(""), "");
  // The characters + and / belong to the ordinary base64 alphabet, not to the URL form.
  EXPECT_EQ(decode_base64url("A+/A"), none);
}

static std::string seedance(std::string_view agent, std::string_view model) {
  // The order of the pieces matters: each "version" must follow the program it belongs to. The
  // exclamation mark ends the UUID, and the byte 02 stops the walk back from the mail domain.
  return junk + cbor("softwareAgent", agent) + cbor("version", "2.1") + cbor("model_name", model) +
         "2024-05-01T10:20:30Z" + cbor("log_id", "AQID") + cbor("name", "c2pa-rs") + cbor("version", "0.4") +
         "urn:c2pa:12-ab!" + counted("NTRCN-9133") + "\x02sign.er@byteplus.com";
}

TEST(VideoInfo, ReadsASeedanceManifest) {
  auto found = video_info::VideoInfo::from_bytes(seedance("Volcengine_Ark_CN", "doubao-seedance-1-0-lite-i2v"));
  ASSERT_TRUE(found) << found.error().display();
  auto& info = std::get<SeedanceInfo>(*found);
  EXPECT_EQ(info.platform, SeedancePlatform::Volcengine);
  EXPECT_EQ(info.software_agent_version, "2.1");
  EXPECT_EQ(info.model_brand, "doubao");
  EXPECT_EQ(info.model_version, "1.0");
  EXPECT_TRUE(info.is_lite);
  EXPECT_FALSE(info.is_fast);
  // These are the Unix seconds of 2024-05-01T10:20:30Z.
  EXPECT_EQ(info.generated_at_utc->time_since_epoch().count(), 1714558830);
  EXPECT_EQ(info.log_id_decoded_hex, "010203");
  EXPECT_EQ(info.claim_generator_version, "0.4");
  EXPECT_EQ(info.manifest_id, "urn:c2pa:12-ab");
  EXPECT_EQ(info.signer_country, "CN");
  EXPECT_EQ(info.signer_email, "sign.er@byteplus.com");
  EXPECT_FALSE(info.cert_serial);

  // Nothing stands before "seedance", and "pro" is not a number, so there is neither a brand nor a
  // version.
  auto plain = SeedanceInfo::from_bytes(seedance("BytePlus_ModelArk", "seedance-pro"));
  EXPECT_EQ(plain->platform, SeedancePlatform::BytePlus);
  EXPECT_FALSE(plain->model_brand);
  EXPECT_FALSE(plain->model_version);
}

TEST(VideoInfo, StopsAtABrokenSeedanceManifestButNotAtAnotherModel) {
  auto find = [](const std::string& bytes) { return video_info::VideoInfo::from_bytes(bytes); };
  EXPECT_EQ(find("").error().display(), "no recognized provenance found in video");
  // The Kling marker is present, but the broken Seedance manifest ends the search before Kling is
  // tried.
  EXPECT_EQ(find("BytePlus_ModelArk kling-ai").error().display(), "malformed manifest: missing model_name");
  EXPECT_EQ(find("BytePlus_ModelArk" + cbor("model_name", "seedance-1")).error().display(),
            "malformed manifest: missing generation timestamp");
  // With a model of another name the manifest is not Seedance's, so the search goes on and reaches
  // Kling.
  EXPECT_TRUE(std::holds_alternative<KlingInfo>(*find("BytePlus_ModelArk kling-ai" + cbor("model_name", "other"))));
}

TEST(VideoInfo, LimitsHowMuchItReads) {
  std::string manifest = "Google C2PA ", wanted = cbor("description", "Created by us");
  // Adds 999 descriptions, so the wanted one is the 1000th and last that is tried.
  for (int i = 1; i < 1000; ++i) manifest += cbor("description", "other");
  EXPECT_TRUE(VeoInfo::from_bytes(manifest + wanted)->created_description);
  // The additional bare key takes the 1000th place and pushes the wanted one to the 1001st.
  EXPECT_FALSE(VeoInfo::from_bytes(manifest + "description" + wanted).value().created_description);

  for (size_t length : {longest_text, longest_text + 1}) {
    // A digit is allowed in all five values, so only the length can make them fail.
    std::string text(length, '1');
    // Built anew in each round, because replace changes it below.
    auto film = seedance("BytePlus_ModelArk", "seedance-1");
    const std::optional<std::string> found[] = {
        KlingInfo::from_bytes(R"(kling-ai "Label":")" + text + '"')->label,
        KlingInfo::from_bytes("kling-ai kling ." + text.substr(1))->model_version,
        DreaminaInfo::from_bytes(R"("product":"dreamina" vid:)" + text)->video_id,
        SeedanceInfo::from_bytes(film.replace(film.find("sign.er"), 7, text))->signer_email,
        encoder_tag("\xa9toodata" + std::string(8, '\0') + text)};
    // The message gives the index of the value that failed.
    for (const auto& one : found) EXPECT_EQ(one.has_value(), length == longest_text) << &one - found;
  }
}

TEST(VideoInfo, ReadsTheOtherServices) {
  auto veo =
      VeoInfo::from_bytes("Google C2PA Core Generator Library" + cbor("version", "1.2") + cbor("description", "x") +
                          cbor("description", "Has a SynthID mark") + counted("Google C2PA Core Time-Stamping 7"));
  ASSERT_TRUE(veo);
  EXPECT_EQ(veo->claim_generator_version, "1.2");
  // The first description doesn't contain the word, so the search went on to the second.
  EXPECT_EQ(veo->synthid_description, "Has a SynthID mark");
  EXPECT_EQ(veo->timestamp_authority, "Google C2PA Core Time-Stamping 7");
  EXPECT_TRUE(veo->has_synthid_watermark && veo->is_timestamped && !veo->created_description);
  auto tagged = VeoInfo::from_bytes("\xa9toodata" + std::string(8, '\0') + "Google");
  // The encoder tag is enough to recognize the service without a manifest.
  EXPECT_TRUE(tagged && !tagged->has_c2pa_manifest);

  auto sora =
      SoraInfo::from_bytes("jumbf OpenAI sora" + cbor("claim_generator_info", "x") + cbor("description", "Generated"));
  EXPECT_EQ(sora->model_name, "sora");
  EXPECT_EQ(sora->created_description, "Generated");
  // Here the key is followed by an underscore, the byte 5f, which is just below the CBOR text
  // heads that begin at 60.
  EXPECT_FALSE(sora->claim_generator);
  EXPECT_FALSE(SoraInfo::from_bytes("OpenAI"));

  auto dreamina = DreaminaInfo::from_bytes(R"({"source_info":"dreamina","product":"x","aigc_label_type":1} vid:a1_)" +
                                           counted("NTRSG-1"));
  EXPECT_EQ(dreamina->product, "x");
  EXPECT_EQ(dreamina->aigc_label_type, 1);
  EXPECT_EQ(dreamina->video_id, "a1");
  // The bytes contain a registration number, but without a C2PA marker it is not read.
  EXPECT_FALSE(dreamina->signer_org_id);
  EXPECT_FALSE(DreaminaInfo::from_bytes(R"({"product":"Dreamina"})"));

  // "KLingMuse" makes the service recognized without itself counting as the lower-case name, so
  // only the listed text can supply a version.
  for (const auto& [text, version] :
       std::vector<std::pair<const char*, std::optional<std::string>>>{{"kling-v2.1-master", "2.1-master"},
                                                                       {"kling 1.6 pro", "1.6"},
                                                                       {"kling2 1.6", std::nullopt},
                                                                       {"kling2 1.6 kling 1.6", "1.6"},
                                                                       {"kling_V1.5-turbo", "1.5-turbo"}})
    EXPECT_EQ(KlingInfo::from_bytes(std::string("KLingMuse ") + text)->model_version, version) << text;
  auto kling = KlingInfo::from_bytes(R"("ContentProducer":"k","Label":"1")" + std::string(16, '\x0f') + "kling-ai");
  EXPECT_TRUE(kling->is_ai_generated);
  EXPECT_EQ(kling->watermark_uuid, "0f0f0f0f0f0f0f0f0f0f0f0f0f0f0f0f");
  // Only 10 bytes stand before the marker, fewer than the 16 of a UUID.
  EXPECT_FALSE(KlingInfo::from_bytes("0123456789kling-ai").value().watermark_uuid);
}
