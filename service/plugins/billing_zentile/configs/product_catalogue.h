#pragma once
// The products of the creative tool, with their credits and their ids in the Stripe account of an environment.
#include <filesystem>
#include <map>
#include <variant>

#include "lib/bootstrap/server_environment.h"
#include "schema/public/enums/payments.h"

enum class PlanBillingCadence : uint8_t { Monthly, Yearly };
constexpr auto words_of(PlanBillingCadence) { return words("monthly", "yearly"); }

struct CreditsPack {
  ZentileCreditsPackSlug slug;
  uint64_t purchase_credits;
  std::string stripe_price_id;
};
struct SubscriptionPlan {
  ZentileSubscriptionSlug slug;
  uint64_t monthly_credits;
  std::string monthly_price_id, yearly_price_id;
};
using StripeZentileGenericProductInfo = std::variant<CreditsPack, SubscriptionPlan>;

class ProductCatalogue {
 public:
  // Fails if a product is missing in the file, or if two products have the same id.
  static Result<ProductCatalogue> read(const std::filesystem::path& toml_file, ServerEnvironment environment);

  // Returns nullptr if the environment's account doesn't have the product.
  const StripeZentileGenericProductInfo* find_product(std::string_view stripe_product_id) const;
  // The larger packs exist only in the live account, so all environments use their price ids from there.
  const std::string& price_id(ZentileCreditsPackSlug pack) const { return packs_.at(pack).stripe_price_id; }
  const std::string& price_id(ZentileSubscriptionSlug plan, PlanBillingCadence cadence) const;
  uint64_t monthly_credits(ZentileSubscriptionSlug plan) const { return plans_.at(plan).monthly_credits; }

 private:
  Result<void> add(const std::string& stripe_product_id, StripeZentileGenericProductInfo product);

  std::map<std::string, StripeZentileGenericProductInfo, std::less<>> by_stripe_id_;
  std::map<ZentileCreditsPackSlug, CreditsPack> packs_;
  std::map<ZentileSubscriptionSlug, SubscriptionPlan> plans_;
};
