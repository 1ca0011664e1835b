// The local bucket server. s3rver stores the objects, and this file adds what it lacks: every request needs a valid
// signature and body hash, except reads of objects in the public bucket.
// Usage: node server.js DIRECTORY PORT, with the bucket settings of the programs in the environment.
'use strict';

const { createHash, timingSafeEqual } = require('crypto');
const { createServer } = require('http');
const aws4 = require('aws4');
const S3rver = require('s3rver');

const [directory, port] = process.argv.slice(2);
const { ACCESS_KEY, SECRET_KEY, REGION_NAME, PUBLIC_BUCKET_NAME, PRIVATE_BUCKET_NAME, PARTNER_BUCKET_NAME } = process.env;
const buckets = [PUBLIC_BUCKET_NAME, PRIVATE_BUCKET_NAME, PARTNER_BUCKET_NAME];
// Web pages can show images without a CORS rule, but need one to fetch 3D models and sounds.
const readable_by_pages = `<CORSConfiguration><CORSRule><AllowedOrigin>*</AllowedOrigin><AllowedHeader>*</AllowedHeader>
  <AllowedMethod>GET</AllowedMethod><AllowedMethod>HEAD</AllowedMethod></CORSRule></CORSConfiguration>`;

function refusal(request) {
  const { authorization } = request.headers;
  if (authorization === undefined) {
    const reads = ['GET', 'HEAD', 'OPTIONS'].includes(request.method);
    return reads && request.url.startsWith(`/${PUBLIC_BUCKET_NAME}/`) ? null : 'AccessDenied';
  }
  const signed = /SignedHeaders=([^, ]+)/.exec(authorization)?.[1].split(';') ?? [];
  if (!signed.includes('host') || !signed.includes('x-amz-date')) return 'AccessDenied';
  const headers = Object.fromEntries(signed.map((name) => [name, request.headers[name] ?? '']));
  const expected = aws4.sign(
    {
      service: 's3',
      region: REGION_NAME,
      method: request.method,
      path: request.url,
      headers,
      extraHeadersToInclude: Object.fromEntries(signed.map((name) => [name, true])),
    },
    { accessKeyId: ACCESS_KEY, secretAccessKey: SECRET_KEY },
  ).headers.Authorization;
  const plain = (text) => Buffer.from(text.replace(/,\s*/g, ','));
  const [a, b] = [plain(authorization), plain(expected)];
  return a.length === b.length && timingSafeEqual(a, b) ? null : 'SignatureDoesNotMatch';
}

function refuse(response, status, code) {
  response.writeHead(status, { 'Content-Type': 'application/xml', Connection: 'close' });
  response.end(`<?xml version="1.0" encoding="UTF-8"?>\n<Error><Code>${code}</Code><Message>${code}</Message></Error>`);
}

// Calls `proceed` once the whole body has arrived and matches the signed hash. Until then, the store gets nothing of it.
function after_body_check(request, response, proceed) {
  const announced = request.headers['x-amz-content-sha256'];
  if (!/^[0-9a-f]{64}$/.test(announced)) return proceed();
  const chunks = [];
  const { push } = request;
  request.push = (chunk) => {
    if (chunk !== null) return chunks.push(chunk) > 0;
    const hash = createHash('sha256');
    for (const part of chunks) hash.update(part);
    if (hash.digest('hex') !== announced) return refuse(response, 400, 'XAmzContentSHA256Mismatch');
    request.push = push;
    proceed();
    for (const part of chunks) request.push(part);
    return request.push(null);
  };
}

async function main() {
  const store = new S3rver({
    directory,
    silent: true,
    vhostBuckets: false,
    configureBuckets: buckets.map((name) => ({ name, configs: [readable_by_pages] })),
  });
  await store.configureBuckets();
  const answer = store.callback();
  createServer((request, response) => {
    const code = refusal(request);
    if (code) return refuse(response, 403, code);
    after_body_check(request, response, () => answer(request, response));
  }).listen(Number(port), '127.0.0.1');
}

main().catch((error) => {
  console.error(error);
  process.exit(1);
});
