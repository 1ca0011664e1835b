/*
 * Joins credit amounts compiled into the program with the product and price ids of a TOML file.
 * `read` picks the section of the environment's account, walks the plan rows and then the pack
 * rows, and stops at the first failure, so a caller gets a complete catalogue or an error. The
 * result can be searched by Stripe product id, for incoming payments, and by slug, for prices to
 * offer.
 */
#include "service/plugins/billing_zentile/configs/product_catalogue.h"

#include "lib/toml/read_toml_file.h"

namespace {

struct PlanRow {
  ZentileSubscriptionSlug slug;
  uint64_t monthly_credits;
};
struct PackRow {
  ZentileCreditsPackSlug slug;
  uint64_t purchase_credits;
  // When false, a read for another environment than production takes the price id from the
  // production section and leaves the product id out of the lookup by Stripe id.
  bool is_in_sandbox;
};

using enum ZentileSubscriptionSlug;
using enum ZentileCreditsPackSlug;
constexpr PlanRow plan_rows[] = {{ZentileBasic, 1000}, {ZentilePro, 3750}, {ZentileMax, 6600}};
constexpr PackRow pack_rows[] = {{Zentile1000, 1000, true},    {Zentile2500, 2500, true},
                                 {Zentile5000, 5000, false},   {Zentile10000, 10000, false},
                                 {Zentile25000, 25000, false}, {Zentile50000, 50000, false}};
// A slug added to the enum without a row here stops the build. Only the counts are compared, so
// each row has to name a different slug.
static_assert(std::size(plan_rows) == all_variants<ZentileSubscriptionSlug>().size());
static_assert(std::size(pack_rows) == all_variants<ZentileCreditsPackSlug>().size());

struct PlanIds {
  std::string product, monthly_price, yearly_price;
};
struct PackIds {
  std::string product, price;
};
struct AccountIds {
  std::map<std::string, PlanIds> plans;
  std::map<std::string, PackIds> packs;
};
struct ProductIds {
  AccountIds sandbox, production;
};

template <class Ids>
Result<Ids> ids_of(const std::map<std::string, Ids>& by_slug, Enumeration auto slug) {
  // The keys in the TOML file have to equal the text of the slug, such as `zentile_50000`.
  auto found = by_slug.find(std::string(to_str(slug)));
  if (found == by_slug.end()) return fail(fmt::format("no Stripe ids for {}", slug));
  return found->second;
}

}  // namespace

Result<void> ProductCatalogue::add(const std::string& stripe_product_id, StripeZentileGenericProductInfo product) {
  // `emplace` leaves an existing entry as it is and reports false. Overwriting it instead would
  // give the buyers of one product the credits of another.
  if (by_stripe_id_.emplace(stripe_product_id, std::move(product)).second) return {};
  return fail("two products have the Stripe id " + stripe_product_id);
}

Result<ProductCatalogue> ProductCatalogue::read(const std::filesystem::path& toml_file, ServerEnvironment environment) {
  auto file = TRY(read_toml_file_to_struct<ProductIds>(toml_file));
  bool is_production = environment == ServerEnvironment::Production;
  const auto& account = is_production ? file.production : file.sandbox;
  ProductCatalogue catalogue;
  for (auto [slug, credits] : plan_rows) {
    auto ids = TRY(ids_of(account.plans, slug));
    SubscriptionPlan plan{slug, credits, ids.monthly_price, ids.yearly_price};
    TRY(catalogue.add(ids.product, plan));
    catalogue.plans_[slug] = plan;
  }
  for (auto [slug, credits, is_in_sandbox] : pack_rows) {
    bool is_in_account = is_production || is_in_sandbox;
    auto ids = TRY(ids_of(is_in_account ? account.packs : file.production.packs, slug));
    CreditsPack pack{slug, credits, ids.price};
    // In a sandbox, `Zentile10000` gets its live price id but isn't added here, so `find_product`
    // returns nullptr for its live product id.
    if (is_in_account) TRY(catalogue.add(ids.product, pack));
    catalogue.packs_[slug] = pack;
  }
  return catalogue;
}

const StripeZentileGenericProductInfo* ProductCatalogue::find_product(std::string_view stripe_product_id) const {
  // The pointer refers to an entry of the map, so it must not outlive the catalogue.
  auto found = by_stripe_id_.find(stripe_product_id);
  return found == by_stripe_id_.end() ? nullptr : &found->second;
}

const std::string& ProductCatalogue::price_id(ZentileSubscriptionSlug plan, PlanBillingCadence cadence) const {
  const auto& sold = plans_.at(plan);
  return cadence == PlanBillingCadence::Monthly ? sold.monthly_price_id : sold.yearly_price_id;
}
