/*
 * Reads the shipped TOML file for two environments and checks ids and credits, then reads altered
 * copies that must be rejected. The path is relative, so the tests depend on the working
 * directory.
 */
#include "service/plugins/billing_zentile/configs/product_catalogue.h"

#include <gtest/gtest.h>

#include "lib/files/filesys/filesys.h"
#include "lib/files/temporary_file.h"
#include "tests/testing/test_database.h"

namespace {

constexpr auto shipped = "configs/zentile_products.toml";

TEST(ProductCatalogue, KnowsOnlyTheProductsOfItsEnvironment) {
  auto live = must(ProductCatalogue::read(shipped, ServerEnvironment::Production));
  auto sandbox = must(ProductCatalogue::read(shipped, ServerEnvironment::Development));
  for (auto slug : all_variants<ZentileCreditsPackSlug>()) {
    // For `zentile_2500` this leaves `2500`, which serves both as the end of the live product id
    // and as the expected number of credits.
    std::string credits(to_str(slug).substr(std::string_view("zentile_").size()));
    EXPECT_EQ(std::get<CreditsPack>(*live.find_product("prod_live_" + credits)).purchase_credits, std::stoul(credits));
    EXPECT_FALSE(sandbox.find_product("prod_live_" + credits));
  }
  EXPECT_FALSE(live.find_product("prod_test_pro"));
  EXPECT_EQ(live.price_id(ZentileSubscriptionSlug::ZentileMax, PlanBillingCadence::Yearly), "price_live_max_year");
  EXPECT_EQ(sandbox.price_id(ZentileCreditsPackSlug::Zentile2500), "price_test_2500");
  EXPECT_EQ(sandbox.price_id(ZentileCreditsPackSlug::Zentile10000), "price_live_10000");
}

TEST(ProductCatalogue, RejectsAFileThatWouldGrantWrongCredits) {
  auto error_with = [](std::string_view before, std::string_view after) {
    auto text = must(filesys::file_read_bytes(shipped));
    // Only the first occurrence is replaced. If the text isn't in the file, `replace` throws, so a
    // renamed entry can't make the test pass unnoticed.
    auto file = must(TemporaryFile::create(text.replace(text.find(before), before.size(), after)));
    auto catalogue = ProductCatalogue::read(file.path(), ServerEnvironment::Production);
    return catalogue ? "" : catalogue.error().message();
  };
  EXPECT_EQ(error_with("zentile_50000 =", "zentile_500 ="), "no Stripe ids for zentile_50000");
  // The rows are read in order, so `Zentile1000` takes the id first and the row of `Zentile50000`
  // collides with it.
  EXPECT_EQ(error_with("prod_live_50000", "prod_live_1000"), "two products have the Stripe id prod_live_1000");
}

}  // namespace
