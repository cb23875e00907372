import type { QdSendFiles } from '../app/core/bridge/shell.ts';
import { convertBase64StringToBinary } from '../app/core/text/bytes.ts';
import { pause } from '../app/core/utils/waiting.ts';
import { files } from './files.ts';
import { answer, page } from './page.ts';

interface Upload {
  url: string;
  headers: [name: string, value: string][];
  parts: [header: string, content: BlobPart | { base64: string }][];
  /** The name of a part that could not be added. The whole upload then fails. */
  missing?: string;
}

let upload: Upload = { url: '', headers: [], parts: [] };
let running: AbortController | undefined;

/** How many characters are decoded at a time, without the user noticing. A multiple of four, as Base64 requires. */
const SLICE = 2 ** 19;

/** Multipart uploads, one at a time: the app starts the next one after the answer. */
export const sendFiles: QdSendFiles = {
  start(url) {
    upload = { url, headers: [], parts: [] };
  },
  setHeader: (name, value) => void upload.headers.push([name, value]),
  addText: (header, value) => void upload.parts.push([header, value]),
  addFile(header, name) {
    const file = files.get(name);
    if (file) upload.parts.push([header, file]);
    else upload.missing = name;
  },
  addBase64: (header, base64) => void upload.parts.push([header, { base64 }]),
  addAsset(_header, asset) {
    upload.missing = asset;
  },
  send() {
    if (upload.missing) tell(false, 0, `${upload.missing} cannot be sent`);
    else void send(upload);
  },
  sendRaw: () => tell(false, 0, 'Only forms can be sent'),
  cancel: () => running?.abort(),
};

async function send({ url, headers, parts }: Upload): Promise<void> {
  const { signal } = (running = new AbortController());
  const boundary = `dravix-${Date.now()}-${Math.random().toString(36).slice(2)}`;
  const request = new XMLHttpRequest();
  request.upload.onprogress = ({ loaded, total }) =>
    answer(() => page.kivo.sendFiles.progress(loaded, total));
  request.onloadend = () => {
    running = undefined;
    tell(request.status >= 200 && request.status < 300, request.status, request.responseText);
  };
  try {
    const body = await formBody(parts, boundary, signal);
    signal.throwIfAborted();
    request.open('POST', url);
    // A content type set by the app only adds parameters to the form's own.
    const type = ['multipart/form-data', `boundary=${boundary}`];
    for (const [name, value] of headers) {
      if (name.toLowerCase() === 'content-type') type.push(value);
      else request.setRequestHeader(name, value);
    }
    request.setRequestHeader('Content-Type', type.join('; '));
    signal.addEventListener('abort', () => request.abort());
    request.send(body);
  } catch (error) {
    running = undefined;
    tell(false, 0, (error as Error).message);
  }
}

/**
 * The form's body. The parts come with their complete headers, so that a server gets the same bytes from every
 * host.
 */
async function formBody(parts: Upload['parts'], boundary: string, signal: AbortSignal): Promise<Blob> {
  const pieces: BlobPart[] = [];
  for (const [header, content] of parts) {
    const isEncoded = typeof content === 'object' && 'base64' in content;
    const bytes = isEncoded ? await decode(content.base64, signal) : content;
    pieces.push(`--${boundary}\r\n${header}\r\n\r\n`, bytes, '\r\n');
  }
  return new Blob([...pieces, `--${boundary}--\r\n`]);
}

/** Decodes in slices. In between, the page draws and takes input. */
async function decode(base64: string, signal: AbortSignal): Promise<Blob> {
  const slices: Blob[] = [];
  for (let at = 0; at < base64.length; at += SLICE) {
    if (at > 0) await pause(0, signal);
    slices.push(new Blob([convertBase64StringToBinary(base64.slice(at, at + SLICE))]));
  }
  return new Blob(slices);
}

function tell(sent: boolean, status: number, text: string): void {
  answer(() => page.kivo.sendFiles.callback(sent, status, text));
}
