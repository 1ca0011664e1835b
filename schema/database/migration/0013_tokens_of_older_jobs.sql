-- These kinds of jobs were inserted without spending their idempotency tokens. This spends them. Otherwise, a paid
-- request could reuse such a token, and its job could not be inserted.
INSERT IGNORE INTO idempotency_tokens (idempotency_value)
SELECT uuid_idempotency_token
FROM generic_inference_jobs
WHERE job_type IN ('sad_talker', 'rerender_a_video', 'convert_fbx_gltf', 'bevy_to_workflow', 'gpt_sovits');
