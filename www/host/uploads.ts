import type { QdSendFiles } from '../app/core/bridge/shell.ts';
import { convertBase64StringToBinary } from '../app/core/text/bytes.ts';
import { files } from './files.ts';
import { answer, page } from './page.ts';

interface Upload {
  url: string;
  headers: [name: string, value: string][];
  parts: [header: string, content: BlobPart][];
  /** What could not be added; the upload then fails as a whole. */
  missing?: string;
}

let upload: Upload = { url: '', headers: [], parts: [] };
let running: XMLHttpRequest | undefined;

/** One upload at a time: the app starts the next one after the answer. */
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
  addBase64(header, data) {
    try {
      upload.parts.push([header, convertBase64StringToBinary(data)]);
    } catch {
      upload.missing = 'data';
    }
  },
  addAsset(_header, asset) {
    upload.missing = asset;
  },
  send() {
    if (upload.missing) tell(false, 0, `${upload.missing} cannot be sent`);
    else send(upload);
  },
  sendRaw: () => tell(false, 0, 'Only forms can be sent'),
  cancel: () => running?.abort(),
};

function send({ url, headers, parts }: Upload): void {
  const boundary = `dravix-${Date.now()}-${Math.random().toString(36).slice(2)}`;
  const request = new XMLHttpRequest();
  request.upload.onprogress = ({ loaded, total }) =>
    answer(() => page.kivo.sendFiles.progress(loaded, total));
  request.onloadend = () => {
    running = undefined;
    tell(request.status >= 200 && request.status < 300, request.status, request.responseText);
  };
  try {
    request.open('POST', url);
    // What is set as the content type are parameters of the form's own.
    const type = ['multipart/form-data', `boundary=${boundary}`];
    for (const [name, value] of headers) {
      if (name.toLowerCase() === 'content-type') type.push(value);
      else request.setRequestHeader(name, value);
    }
    request.setRequestHeader('Content-Type', type.join('; '));
    running = request;
    request.send(formBody(parts, boundary));
  } catch (error) {
    running = undefined;
    tell(false, 0, (error as Error).message);
  }
}

/** The parts' headers come complete, so that a server reads the same bytes from every host. */
function formBody(parts: Upload['parts'], boundary: string): Blob {
  const pieces = parts.flatMap(([header, content]) => [
    `--${boundary}\r\n${header}\r\n\r\n`,
    content,
    '\r\n',
  ]);
  return new Blob([...pieces, `--${boundary}--\r\n`]);
}

function tell(sent: boolean, status: number, text: string): void {
  answer(() => page.kivo.sendFiles.callback(sent, status, text));
}
