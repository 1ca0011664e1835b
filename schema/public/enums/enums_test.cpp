/*
 * Checks that the names, words and conversions of the public enumerations agree. Names and words
 * are reduced to plain letters and digits and compared value by value, with a table for the pairs
 * that differ on purpose. The model lists are then matched with CommonModelType through their
 * words. The remaining tests fix the exact error messages, JSON spellings and debug texts, so a
 * change to any of these has to be made here, too.
 */
#include <gtest/gtest.h>

#include "lib/json/json.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/generation_options.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/enums/logs.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/enums/model_weights.h"
#include "schema/public/enums/models.h"
#include "schema/public/enums/payments.h"
#include "schema/public/enums/prompts.h"
#include "schema/public/enums/social.h"
#include "schema/public/enums/uploaded_videos.h"

// These tests compare the names of values with their words, which are two separate lists. A value that was added to one
// of them in the wrong place would give all following values the wrong word.
static std::string letters(std::string_view text) {
  // Brings both spellings to one form: "upload_3d" and "Upload3d" become "upload3d". Case and
  // underscores therefore play no part in the comparison.
  std::string plain;
  // std::isalnum() is undefined for negative values other than EOF, and char may be signed, hence
  // the conversion to unsigned char.
  for (char c : text)
    if (std::isalnum(static_cast<unsigned char>(c))) plain += static_cast<char>(std::tolower(c));
  return plain;
}

// Reports each value whose word matches neither its name nor the table's entry. EXPECT_TRUE lets
// the loop continue after a mismatch, so one run lists them all.
template <Enumeration E>
static void expect_words_like_names() {
  // Maps words to names, both in the form that letters() returns, so an entry with capitals or
  // underscores would never match. Some words begin with a digit, which a C++ name can't do:
  // "3dmesh" stands for a value named Mesh. The entries apply to each enumeration that is checked,
  // and a word that equals its name needs none.
  const std::map<std::string, std::string> other_names = {{"3d", "dimensional"},
                                                          {"3dmesh", "mesh"},
                                                          {"3dsplat", "splat"},
                                                          {"25dhorror", "horror25d"},
                                                          {"inference3rd", "inferencethirdparty"},
                                                          {"hunyuan3d3p1topology", "hunyuan3d3p1smarttopology"},
                                                          {"grokimagineimageq", "grokimagineimagequality"},
                                                          {"seedream5p0prou", "seedream5p0proultra"},
                                                          {"seedance2p0u", "seedance2p0ultra"},
                                                          {"seedance2p0ufast", "seedance2p0ultrafast"},
                                                          {"seedance2p5u", "seedance2p5ultra"},
                                                          {"seedance2p0bp", "seedance2p0byteplus"},
                                                          {"seedance2p0bpfast", "seedance2p0byteplusfast"},
                                                          {"seedance2p0bpmini", "seedance2p0byteplusmini"},
                                                          {"seedance2p0bpu", "seedance2p0byteplusultra"},
                                                          {"seedance2p0bpufast", "seedance2p0byteplusultrafast"},
                                                          {"seedance2p0bpumini", "seedance2p0byteplusultramini"},
                                                          {"kling1p6pro", "kling16pro"},
                                                          {"kling2p1pro", "kling21pro"},
                                                          {"kling2p1master", "kling21master"},
                                                          {"seedance1p0lite", "seedance10lite"},
                                                          {"fluxpro1p1", "fluxpro11"},
                                                          {"fluxpro1p1ultra", "fluxpro11ultra"},
                                                          {"vidstartframe", "videostartframe"},
                                                          {"videndframe", "videoendframe"},
                                                          {"vidref", "videoreference"},
                                                          {"imgsrc", "imagesource"},
                                                          {"imgmask", "imagemask"},
                                                          {"imgref", "imagereference"},
                                                          {"imgrefcharacter", "imagereferencecharacter"},
                                                          {"imgrefstyle", "imagereferencestyle"},
                                                          {"imgrefbg", "imagereferencebackground"},
                                                          {"audioref", "audioreference"}};
  for (E value : all_variants<E>()) {
    auto word = letters(to_str(value)), name = letters(variant_name(value));
    // For PromptContextSemanticType::VideoReference the word gives "vidref" and the name
    // "videoreference". They differ, but the table has this pair, so the value passes.
    auto other = other_names.find(word);
    EXPECT_TRUE(word == name || (other != other_names.end() && other->second == name))
        << reflect::spelled_type<E>() << "::" << variant_name(value) << " has the word " << to_str(value);
  }
}

template <Enumeration... E>
static void expect_all_words_like_names() {
  (expect_words_like_names<E>(), ...);
}

// A new enumeration must be added to one of these lists, or its words aren't compared with its
// names.
TEST(Enums, EveryWordBelongsToItsName) {
  expect_all_words_like_names<Visibility, UserFeatureFlag, UserSignupSource, UserSignupMethod,
                              UserWebSessionCreationType, UserLoginChallengeStatus, UserLoginChallengeFailureType,
                              PlatformType, BetaKeyProduct, EmailCategory>();
  expect_all_words_like_names<PaymentSource, WalletLedgerEntryType, StripeSubscriptionStatus, ZentileCreditsPackSlug,
                              ZentileSubscriptionSlug, AuditLogEntityType, AuditLogEntityAction, StaffAuditAction,
                              StaffAuditEntityType, DebugLogType, DebugLogLevel>();
  expect_all_words_like_names<JobStatusPlus, InferenceJobType, InferenceCategory, InferenceJobProductCategory,
                              InferenceJobExternalThirdParty, InferenceInputSourceTokenType, InferenceResultType,
                              FrontendFailureCategory, FrontendFailureCategoryForOldClients, GenericDownloadType,
                              IdCategory, StyleTransferName>();
  expect_all_words_like_names<CommonVideoModel, CommonImageModel, CommonAudioModel, CommonMeshModel, CommonSplatModel,
                              CommonModelType, CommonModelClass, ModelCreator, CommonAspectRatio, CommonResolution,
                              CommonQuality, CommonBitrate, CommonVideoOutputFormat, CommonGenerationMode,
                              CommonMusicalKey, CommonMeshOutputType, CommonPolygonType, CommonMeshQuality>();
  expect_all_words_like_names<PromptType, PromptContextSemanticType, CharacterType, MediaFileClass, MediaFileType,
                              MediaFileProjectType, MediaFileEngineCategory, MediaFileAnimationType,
                              MediaFileOriginCategory, MediaFileOriginProductCategory, MediaFileOriginModelType,
                              MediaUploadType, MediaUploadSource>();
  // Two of these enumerations are called ModelType, so they are written with their namespaces.
  expect_all_words_like_names<UploadedVideoDetectedModelFamily, UploadedVideoDetectedModelType,
                              UploadedVideoNoteReportedWebsite, WeightsType, WeightsCategory, TtsModelType,
                              VoiceConversionModelType, VocoderType, model_categories::ModelType,
                              trending_model_analytics::ModelType, WindowName, StatsEntityType, UserRatingEntityType,
                              UserRatingValue, UserBookmarkEntityType, CommentEntityType, FeaturedItemEntityType>();
}

// Checks all models of one kind against CommonModelType. Each must have a counterpart with the
// same word, that counterpart must have the expected class, and its conversion by
// from_common_model_type() must lead back to the same word.
template <Enumeration E>
static void expect_class(CommonModelClass expected) {
  for (E model : all_variants<E>()) {
    auto type = same_word<CommonModelType>(model);
    // The one model that must not have a counterpart. Once CommonModelType gets this word, the
    // expectation fails and this exception has to go.
    if (to_str(model) == "hunyuan_3d_3_sketch") {
      EXPECT_FALSE(type);
      continue;
    }
    // Must be an ASSERT, because the next lines dereference the result. It leaves only this
    // function: the other models of this kind are skipped, but the test goes on with the next
    // kind.
    ASSERT_TRUE(type) << to_str(model);
    EXPECT_EQ(get_model_class(*type), expected) << to_str(model);
    // Compares texts, because the function gets only a CommonModelType and so returns the same
    // type whatever E is.
    EXPECT_EQ(to_str(from_common_model_type(*type)), to_str(model));
  }
}

TEST(Enums, EveryModelHasItsClassAndItsJobModel) {
  expect_class<CommonImageModel>(CommonModelClass::Image);
  expect_class<CommonVideoModel>(CommonModelClass::Video);
  expect_class<CommonAudioModel>(CommonModelClass::Audio);
  expect_class<CommonMeshModel>(CommonModelClass::Mesh);
  expect_class<CommonSplatModel>(CommonModelClass::Splat);
  // The loops above start from the lists of models, so a common type that is in none of them has
  // to be checked by name.
  EXPECT_EQ(get_model_class(CommonModelType::FluxDevJuggernaut), CommonModelClass::Image);
  EXPECT_EQ(get_model_class(CommonModelType::SwitchX), CommonModelClass::Video);
}

// The wording depends on the enumeration: some messages name a field such as job_status, others
// name the C++ type or give only the text.
TEST(Enums, UnknownTextsHaveTheirMessages) {
  EXPECT_EQ(from_str<JobStatusPlus>("Pending").error().message, "invalid job_status: \"Pending\"");
  // The quotation mark inside the text a"b gets a backslash in the message, so that the end of the
  // quoted text stays clear.
  EXPECT_EQ(from_str<CommonModelType>("a\"b").error().message, "invalid model_type: \"a\\\"b\"");
  EXPECT_EQ(from_str<PaymentsNamespace>("").error().message, "invalid subscription_namespace: \"\"");
  // This message and the next contain the text as it is, without quotation marks.
  EXPECT_EQ(from_str<StyleTransferName>("x").error().message, "Unknown StyleTransferName: x");
  EXPECT_EQ(from_str<DebugLogLevel>("x").error().message, "Could not convert from string: x");
  // Blanks aren't trimmed: "public" is a word of Visibility, but " public" is not.
  EXPECT_EQ(from_str<Visibility>(" public").error().message, "invalid value: \" public\"");
  // Visibility has its own column_error() in accounts.h. WeightsType shows the wording without the
  // name of the enumeration.
  EXPECT_EQ(reflect::type_of<Visibility>().column_error("x"), "invalid value \"x\" for enum Visibility");
  EXPECT_EQ(reflect::type_of<WeightsType>().column_error("x"), "invalid value: \"x\"");
}

TEST(Enums, JsonSpellsSomeWordsDifferently) {
  // JSON writes and reads "vid_ref" for this value and refuses "vidref", while from_str() accepts
  // "vidref". The two spellings can't be exchanged between JSON and other texts.
  EXPECT_EQ(json::write(PromptContextSemanticType::VideoReference), "\"vid_ref\"");
  EXPECT_EQ(json::read<PromptContextSemanticType>("\"vid_ref\"").value(), PromptContextSemanticType::VideoReference);
  EXPECT_FALSE(json::read<PromptContextSemanticType>("\"vidref\""));
  EXPECT_EQ(from_str<PromptContextSemanticType>("vidref").value(), PromptContextSemanticType::VideoReference);

  using Reported = UploadedVideoNoteReportedModelType;
  // Reading accepts a second spelling that writing doesn't produce, so a value that is read and
  // written again can come out with a different text.
  EXPECT_EQ(json::read<Reported>("\"preview_model_fast\"").value(), Reported::Seedance2p0Fast);
  EXPECT_EQ(json::write(Reported::Seedance2p0Fast), "\"seedance_2p0_fast\"");
  EXPECT_FALSE(from_str<Reported>("preview_model"));
  // The message lists the accepted words. Thirty words have 29 commas between them, and the one
  // before "expected" makes 30, so each word added to the list raises the number by one.
  auto message = json::read<Reported>("\"x\"").error().message;
  EXPECT_EQ(std::ranges::count(message, ','), 30) << message;  // thirty words, and one comma before "expected"
}

// debug() is independent of the words: it prints the C++ name with its capitals for
// CommonMeshModel, but a lower-case text for GenerationProvider and PaymentsNamespace.
TEST(Enums, DebugPrintsTheNamesInTheSourceWithTwoExceptions) {
  EXPECT_EQ(debug(CommonMeshModel::Hunyuan3d3p1SmartTopology), "Hunyuan3d3p1SmartTopology");
  EXPECT_EQ(debug(GenerationProvider::WorldLabs), "world_labs");
  EXPECT_EQ(debug(PaymentsNamespace::Zentile), "zentile");
}
