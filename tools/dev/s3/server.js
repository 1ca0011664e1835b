// The local bucket server. s3rver stores the objects, and this file adds what it lacks: every request needs a valid
// signature and body hash, except reads of objects in the public bucket.
// Usage: node server.js DIRECTORY PORT, with the bucket settings of the programs in the environment.
'use strict';

const { createHash, timingSafeEqual } = require('crypto');
const { createWriteStream } = require('fs');
const { mkdir } = require('fs/promises');
const { createServer } = require('http');
const { dirname } = require('path');
const { pipeline } = require('stream/promises');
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
  const required = ['host', 'x-amz-date', ...('content-type' in request.headers ? ['content-type'] : [])];
  if (!required.every((name) => signed.includes(name))) return 'AccessDenied';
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

// Stores an object like s3rver's own function, which returns before all of the object can be read.
async function put_object({ bucket, key, content, metadata }) {
  const file = this.getResourcePath(bucket, key, 'object');
  await mkdir(dirname(file), { recursive: true });
  const hash = createHash('md5');
  let size = 0;
  async function* measure(chunks) {
    for await (const chunk of chunks) {
      hash.update(chunk);
      size += chunk.length;
      yield chunk;
    }
  }
  await pipeline(Buffer.isBuffer(content) ? [content] : content, measure, createWriteStream(file));
  const md5 = hash.digest('hex');
  await this.putMetadata(bucket, key, metadata, md5);
  return { size, md5 };
}

async function main() {
  const store = new S3rver({
    directory,
    silent: true,
    vhostBuckets: false,
    configureBuckets: buckets.map((name) => ({ name, configs: [readable_by_pages] })),
  });
  store.store.putObject = put_object;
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
