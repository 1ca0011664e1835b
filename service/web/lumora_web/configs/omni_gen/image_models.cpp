/*
 * Builds the list of image models and publishes it as a constant. One function per creator or
 * product line adds its families to a shared catalogue, starting from defaults that with_basics
 * puts into the shared details. The catalogue copies these into the fields that an entry leaves
 * empty, so a value can come from the entry, the family or the basics, in that order of precedence
 * for all but the three basics. The provider gets an explicit selection of models instead of
 * everything that was added.
 */
#include "service/web/lumora_web/configs/omni_gen/catalogue.h"

using enum CommonImageModel;
using enum CommonAspectRatio;
using enum CommonResolution;
using Images = Catalogue<OmniGenImageModelDetails>;

// Adds the details that all image models share.
static OmniGenImageModelDetails with_basics(OmniGenImageModelDetails family) {
  // These assignments overwrite whatever the family passed in, so a different value for one of the
  // three fields has to be set in a model's own entry, where inheritance leaves it alone.
  family.text_prompt_supported.emplace(true);
  family.aspect_ratio_default.emplace(Square);
  family.batch_size_min.emplace(1);
  return family;
}

static void flux_image_models(Images& images) {
  // A list in an entry replaces the family's list as a whole; the two are not merged. FLUX 1.1
  // [pro] ultra therefore offers its own nine ratios and no SquareHd, while the other three models
  // get the six of the family. The default batch size differs by model, 4 or 1, so it is left out
  // of the shared details.
  images.add_family(
      with_basics({.model_creator = ModelCreator::BlackForestLabs,
                   .aspect_ratio_options =
                       Ratios{SquareHd, Square, TallThreeByFour, TallNineBySixteen, WideFourByThree, WideSixteenByNine},
                   .batch_size_max = 4}),
      {{.model = Flux1Dev, .full_name = "FLUX.1 [dev]", .batch_size_default = 4},
       {.model = Flux1Schnell, .full_name = "FLUX.1 [schnell]", .batch_size_default = 4},
       {.model = FluxPro11, .full_name = "FLUX 1.1 [pro]", .batch_size_default = 1},
       {.model = FluxPro11Ultra,
        .full_name = "FLUX 1.1 [pro] ultra",
        .aspect_ratio_options = Ratios{Square, WideTwentyOneByNine, WideSixteenByNine, WideThreeByTwo, WideFourByThree,
                                       TallThreeByFour, TallTwoByThree, TallNineBySixteen, TallNineByTwentyOne},
        .batch_size_default = 1}});
}

static void midjourney_image_models(Images& images) {
  // The ratios have no Square, yet the default is still Square, which comes from with_basics.
  // Front ends receive it that way. The entries differ only in model and name.
  images.add_family(with_basics({.model_creator = ModelCreator::Midjourney,
                                 .image_refs_supported = true,
                                 .image_refs_max = 1,
                                 .aspect_ratio_options = Ratios{Auto, TallTwoByThree, TallThreeByFour, TallFourByFive,
                                                                TallNineBySixteen, WideThreeByTwo, WideFourByThree,
                                                                WideFiveByFour, WideSixteenByNine, WideTwentyOneByNine},
                                 .batch_size_max = 2,
                                 .batch_size_default = 1}),
                    {{.model = Midjourney7, .full_name = "Midjourney v7"},
                     {.model = Midjourney7Niji, .full_name = "Midjourney v7 Niji (Anime)"},
                     {.model = Midjourney8, .full_name = "Midjourney v8"}});
}

static void nano_banana_image_models(Images& images) {
  // The family sets no resolutions because the first model has none: whatever stood here would be
  // inherited by Nano Banana too. The other two bring their own lists, of which only Nano Banana 2
  // has HalfK; both default to OneK. No maximum is given for image references, so that field stays
  // empty.
  images.add_family(
      with_basics({.model_creator = ModelCreator::Zentile,
                   .image_refs_supported = true,
                   .aspect_ratio_options = Ratios{Auto, WideTwentyOneByNine, WideSixteenByNine, WideThreeByTwo,
                                                  WideFourByThree, WideFiveByFour, Square, TallFourByFive,
                                                  TallThreeByFour, TallTwoByThree, TallNineBySixteen},
                   .aspect_ratio_default_when_editing = Auto,
                   .batch_size_max = 4,
                   .batch_size_default = 4}),
      {{.model = NanoBanana, .full_name = "Nano Banana"},
       {.model = NanoBanana2,
        .full_name = "Nano Banana 2",
        .resolution_options = Resolutions{HalfK, OneK, TwoK, FourK},
        .resolution_default = OneK},
       {.model = NanoBananaPro,
        .full_name = "Nano Banana Pro",
        .resolution_options = Resolutions{OneK, TwoK, FourK},
        .resolution_default = OneK}});
}

static void gpt_image_models(Images& images) {
  using Quality = CommonQuality;
  // Kept in a variable because two families are made from it: the first as it stands, the second
  // after the changes below.
  auto gpt_image = with_basics({.model_creator = ModelCreator::OpenAi,
                                .image_refs_supported = true,
                                .aspect_ratio_options = Ratios{Square, WideThreeByTwo, TallTwoByThree},
                                .aspect_ratio_default_when_editing = Auto,
                                .quality_options = std::vector{Quality::High, Quality::Medium, Quality::Low},
                                .default_quality = Quality::High,
                                .batch_size_max = 4,
                                .batch_size_default = 1});
  // This has to come before the changes to `gpt_image`. The entries receive copies of its values,
  // so GPT Image 1 and 1.5 keep three ratios and no resolutions, whatever happens to the variable
  // later.
  images.add_family(gpt_image, {{.model = GptImage1, .full_name = "GPT Image 1"},
                                {.model = GptImage1p5, .full_name = "GPT Image 1.5"}});

  // From here on the variable describes the newer models: seven ratios replace the three, and
  // resolutions appear for the first time. Quality, batch sizes and the Auto ratio for editing
  // carry over unchanged.
  gpt_image.aspect_ratio_options =
      Ratios{Auto, Square, SquareHd, TallThreeByFour, TallNineBySixteen, WideFourByThree, WideSixteenByNine};
  gpt_image.resolution_options = Resolutions{OneK, TwoK, ThreeK, FourK};
  gpt_image.resolution_default.emplace(OneK);
  // Only the two 2.5 models use this list. GPT Image 2 inherits the family's High, Medium and Low.
  // The inherited default, High, is in both lists.
  const std::vector all_qualities{Quality::Auto, Quality::Max,    Quality::XHigh,
                                  Quality::High, Quality::Medium, Quality::Low};
  images.add_family(
      gpt_image,
      {{.model = GptImage2, .full_name = "GPT Image 2"},
       {.model = GptImage2p5Flare, .full_name = "GPT Image 2.5 Flare", .quality_options = all_qualities},
       {.model = GptImage2p5Sunburst, .full_name = "GPT Image 2.5 Sunburst", .quality_options = all_qualities}});
}

static void seedream_image_models(Images& images) {
  // Takes the list by value and appends the six common ratios, so the automatic sizes come first.
  // For example, {Auto2k, Auto4k} becomes a list of eight that starts with Auto2k, Auto4k, Square.
  // Square is among the appended ones, which keeps the default from with_basics valid for each
  // model that uses this.
  auto before_the_usual = [](Ratios ratios) {
    ratios.insert(ratios.end(),
                  {Square, SquareHd, WideFourByThree, WideSixteenByNine, TallThreeByFour, TallNineBySixteen});
    return ratios;
  };
  // Ratios and the editing default are set per model because the automatic sizes differ. Seedream
  // 4.5 and 5 Lite don't offer plain Auto, so their editing default has to be a sized one from
  // their own list: Auto2k and Auto3k.
  images.add_family(with_basics({.model_creator = ModelCreator::Bytedance,
                                 .image_refs_supported = true,
                                 .batch_size_max = 4,
                                 .batch_size_default = 1}),
                    {{.model = Seedream4,
                      .full_name = "Seedream 4",
                      .aspect_ratio_options = before_the_usual({Auto, Auto2k, Auto4k}),
                      .aspect_ratio_default_when_editing = Auto},
                     {.model = Seedream4p5,
                      .full_name = "Seedream 4.5",
                      .aspect_ratio_options = before_the_usual({Auto2k, Auto4k}),
                      .aspect_ratio_default_when_editing = Auto2k},
                     {.model = Seedream5Lite,
                      .full_name = "Seedream 5 Lite",
                      .aspect_ratio_options = before_the_usual({Auto2k, Auto3k}),
                      .aspect_ratio_default_when_editing = Auto3k}});
  // A family of its own, since these two share a reference limit of 14, resolutions and batches of
  // up to 8, none of which the models above should inherit.
  images.add_family(with_basics({.model_creator = ModelCreator::Bytedance,
                                 .image_refs_supported = true,
                                 .image_refs_max = 14,
                                 .aspect_ratio_options = Ratios{Auto, WideTwentyOneByNine, WideSixteenByNine,
                                                                WideThreeByTwo, WideFourByThree, Square,
                                                                TallThreeByFour, TallTwoByThree, TallNineBySixteen},
                                 .aspect_ratio_default_when_editing = Auto,
                                 .resolution_options = Resolutions{OneK, TwoK},
                                 .resolution_default = TwoK,
                                 .batch_size_max = 8,
                                 .batch_size_default = 1}),
                    {{.model = Seedream5p0Pro, .full_name = "Seedream 5.0 Pro"},
                     {.model = Seedream5p0ProUltra, .full_name = "Seedream 5.0 Pro Ultra"}});
}

static OmniGenModelsResponse<OmniGenImageModelDetails> build_omni_gen_image_models() {
  Images images;
  // The order here is the order of the models in the published list. A new family function has to
  // be added to this loop, and its models to the selection below.
  for (auto add_family :
       {flux_image_models, midjourney_image_models, nano_banana_image_models, gpt_image_models, seedream_image_models})
    add_family(images);
  // The selection is not checked against the catalogue. Of the 20 models added, 16 are named here;
  // GPT Image 1 and the three Midjourney models are in the list of models but not under the
  // provider. The call also moves the list out, so nothing can be added afterwards.
  return images.serving({Flux1Dev, Flux1Schnell, FluxPro11, FluxPro11Ultra, GptImage1p5, GptImage2, GptImage2p5Flare,
                         GptImage2p5Sunburst, Seedream4, Seedream4p5, Seedream5Lite, Seedream5p0Pro,
                         Seedream5p0ProUltra, NanoBanana, NanoBanana2, NanoBananaPro});
}

// Filled at run time before main, in an order that is unspecified relative to other files. A
// static initializer elsewhere must not read it.
const OmniGenModelsResponse<OmniGenImageModelDetails> OMNI_GEN_IMAGE_MODELS_AND_PROVIDERS =
    build_omni_gen_image_models();
