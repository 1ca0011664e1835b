/*
 * Turns a stored category row into the form that is sent to clients. The handler that returns a
 * single category calls of() with the row and with whether the viewer is a moderator, and the
 * result holds its own copies of the values, apart from the row. The moderation comments are the
 * one value that depends on the viewer.
 */
#pragma once
#include "schema/database/mysql_queries/queries/model_categories/model_categories.h"

// A category with its creator and review status, but without the IP addresses that are stored with it.
struct CategoryDetails {
  std::string category_token, model_type;
  std::optional<std::string> maybe_super_category_token;
  bool can_directly_have_models, can_have_subcategories, can_only_mods_apply;
  std::string name;
  std::optional<std::string> maybe_dropdown_name;
  std::optional<std::string> creator_user_token, creator_username, creator_display_name, creator_gravatar_hash;
  // Unset means that no decision is stored. Code that asks for approval has to compare with true,
  // because unset and false both count as not approved.
  std::optional<bool> is_mod_approved;
  std::optional<std::string> maybe_mod_comments;
  DateTime created_at, updated_at;
  std::optional<DateTime> deleted_at;

  // Without for_moderator, maybe_mod_comments is left unset even if the row has comments, so pass
  // true only after checking the viewer's permissions.
  static CategoryDetails of(const mysql_queries::ModelCategory& row, bool for_moderator) {
    return {.category_token = row.category_token,
            .model_type = row.model_type,
            .maybe_super_category_token = row.maybe_super_category_token,
            .can_directly_have_models = row.can_directly_have_models,
            .can_have_subcategories = row.can_have_subcategories,
            .can_only_mods_apply = row.can_only_mods_apply,
            .name = row.name,
            .maybe_dropdown_name = row.maybe_dropdown_name,
            .creator_user_token = row.creator_user_token,
            .creator_username = row.creator_username,
            .creator_display_name = row.creator_display_name,
            .creator_gravatar_hash = row.creator_gravatar_hash,
            .is_mod_approved = row.is_mod_approved,
            .maybe_mod_comments = for_moderator ? row.maybe_mod_comments : std::nullopt,
            .created_at = row.created_at,
            .updated_at = row.updated_at,
            .deleted_at = row.deleted_at};
  }
};
