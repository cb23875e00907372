import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { alt, logRequestTime } from '../../core/tracing/usage-metrics.ts';
import { COMMS } from '../../server/http/index.ts';
import { service } from './state.ts';
import { fromJson } from '../../core/utils/records.ts';

// Requests to the service's own API. They reject with the text of the answer.

const TAG = 'DavavaComms';

/** In ms. The service needs a moment until it hands out a picture that it has taken. */
const TIMEOUT = 30_000;
const AFTER_UPLOAD = 1000;

type Headers = Record<string, string>;

const bearer = (token: string): Headers => (token ? { Authorization: `Bearer ${token}` } : {});

export function request(path: string, token: string, counter: string): Promise<unknown> {
  return send('GET', path, bearer(token), counter);
}

export function post(path: string, body: unknown, token: string, headers: Headers, counter: string) {
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  return send('POST', path, { ...bearer(token), ...headers }, counter, text);
}

export function postDelete(path: string, token: string, counter: string): Promise<unknown> {
  return send('DELETE', path, bearer(token), counter);
}

function addressOf(path: string): string {
  if (!service.apiBase) throw new Error('The address of the collaboration service is not known yet');
  return service.apiBase + path;
}

async function send(
  method: string,
  path: string,
  own: Headers,
  counter: string,
  body?: string,
): Promise<unknown> {
  const url = addressOf(path);
  const headers = {
    'content-type': 'application/json',
    ...own,
    ...(build.disableXhrCaching && { 'Cache-control': 'no-cache', Pragma: 'no-cache' }),
  };
  const xhr = COMMS.newRequest();
  await COMMS.openXHR(xhr, method, url);
  for (const [name, value] of Object.entries(headers)) xhr.setRequestHeader(name, value);
  xhr.timeout = TIMEOUT;
  LOG.d(TAG, `${method} ${url} ${body ?? ''}`);
  const sentAt = Date.now();
  await new Promise((resolve) => {
    xhr.onloadend = resolve;
    xhr.send(body);
  });
  const answer = xhr.status >= 200 && xhr.status < 300 ? contentOf(xhr.responseText) : undefined;
  count(counter, answer !== undefined, Date.now() - sentAt);
  if (answer === undefined) {
    LOG.e(TAG, `${method} ${url} failed with status ${xhr.status}: ${xhr.responseText}`);
    throw xhr.responseText;
  }
  LOG.d(TAG, `Completed REST request to ${method} ${url} ${xhr.status}`);
  return answer;
}

/** An empty answer means success. */
const contentOf = (text: string): unknown => (text.trim() ? fromJson(text) : null);

/** Not every request is in the catalogue of usage metrics. */
function count(counter: string, hasSucceeded: boolean, time: number): void {
  const idOf = (ids: object, name: string) => (ids as Partial<Record<string, number>>)[name];
  logRequestTime(time, idOf(alt.dynchoice, `Timer${counter}`));
  const checkpoint = idOf(alt.checkpoint, `${hasSucceeded ? 'Success' : 'Failed'}${counter}`);
  if (checkpoint !== undefined) kivo.logCheckpoint(checkpoint);
}

const PICTURE_HEADERS = [
  'Content-Type: image/jpeg; name="file"',
  'Content-Transfer-Encoding: binary',
  'Content-ID: <file>',
  'Content-Disposition: form-data; name="file"; filename="new-cover.jpg"',
  'Content-Location: file',
];

/** Takes a JPEG picture in Base64. */
export function uploadImage(path: string, picture: string, token: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const { sendFiles } = kivo;
    sendFiles.start(addressOf(path));
    sendFiles.addBase64(PICTURE_HEADERS.join('\r\n'), picture);
    sendFiles.setHeader('Content-Type', 'type="image/jpeg"');
    sendFiles.setHeader('Content-Type', 'start="<file>"');
    sendFiles.setHeader('Authorization', `Bearer ${token}`);
    sendFiles.send((isSent, _status, text) =>
      isSent ? setTimeout(resolve, AFTER_UPLOAD) : reject(text ?? ''),
    );
  });
}
