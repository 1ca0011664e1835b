// The local bucket server. It stores and sends objects like S3, and lacks S3's other functions. Anyone may read the
// public bucket. Every other request needs a valid signature.
// Usage: node server.js DIRECTORY PORT, with the bucket settings of the programs in the environment.
'use strict';

const { createHash, timingSafeEqual } = require('crypto');
const fs = require('fs');
const { createServer } = require('http');
const { dirname, join } = require('path');
const { pipeline } = require('stream/promises');
const aws4 = require('aws4');

const [directory, port] = process.argv.slice(2);
const { ACCESS_KEY, SECRET_KEY, REGION_NAME } = process.env;
const { PUBLIC_BUCKET_NAME, PRIVATE_BUCKET_NAME, PARTNER_BUCKET_NAME } = process.env;
const minute = 60_000;

class RequestError extends Error {
  constructor(status, code, message = code) {
    super(message);
    Object.assign(this, { status, code });
  }
}

// --- Files

// Each object "BUCKET/KEY" has three files. Their names and formats are those of the npm package s3rver, which older
// versions of this server used. The longest name comes first, so that publish() changes nothing if it is too long.
const parts = ['metadata.json', 'object.md5', 'object'];
const file_of = (object, part) => join(directory, `${object}._S3rver_${part}`);

// Each upload has a folder in here, which is renamed to *.complete as soon as it contains everything.
const uploads = join(directory, '.uploads');

// Moves the files of a complete upload to their places. If the server is killed before it has moved all of them, the
// next start moves the others.
function publish(upload) {
  const object = fs.readFileSync(join(upload, 'name'), 'utf8');
  fs.mkdirSync(dirname(file_of(object, 'object')), { recursive: true });
  for (const part of parts.filter((part) => fs.existsSync(join(upload, part))))
    fs.renameSync(join(upload, part), file_of(object, part));
}

function clean_up_after_last_run() {
  fs.mkdirSync(uploads, { recursive: true });
  for (const name of fs.readdirSync(uploads)) {
    const upload = join(uploads, name);
    // If the server was killed while it removed the folder, the name may be missing, and the files are in their places.
    if (name.endsWith('.complete') && fs.existsSync(join(upload, 'name'))) publish(upload);
  }
  fs.rmSync(uploads, { recursive: true });
  fs.mkdirSync(uploads);
}

// --- Checks

// Returns "BUCKET/KEY". Rejects names whose files could be outside the bucket or belong to another object.
function object_of(url) {
  const object = decodeURIComponent(url.split('?')[0]).slice(1);
  if (/(^|\/)\.{0,2}\/|\0|\._S3rver_/.test(object)) throw new RequestError(400, 'InvalidURI');
  return object;
}

function check_signature({ method, url, headers }) {
  const { authorization } = headers;
  if (authorization === undefined) throw new RequestError(403, 'AccessDenied');
  const signed = /SignedHeaders=([^, ]+)/.exec(authorization)?.[1].split(';') ?? [];
  const required = ['host', 'x-amz-date', 'x-amz-content-sha256'];
  if ('content-type' in headers) required.push('content-type');
  if (!required.every((name) => name in headers && signed.includes(name)))
    throw new RequestError(403, 'AccessDenied', `These headers must be signed: ${required.join(', ')}`);
  const expected = aws4.sign(
    {
      service: 's3',
      region: REGION_NAME,
      method,
      path: url,
      headers: Object.fromEntries(signed.map((name) => [name, headers[name] ?? ''])),
      extraHeadersToInclude: Object.fromEntries(signed.map((name) => [name, true])),
    },
    { accessKeyId: ACCESS_KEY, secretAccessKey: SECRET_KEY },
  ).headers.Authorization;
  const plain = (text) => Buffer.from(text.replace(/,\s*/g, ','));
  const [a, b] = [plain(authorization), plain(expected)];
  if (a.length !== b.length || !timingSafeEqual(a, b)) throw new RequestError(403, 'SignatureDoesNotMatch');
  const time = headers['x-amz-date'].replace(/^(....)(..)(..T..)(..)(..Z)$/, '$1-$2-$3:$4:$5');
  if (!(Math.abs(Date.now() - Date.parse(time)) < 15 * minute)) throw new RequestError(403, 'RequestTimeTooSkewed');
}

// --- Requests

async function store_object(request, response, object) {
  const { url, headers } = request;
  // Other PUT requests copy an object, change its settings, or upload a part of it.
  const is_upload = !('x-amz-copy-source' in headers) && /^[^?]*(\?x-id=PutObject)?$/.test(url);
  if (!is_upload) throw new RequestError(501, 'NotImplemented');
  const announced = headers['x-amz-content-sha256'];
  if (announced.startsWith('STREAMING-')) throw new RequestError(501, 'NotImplemented', 'Send the body in one piece.');

  const kept = /^(cache-control|content-(disposition|encoding|language|type)|expires|x-amz-meta-.*)$/;
  const metadata = Object.fromEntries(Object.entries(headers).filter(([name]) => kept.test(name)));
  metadata['content-type'] ||= 'binary/octet-stream';

  let upload = fs.mkdtempSync(join(uploads, 'upload-'));
  try {
    const sha256 = createHash('sha256');
    const md5 = createHash('md5');
    async function* hash(chunks) {
      for await (const chunk of chunks) {
        sha256.update(chunk);
        md5.update(chunk);
        yield chunk;
      }
    }
    await pipeline(request, hash, fs.createWriteStream(join(upload, 'object')));
    const is_intact = [sha256.digest('hex'), 'UNSIGNED-PAYLOAD'].includes(announced);
    if (!is_intact) throw new RequestError(400, 'XAmzContentSHA256Mismatch');
    const etag = md5.digest('hex');
    fs.writeFileSync(join(upload, 'object.md5'), etag);
    fs.writeFileSync(join(upload, 'metadata.json'), JSON.stringify(metadata, null, 2));
    fs.writeFileSync(join(upload, 'name'), object);
    fs.renameSync(upload, `${upload}.complete`);
    upload += '.complete';
    publish(upload); // synchronously, so that no other request sees only a part of it
    response.writeHead(200, { ETag: `"${etag}"`, 'Content-Length': 0 }).end();
  } finally {
    fs.rmSync(upload, { recursive: true, force: true });
  }
}

// Returns the first and the last byte that a Range header asks for. Returns undefined if it asks for several ranges or
// isn't valid, because a server may then send the whole object.
function requested_range(header, size) {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? [];
  if (first) return [Number(first), last ? Math.min(Number(last), size - 1) : size - 1];
  return last ? [Math.max(size - Number(last), 0), size - 1] : undefined;
}

async function send_object(request, response, object) {
  const { method, headers, socket } = request;
  // Everything until the file is open is synchronous, so that all values belong to the same upload.
  const metadata = JSON.parse(fs.readFileSync(file_of(object, 'metadata.json')));
  const etag = `"${fs.readFileSync(file_of(object, 'object.md5'))}"`;
  const { size, mtime } = fs.statSync(file_of(object, 'object'));
  const modified = mtime.toUTCString();
  const is_older = Date.parse(headers['if-modified-since']) >= Date.parse(modified);
  if (headers['if-none-match']?.includes(etag) ?? is_older) return response.writeHead(304, { ETag: etag }).end();

  const may_be_partial = [undefined, etag, modified].includes(headers['if-range']);
  const range = may_be_partial ? requested_range(headers.range, size) : undefined;
  const [start, end] = range ?? [0, size - 1];
  if (range) response.setHeader('Content-Range', `bytes ${start > end ? '*' : `${start}-${end}`}/${size}`);
  if (range && start > end) throw new RequestError(416, 'InvalidRange');
  response.writeHead(range ? 206 : 200, {
    ...metadata,
    'Accept-Ranges': 'bytes',
    'Content-Length': end + 1 - start,
    ETag: etag,
    'Last-Modified': modified,
  });
  if (method === 'HEAD' || size === 0) return response.end();
  const content = fs.createReadStream(null, { fd: fs.openSync(file_of(object, 'object')), start, end });
  // If the client disconnects while this response waits for an earlier one, pipeline() doesn't notice.
  const stop = () => content.destroy();
  socket.once('close', stop);
  await pipeline(content, response).finally(() => socket.off('close', stop));
}

async function answer(request, response) {
  const { method, url, headers } = request;
  const object = object_of(url);
  const [bucket, key] = object.split(/\/(.*)/s);
  const is_public = bucket === PUBLIC_BUCKET_NAME && ['GET', 'HEAD', 'OPTIONS'].includes(method);
  // Web pages can show images without this header, but need it to fetch 3D models and sounds.
  if (is_public) response.setHeader('Access-Control-Allow-Origin', '*');
  if (!is_public || 'authorization' in headers) check_signature(request);
  if (![PUBLIC_BUCKET_NAME, PRIVATE_BUCKET_NAME, PARTNER_BUCKET_NAME].includes(bucket))
    throw new RequestError(404, 'NoSuchBucket');
  if (key && method === 'PUT') return store_object(request, response, object);
  if (key && ['GET', 'HEAD'].includes(method)) return send_object(request, response, object);
  if (method !== 'OPTIONS') throw new RequestError(501, 'NotImplemented');
  const allowed = { 'Access-Control-Allow-Methods': 'GET, HEAD', 'Access-Control-Allow-Headers': '*' };
  response.writeHead(200, { ...allowed, 'Content-Length': 0 }).end();
}

function send_error(response, error) {
  if (response.headersSent || response.destroyed) return response.destroy(); // usually because the client disconnected
  if (error instanceof URIError) error = new RequestError(400, 'InvalidURI');
  if (error.code === 'ENOENT') error = new RequestError(404, 'NoSuchKey');
  if (error.code === 'ENAMETOOLONG') error = new RequestError(400, 'KeyTooLongError');
  if (!(error instanceof RequestError)) {
    console.error(error);
    error = new RequestError(500, 'InternalError');
  }
  const { status, code, message } = error;
  const details = `<Error><Code>${code}</Code><Message>${message}</Message></Error>`;
  const body = `<?xml version="1.0" encoding="UTF-8"?>\n${details}`;
  response.writeHead(status, { 'Content-Type': 'application/xml', 'Content-Length': body.length }).end(body);
}

clean_up_after_last_run();
// Our programs wait just as long for an upload: see BUCKET_TIMEOUT_SECONDS.
const server = createServer({ requestTimeout: 15 * minute }, (request, response) => {
  answer(request, response).catch((error) => send_error(response, error));
});
server.listen(Number(port), '127.0.0.1', () => console.log(`Listening on 127.0.0.1:${server.address().port}`));
