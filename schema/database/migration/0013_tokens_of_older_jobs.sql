-- These kinds of jobs were written without spending their idempotency tokens. What is paid must not meet one again: its
-- job could not be written.
INSERT IGNORE INTO idempotency_tokens (idempotency_value)
SELECT uuid_idempotency_token
FROM generic_inference_jobs
WHERE job_type IN ('sad_talker', 'rerender_a_video', 'convert_fbx_gltf', 'bevy_to_workflow', 'gpt_sovits');
