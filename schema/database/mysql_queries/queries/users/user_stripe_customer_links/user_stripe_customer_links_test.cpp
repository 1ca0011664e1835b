#include "schema/database/mysql_queries/queries/users/user_stripe_customer_links/user_stripe_customer_links.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using enum PaymentsNamespace;

TEST(UserStripeCustomerLinks, TheOldestOfANamespaceCounts) {
  TestDatabase db;
  const UserToken ann("user_ann"), ben("user_ben");
  for (const UserStripeCustomerLink& link : std::vector<UserStripeCustomerLink>{{ben, Zentile, "cus_old"},
                                                                                {ann, Murmela, "cus_voices"},
                                                                                {ann, Zentile, "cus_old"},
                                                                                {ann, Zentile, "cus_new"},
                                                                                {ann, Zentile, "cus_old"}})
    must(upsert_user_stripe_customer_link(db, link));

  auto links_of = [&](const UserToken& user) {
    std::vector<std::string> links;
    for (const auto& link : must(list_user_stripe_customer_links_for_user(db, user)))
      links.push_back(fmt::format("{} {} {}", link.user_token, link.payments_namespace, link.stripe_customer_id));
    return links;
  };
  EXPECT_THAT(links_of(ann),
              ElementsAre("user_ann murmela cus_voices", "user_ann zentile cus_old", "user_ann zentile cus_new"));
  EXPECT_EQ(must(find_user_stripe_customer_link(db, ann, Zentile))->stripe_customer_id, "cus_old");
  EXPECT_EQ(must(find_user_stripe_customer_link(db, ann, Murmela))->stripe_customer_id, "cus_voices");
  EXPECT_FALSE(must(find_user_stripe_customer_link(db, ben, Murmela)));

  must(delete_user_stripe_customer_link(db, ann, "cus_old"));
  EXPECT_THAT(links_of(ann), ElementsAre("user_ann murmela cus_voices", "user_ann zentile cus_new"));
  EXPECT_THAT(links_of(ben), ElementsAre("user_ben zentile cus_old"));
}

}  // namespace
}  // namespace mysql_queries
