// The mesh models, which all run at fal. The order in which a model checks its options determines which error is
// returned.
#include "api_clients/fal_client/fal_models.h"
#include "api_clients/zentile/zentile_router/input_media.h"
#include "api_clients/zentile/zentile_router/options.h"
#include "api_clients/zentile/zentile_router/orders/fal_order.h"
#include "api_clients/zentile/zentile_router/orders/zentile_order.h"
#include "lib/text/text.h"

using namespace zentile_router;

namespace {

using enum CommonMeshModel;
using enum CommonMeshOutputType;
using namespace fal_models;
using Mesh = GenerateMeshRequestBuilder;
using OutputTypes = OptionTable<CommonMeshOutputType>;

// Ties a model to the function that turns its options into input for fal, to its fal endpoints and
// to our own price. The function receives its row as an argument, so several rows can share one
// function and still name their own model in errors.
struct MeshModel {
  CommonMeshModel model;
  std::string_view name;  // in messages
  RouterResult<FalInput> (*build)(const MeshModel&, const Mesh&);
  // A model that can't start from a prompt alone has null in from_text. Because
  // from_image_or_prompt() dereferences either pointer, a row whose builder calls it must set
  // both.
  const FalModel *from_text, *from_media;
  // Only build_in_house() reads this price. A request to fal takes its cost from the FalInput
  // instead.
  uint64_t (*price)(const Mesh&);  // what we charge, in cents
};

// ---- shared by several models ----

RouterResult<void> no_side_views(const Mesh& mesh) {
  return reject_unsupported_options(mesh, mesh.back_image, mesh.left_image, mesh.right_image);
}

RouterResult<void> no_qualities(const Mesh& mesh) {
  return reject_unsupported_options(mesh, mesh.texture_quality, mesh.geometry_quality);
}

// LowPoly alone is refused here; Normal, Geometry and an unset type pass. It serves the builders
// that don't look the output type up in a table.
RouterResult<void> no_low_poly(const Mesh& mesh) {
  return mesh.mesh_output_type == LowPoly ? reject_unsupported_options(mesh, mesh.mesh_output_type)
                                          : RouterResult<void>();
}

// With ErrorOut, a type that the table doesn't name is an error. With another strategy it gets the
// default word, which is empty in the tables of this file, so the field is left out.
RouterResult<Word> pick_output_type(const OutputTypes& table, const Mesh& mesh) {
  return table.pick(mesh.mesh_output_type, mesh.request_mismatch_mitigation_strategy, "mesh_output_type");
}

RouterResult<std::optional<uint64_t>> plan_face_count(const Mesh& mesh) {
  constexpr uint64_t most = UINT32_MAX;
  // An empty optional compares as less than a number, so an unset count passes through unset.
  if (mesh.face_count <= most) return mesh.face_count;
  // If this lets the request go on, the count is capped: 4294967296 becomes 4294967295.
  TRY(reject_unsupported_options(mesh, mesh.face_count));
  return most;
}

// Returns the URLs of the reference images, followed by that of the front image.
RouterResult<Urls> plan_image_urls(const Mesh& mesh, size_t most, std::string_view what) {
  // The reference images come first, so when the list is cut to its limit, the front image is the
  // first to go. With one reference image, a front image and a limit of 1, the reference image
  // remains.
  auto urls = TRY(urls_for_fal(mesh.reference_images));
  if (auto front = TRY(url_for_fal(mesh.front_image))) urls.push_back(*front);
  if (urls.size() <= most) return urls;
  if (is_strict(mesh))
    return unsupported("reference_images", fmt::format("Expected at most {} {}, got {}", most, what, urls.size()));
  urls.resize(most);
  return urls;
}

// The front image counts only if there are no reference images, because plan_image_urls() puts it
// last and keeps one URL.
RouterResult<std::optional<std::string>> plan_primary_image_url(const Mesh& mesh) {
  auto urls = TRY(plan_image_urls(mesh, 1, "primary image"));
  return urls.empty() ? std::nullopt : std::optional(urls.front());
}

// Uses either the image or the prompt, because they can't be combined.
RouterResult<FalInput> from_image_or_prompt(const MeshModel& model, const Mesh& mesh,
                                            const std::optional<std::string>& image) {
  if (image) TRY(reject_unsupported_options(mesh, mesh.prompt));
  else if (!mesh.prompt) return invalid_input(fmt::format("{} requires an input image or a prompt", model.name));
  // Without an image this follows from_text, so only models that have a text endpoint may get here
  // with a prompt alone.
  return FalInput(image ? *model.from_media : *model.from_text)
      .set("image_url", image)
      .set("prompt", mesh.prompt)
      .set("enable_pbr", mesh.enable_pbr);
}

// Comparing an unset option with a value gives false, so a request that sets neither option counts
// as textured.
bool is_untextured(const Mesh& mesh) { return mesh.enable_texture == false || mesh.mesh_output_type == Geometry; }
bool has_side_views(const Mesh& mesh) { return mesh.back_image || mesh.left_image || mesh.right_image; }

// ---- Hunyuan ----

Word hunyuan_polygon_type(const Mesh& mesh) {
  // An unset type is left out, so that the choice stays with the provider. Once it is set,
  // everything but Quad is sent as a triangle.
  if (!mesh.polygon_type) return left_out;
  return mesh.polygon_type == CommonPolygonType::Quad ? "quadrilateral" : "triangle";
}

// Serves both 2.x rows, which accept only an image. Unsupported options and side views are
// reported before a missing image, and LowPoly after it.
RouterResult<FalInput> hunyuan_2(const MeshModel& model, const Mesh& mesh) {
  TRY(reject_unsupported_options(mesh, mesh.prompt, mesh.polygon_type, mesh.face_count, mesh.enable_pbr));
  TRY(no_side_views(mesh));
  auto image = TRY(plan_primary_image_url(mesh));
  if (!image) return invalid_input(fmt::format("An input image is required for {}", model.name));
  TRY(no_low_poly(mesh));
  // An unset output type is sent as textured, which matches the textured price in
  // hunyuan_2_price().
  return FalInput(*model.from_media).set("image_url", image).set("textured_mesh", mesh.mesh_output_type != Geometry);
}

// Shared by the models that combine a primary image with side views. The caller passes the table
// of output types, which is the part that differs between them.
RouterResult<FalInput> hunyuan_with_views(const MeshModel& model, const Mesh& mesh, const OutputTypes& generate_types) {
  auto image = TRY(plan_primary_image_url(mesh));
  auto face_count = TRY(plan_face_count(mesh));
  // Side views only accompany a primary image. Without one the request goes to the text endpoint,
  // and this check comes before the one for a missing prompt.
  if (!image) TRY(no_side_views(mesh));
  auto input = TRY(from_image_or_prompt(model, mesh, image));
  if (image) {
    input.set("back_image_url", TRY(url_for_fal(mesh.back_image)));
    input.set("left_image_url", TRY(url_for_fal(mesh.left_image)));
    input.set("right_image_url", TRY(url_for_fal(mesh.right_image)));
  }
  input.set("generate_type", TRY(pick_output_type(generate_types, mesh)));
  return input.set("face_count", face_count).set("polygon_type", hunyuan_polygon_type(mesh));
}

// The common base of the v3 tables. offer() returns a changed copy, so adding LowPoly for one
// model leaves this table as it is for the other.
constexpr auto normal_or_geometry = OutputTypes().offer("Normal", {Normal}).offer("Geometry", {Geometry});

RouterResult<FalInput> hunyuan_3(const MeshModel& model, const Mesh& mesh) {
  return hunyuan_with_views(model, mesh, normal_or_geometry.offer("LowPoly", {LowPoly}));
}

// A sketch needs its prompt as well, so this can't use from_image_or_prompt(), which treats the
// two as alternatives. If both are missing, the error names the sketch.
RouterResult<FalInput> hunyuan_sketch(const MeshModel& model, const Mesh& mesh) {
  TRY(reject_unsupported_options(mesh, mesh.mesh_output_type, mesh.polygon_type));
  TRY(no_side_views(mesh));
  auto sketch = TRY(plan_primary_image_url(mesh));
  if (!sketch) return invalid_input(fmt::format("A sketch image is required for {}", model.name));
  if (!mesh.prompt) return invalid_input(fmt::format("A prompt is required for {}", model.name));
  auto face_count = TRY(plan_face_count(mesh));
  return FalInput(*model.from_media)
      .set("image_url", sketch)
      .set("prompt", mesh.prompt)
      .set("face_count", face_count)
      .set("enable_pbr", mesh.enable_pbr);
}

RouterResult<FalInput> hunyuan_pro(const MeshModel& model, const Mesh& mesh) {
  TRY(reject_unsupported_options(mesh, mesh.polygon_type, mesh.enable_texture, mesh.texture_quality,
                                 mesh.geometry_quality, mesh.input_mesh));
  // This table lacks LowPoly, so with ErrorOut that type fails, and with other strategies
  // generate_type is left out.
  return hunyuan_with_views(model, mesh, normal_or_geometry);
}

RouterResult<FalInput> hunyuan_rapid(const MeshModel& model, const Mesh& mesh) {
  TRY(reject_unsupported_options(mesh, mesh.polygon_type, mesh.face_count, mesh.enable_texture, mesh.texture_quality,
                                 mesh.geometry_quality, mesh.input_mesh));
  TRY(no_side_views(mesh));
  auto image = TRY(plan_primary_image_url(mesh));
  TRY(no_low_poly(mesh));
  auto input = TRY(from_image_or_prompt(model, mesh, image));
  // The field is set only for Geometry and is otherwise absent, not false.
  if (mesh.mesh_output_type == Geometry) input.set("enable_geometry", true);
  return input;
}

// Serves the two models that rework an existing mesh, whose endpoint is in from_media. The missing
// mesh is reported first, before any option that doesn't fit.
RouterResult<FalInput> hunyuan_from_mesh(const MeshModel& model, const Mesh& mesh) {
  bool is_split = model.model == Hunyuan3d3p1Part;
  auto url = TRY(url_for_fal(mesh.input_mesh));
  if (!url)
    return invalid_input(
        fmt::format("{} requires an input mesh file ({})", model.name, is_split ? "FBX" : "GLB or OBJ"));
  TRY(reject_unsupported_options(mesh, mesh.prompt, mesh.reference_images, mesh.front_image));
  TRY(no_side_views(mesh));
  TRY(reject_unsupported_options(mesh, mesh.mesh_output_type));
  // Only the Part model refuses a polygon type. Smart Topology passes it on below.
  if (is_split) TRY(reject_unsupported_options(mesh, mesh.polygon_type));
  TRY(reject_unsupported_options(mesh, mesh.face_count, mesh.enable_pbr, mesh.enable_texture));
  TRY(no_qualities(mesh));
  // Cuts off a query or fragment before looking at the extension, and ignores case:
  // "chair.OBJ?v=1" becomes "chair.obj" and counts as OBJ. For other extensions the file type is
  // left out.
  bool is_obj = to_ascii_lower(url->substr(0, url->find_first_of("?#"))).ends_with(".obj");
  return FalInput(*model.from_media)
      .set("input_file_url", url)
      .set("input_file_type", is_obj ? "obj" : left_out)
      .set("polygon_type", hunyuan_polygon_type(mesh));
}

// Only Geometry gets the lower price. Hunyuan 3D 2.0 costs 21 cents for it and 63 for anything
// else, including an unset type.
template <uint64_t Plain, uint64_t Textured>
uint64_t hunyuan_2_price(const Mesh& mesh) {
  return mesh.mesh_output_type == Geometry ? Plain : Textured;
}

// Each comparison counts as 0 or 1, so an extra adds 20 cents when it is requested. An unset
// enable_pbr adds nothing.
constexpr uint64_t cents_per_extra = 20;
uint64_t hunyuan_rapid_price(const Mesh& mesh) { return 30 + cents_per_extra * (mesh.enable_pbr == true); }
// Any face count is charged, whatever its value. With PBR and a face count the price is 49 + 2 *
// 20 = 89 cents.
uint64_t hunyuan_sketch_price(const Mesh& mesh) {
  return 49 + cents_per_extra * ((mesh.enable_pbr == true) + mesh.face_count.has_value());
}
// Side views are charged once, however many there are, so the highest price is 89 + 20 = 109
// cents.
uint64_t hunyuan_pro_price(const Mesh& mesh) {
  return hunyuan_sketch_price(mesh) + cents_per_extra * has_side_views(mesh);
}
uint64_t hunyuan_3_price(const Mesh& mesh) {
  // The output type sets the base price, and Normal or an unset type costs 49. LowPoly with PBR
  // and two side views comes to 59 + 2 * 20 = 99 cents.
  uint64_t shape = mesh.mesh_output_type == LowPoly ? 59 : mesh.mesh_output_type == Geometry ? 30 : 49;
  return shape + cents_per_extra * ((mesh.enable_pbr == true) + mesh.face_count.has_value() + has_side_views(mesh));
}

// ---- Tripo, Meshy, Rodin ----

RouterResult<FalInput> tripo_from_views(const Mesh& mesh, const std::optional<std::string>& front, Urls views) {
  // The side views complement a front view and can't replace it, so views without a primary image
  // are an error even if there is a prompt.
  if (!front) return invalid_input("Tripo3D multi-view input requires a front/reference image");
  TRY(reject_unsupported_options(mesh, mesh.prompt));
  // The list starts with the front, followed by left, back and right as collected by tripo(),
  // without gaps for absent views.
  views.insert(views.begin(), *front);
  return FalInput(tripo3d_h3p1_multiview_to_mesh).set("image_urls", views);
}

// PBR implies a texture, even if the texture is turned off or the output is Geometry. The builder
// and tripo_price() share this test, so that the price matches what is sent.
bool is_tripo_textured(const Mesh& mesh) { return mesh.enable_pbr == true || !is_untextured(mesh); }

RouterResult<FalInput> tripo(const MeshModel& model, const Mesh& mesh) {
  TRY(reject_unsupported_options(mesh, mesh.input_mesh));
  auto image = TRY(plan_primary_image_url(mesh));
  Urls views;
  for (const auto& view : {mesh.left_image, mesh.back_image, mesh.right_image})
    if (auto url = TRY(url_for_fal(view))) views.push_back(*url);
  TRY(no_low_poly(mesh));
  auto face_limit = TRY(plan_face_count(mesh));
  // A single side view is enough to switch to the multi-view endpoint, which isn't in the model's
  // row.
  auto input = TRY(views.empty() ? from_image_or_prompt(model, mesh, image) : tripo_from_views(mesh, image, views));
  // A textured mesh keeps the caller's settings, which may be unset. An untextured one sends false
  // for both, because leaving them out would not turn them off explicitly.
  if (is_tripo_textured(mesh)) input.set("texture", mesh.enable_texture).set("pbr", mesh.enable_pbr);
  else input.set("texture", false).set("pbr", false);
  if (mesh.polygon_type) input.set("quad", mesh.polygon_type == CommonPolygonType::Quad);
  return input.set("face_limit", face_limit)
      .set("texture_quality", mesh.texture_quality)
      .set("geometry_quality", mesh.geometry_quality);
}

// Adds up the input, texture, geometry and quad charges. One image with a detailed texture,
// detailed geometry and quads costs 26 + 26 + 26 + 7 = 85 cents, and a bare prompt 13 + 13 = 26,
// since it is textured by default.
uint64_t tripo_price(const Mesh& mesh) {
  // Side views take precedence over the single image, as in tripo(), and cost the same as a
  // prompt.
  bool is_from_one_image = !has_side_views(mesh) && (mesh.front_image || count_of(mesh.reference_images));
  uint64_t cents = is_from_one_image ? 26 : 13;
  if (is_tripo_textured(mesh)) cents += mesh.texture_quality == CommonMeshQuality::Detailed ? 26 : 13;
  if (mesh.geometry_quality == CommonMeshQuality::Detailed) cents += 26;
  return mesh.polygon_type == CommonPolygonType::Quad ? cents + 7 : cents;
}

RouterResult<FalInput> meshy(const MeshModel& model, const Mesh& mesh) {
  // Offering a type with left_out differs from not naming it: the field is absent in both cases,
  // but ErrorOut accepts only the offered type.
  static constexpr auto text_types = OutputTypes().offer(left_out, {Normal}).offer("lowpoly", {LowPoly});
  // Geometry is accepted for images only. It has no word of its own and takes effect through
  // should_texture below.
  static constexpr auto image_types = text_types.offer(left_out, {Geometry});
  TRY(reject_unsupported_options(mesh, mesh.texture_quality, mesh.geometry_quality, mesh.input_mesh));
  TRY(no_side_views(mesh));
  auto image = TRY(plan_primary_image_url(mesh));
  auto polycount = TRY(plan_face_count(mesh));
  // The texture switch is accepted only along with an image.
  if (!image) TRY(reject_unsupported_options(mesh, mesh.enable_texture));
  auto input = TRY(from_image_or_prompt(model, mesh, image));
  input.set("model_type", TRY(pick_output_type(image ? image_types : text_types, mesh)));
  if (is_untextured(mesh)) input.set("should_texture", false);
  return input.set("topology", mesh.polygon_type).set("target_polycount", polycount);
}

// Takes up to five images, and unlike from_image_or_prompt() it sends the prompt along with them.
// That function handles only the case without images, including the error for a missing prompt.
RouterResult<FalInput> rodin(const MeshModel& model, const Mesh& mesh) {
  TRY(reject_unsupported_options(mesh, mesh.polygon_type, mesh.face_count, mesh.texture_quality, mesh.geometry_quality,
                                 mesh.input_mesh));
  TRY(no_side_views(mesh));
  TRY(no_low_poly(mesh));
  auto images = TRY(plan_image_urls(mesh, 5, "images"));
  auto input = images.empty() ? TRY(from_image_or_prompt(model, mesh, std::nullopt))
                              : FalInput(*model.from_media).set("image_urls", images).set("prompt", mesh.prompt);
  // PBR wins over a disabled texture: if enable_pbr is true and enable_texture is false, the
  // material is "PBR". A plain textured mesh leaves the field out.
  return input.set("material", mesh.enable_pbr == true ? "PBR" : is_untextured(mesh) ? "None" : left_out);
}

// ---- the models ----

template <uint64_t Cents>
uint64_t always(const Mesh&) {
  return Cents;
}

// clang-format off
constexpr MeshModel models[] = {
    {Hunyuan3d2p0, "Hunyuan 3D 2.0", hunyuan_2, nullptr, &hunyuan3d_2p0_image_to_mesh, hunyuan_2_price<21, 63>},
    {Hunyuan3d2p1, "Hunyuan 3D 2.1", hunyuan_2, nullptr, &hunyuan3d_2p1_image_to_mesh, hunyuan_2_price<39, 117>},
    {Hunyuan3d3, "Hunyuan 3D v3", hunyuan_3, &hunyuan3d_3_text_to_mesh, &hunyuan3d_3_image_to_mesh, hunyuan_3_price},
    {Hunyuan3d3Sketch, "Hunyuan 3D v3 sketch-to-3D", hunyuan_sketch,
     nullptr, &hunyuan3d_3_sketch_to_mesh, hunyuan_sketch_price},
    {Hunyuan3d3p1Pro, "Hunyuan 3D v3.1 Pro", hunyuan_pro,
     &hunyuan3d_3p1_pro_text_to_mesh, &hunyuan3d_3p1_pro_image_to_mesh, hunyuan_pro_price},
    {Hunyuan3d3p1Rapid, "Hunyuan 3D v3.1 Rapid", hunyuan_rapid,
     &hunyuan3d_3p1_rapid_text_to_mesh, &hunyuan3d_3p1_rapid_image_to_mesh, hunyuan_rapid_price},
    {Hunyuan3d3p1Part, "Hunyuan 3D v3.1 Part", hunyuan_from_mesh, nullptr, &hunyuan3d_3p1_part, always<59>},
    {Hunyuan3d3p1SmartTopology, "Hunyuan 3D v3.1 Smart Topology", hunyuan_from_mesh,
     nullptr, &hunyuan3d_3p1_smart_topology, always<98>},
    {Tripo3dH3p1, "Tripo3D H3.1", tripo, &tripo3d_h3p1_text_to_mesh, &tripo3d_h3p1_image_to_mesh, tripo_price},
    {MeshyV6, "Meshy 6", meshy, &meshy_6_text_to_mesh, &meshy_6_image_to_mesh, always<104>},
    {Rodin2p5Fast, "Rodin v2.5 Fast", rodin, &rodin_2p5_fast_text_to_mesh, &rodin_2p5_fast_image_to_mesh, always<13>},
};
// clang-format on
static_assert(std::size(models) == all_variants<CommonMeshModel>().size());

// Copies the options as they are, without calling the model's builder, so its option checks don't
// run on this path. Only converting media to tokens can fail, and the first failure is returned.
RouterResult<GenerationRequest> build_in_house(const MeshModel& model, const Mesh& mesh) {
  OmniGenMeshCostAndGenerateRequest record;
  record.idempotency_token = get_or_generate_idempotency_token(mesh);
  record.model = mesh.model;
  record.prompt = mesh.prompt;
  record.reference_image_media_tokens = TRY(tokens_for_zentile(mesh.reference_images));
  record.front_image_media_token = TRY(token_for_zentile(mesh.front_image));
  record.back_image_media_token = TRY(token_for_zentile(mesh.back_image));
  record.left_image_media_token = TRY(token_for_zentile(mesh.left_image));
  record.right_image_media_token = TRY(token_for_zentile(mesh.right_image));
  record.input_mesh_media_token = TRY(token_for_zentile(mesh.input_mesh));
  record.mesh_output_type = mesh.mesh_output_type;
  record.polygon_type = mesh.polygon_type;
  record.face_count = mesh.face_count;
  record.enable_pbr = mesh.enable_pbr;
  record.enable_texture = mesh.enable_texture;
  record.texture_quality = mesh.texture_quality;
  record.geometry_quality = mesh.geometry_quality;
  return zentile_request(CommonModelClass::Mesh, json::write(record),
                         GenerationCostEstimate::of_cents(model.price(mesh)));
}

}  // namespace

RouterResult<GenerationRequest> build2(const GenerateMeshRequestBuilder& builder) {
  // The dereference relies on a row for each model. The static_assert above compares only the
  // counts, so a duplicate row could hide a missing one and make this null.
  const MeshModel& model = *find_model<MeshModel>(models, builder.model);
  if (builder.provider == RouterProvider::Zentile) return build_in_house(model, builder);
  // Other providers are refused before the options are checked, so this error takes precedence
  // over those of the builder.
  if (builder.provider != RouterProvider::Fal)
    return unsupported_pair("Mesh", variant_name(builder.model), builder.provider);
  return fal_request(TRY(model.build(model, builder)));
}

// Rewrites a copy of the request into the form that goes to fal, with URLs in place of media
// tokens. Passed to build2(), the result takes the fal path and not the in-house one.
GenerateMeshRequestBuilder as_served(GenerateMeshRequestBuilder builder, const MediaUrls& urls) {
  builder.provider = RouterProvider::Fal;
  drop_empty_lists(builder.reference_images);
  resolve_media_tokens_to_urls(urls, builder.reference_images, builder.front_image, builder.back_image,
                               builder.left_image, builder.right_image, builder.input_mesh);
  return builder;
}
