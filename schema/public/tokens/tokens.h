#pragma once
// All public tokens. Each one identifies the rows of one table, unless a comment says otherwise.
#include "lib/reflect/token.h"

// Accounts and credentials
using UserToken = Token<"UserToken", "user_", 13>;
using UserSessionToken = Token<"UserSessionToken", "session_", 24>;
using UserLoginChallengeToken = Token<"UserLoginChallengeToken", "login_", 26>;
using UserImpersonationRequestToken = Token<"UserImpersonationRequestToken", "uimpr_", 26>;
using GoogleSignInAccountToken = Token<"GoogleSignInAccountToken", "gsi_", 28>;
using PasswordResetToken = Token<"PasswordResetToken", "pw_reset_", 23, TokenAlphabet::Mixed>;
using AnonymousVisitorTrackingToken = Token<"AnonymousVisitorTrackingToken", "avt_", 28>;  // in the visitor cookie
using AppSessionToken = Token<"AppSessionToken", "app_session_", 0>;                       // made by client programs
using ApiKeyToken = Token<"ApiKeyToken", "api_key_", 24>;                                  // the record, not the key
using ApiTokenInternal = Token<"ApiTokenInternal", "INT_API:", 24>;
using ApiTokenExternal = Token<"ApiTokenExternal", "API:", 28, TokenAlphabet::Upper>;
using McpSessionToken = Token<"McpSessionToken", "mcp_", 28>;                        // the public handle
using McpSessionPrivateToken = Token<"McpSessionPrivateToken", "mcp_session_", 52>;  // a secret, like the next one
using McpSessionRefreshToken = Token<"McpSessionRefreshToken", "mcp_refresh_", 52>;
using BetaKeyToken = Token<"BetaKeyToken", "beta_key_", 23>;
using UserReferralCodeToken = Token<"UserReferralCodeToken", "urc_", 14>;

// Payments
using UserSubscriptionToken = Token<"UserSubscriptionToken", "subscription_", 19>;
using WalletToken = Token<"WalletToken", "wallet_", 25>;
using WalletLedgerEntryToken = Token<"WalletLedgerEntryToken", "wle_", 28>;
using UserSpendEventToken = Token<"UserSpendEventToken", "spend_", 26>;

// Logs and jobs
using AuditLogToken = Token<"AuditLogToken", "audit_", 26>;
using StaffAuditLogToken = Token<"StaffAuditLogToken", "stfaud_", 25>;
using DebugLogEventToken = Token<"DebugLogEventToken", "dbg_", 28>;  // one event, which may have several rows
using MailDispatchJobToken = Token<"MailDispatchJobToken", "email_job_", 22>;
using InferenceJobToken = Token<"InferenceJobToken", "jinf_", 27>;
using DownloadJobToken = Token<"DownloadJobToken", "jdown_", 26>;

// Content that users create and upload
using PromptToken = Token<"PromptToken", "prompt_", 25>;
using BatchGenerationToken = Token<"BatchGenerationToken", "batch_g_", 24>;  // the files of one request
using CharacterToken = Token<"CharacterToken", "character_", 22>;
using MediaFileToken = Token<"MediaFileToken", "m_", 30>;
using MediaUploadToken = Token<"MediaUploadToken", "mu_", 29>;
using UploadedVideoToken = Token<"UploadedVideoToken", "uvt_", 28>;
using UploadVideoNoteToken = Token<"UploadVideoNoteToken", "uvnote_", 25>;
using FolderToken = Token<"FolderToken", "folder_", 25>;
using TagToken = Token<"TagToken", "tag_", 28>;
using CommentToken = Token<"CommentToken", "comment_", 24>;
using UserBookmarkToken = Token<"UserBookmarkToken", "ub_", 29>;
using FirehoseEntryToken = Token<"FirehoseEntryToken", "EV:", 29>;

// Model weights and the older voice models; no new tokens of the last three kinds are created
using ModelCategoryToken = Token<"ModelCategoryToken", "CAT:", 11>;
using ModelWeightToken = Token<"ModelWeightToken", "weight_", 0>;
using TtsModelToken = Token<"TtsModelToken", "TM:", 0>;
using VoiceConversionModelToken = Token<"VoiceConversionModelToken", "vcm_", 0>;
