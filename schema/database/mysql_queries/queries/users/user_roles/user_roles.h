#pragma once
// The roles of accounts (users.user_role_slug) and their permissions.
#include "lib/mysql/mysql.h"

namespace mysql_queries {

struct RolePermissions {
  bool can_use_tts;
  bool can_use_w2l;
  bool can_delete_own_tts_results;
  bool can_delete_own_w2l_results;
  bool can_delete_own_account;
  bool can_upload_tts_models;
  bool can_upload_w2l_templates;
  bool can_delete_own_tts_models;
  bool can_delete_own_w2l_templates;
  bool can_approve_w2l_templates;
  bool can_edit_other_users_profiles;
  bool can_edit_other_users_tts_models;
  bool can_edit_other_users_w2l_templates;
  bool can_delete_other_users_tts_models;
  bool can_delete_other_users_tts_results;
  bool can_delete_other_users_w2l_templates;
  bool can_delete_other_users_w2l_results;
  bool can_ban_users;
  bool can_delete_users;
};
// The permission columns, for a SELECT that includes user_roles. If it uses a LEFT JOIN, an account without a role has
// no permissions.
const std::string& role_permission_columns();

struct UserRoleForList {
  std::string slug;
  std::string name;
  reflect::Flattened<RolePermissions> permissions;
  DateTime created_at;
  DateTime updated_at;
};
Result<std::vector<UserRoleForList>, DatabaseError> list_user_roles(Transactor db);

struct StaffRecordForList {
  std::string user_token;
  std::string username;
  std::string display_name;
  std::string user_role_slug;
  std::string user_role_name;
};
// Lists all accounts whose role is not "user", including deleted and banned ones.
Result<std::vector<StaffRecordForList>, DatabaseError> list_staff(Transactor db);

}  // namespace mysql_queries
