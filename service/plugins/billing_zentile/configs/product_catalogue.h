#pragma once
// What the creative tool sells, what each thing is worth, and its ids in the Stripe account of an environment.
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
  // A file that lacks a product, or gives one's id to another too, is an error.
  static Result<ProductCatalogue> read(const std::filesystem::path& toml_file, ServerEnvironment environment);

  // Null for what the environment's account doesn't sell.
  const StripeZentileGenericProductInfo* find_product(std::string_view stripe_product_id) const;
  // The larger packs are only in the live account, whose prices they have everywhere.
  const std::string& price_id(ZentileCreditsPackSlug pack) const { return packs_.at(pack).stripe_price_id; }
  const std::string& price_id(ZentileSubscriptionSlug plan, PlanBillingCadence cadence) const;

 private:
  Result<void> add(const std::string& stripe_product_id, StripeZentileGenericProductInfo product);

  std::map<std::string, StripeZentileGenericProductInfo, std::less<>> by_stripe_id_;
  std::map<ZentileCreditsPackSlug, CreditsPack> packs_;
  std::map<ZentileSubscriptionSlug, SubscriptionPlan> plans_;
};
