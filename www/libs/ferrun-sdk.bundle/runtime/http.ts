import { AppInfo } from './app-info.ts';
import { Utils } from './utils.ts';

export interface HttpMethodRequest {
  url: string;
  /** Names in lower case, here and wherever the SDK takes headers. */
  headers?: Record<string, string>;
  body?: unknown;
}

export interface HttpRequest extends HttpMethodRequest {
  method: string;
  /** 0 takes the configured limit. */
  timeoutMilliseconds?: number;
  /** For files: sends them as they are, also JSON, and gives a textual answer's bytes beside its text. */
  keepBytes?: boolean;
}

/** The answer to a request. One of status 400 or more is what the request rejects with. */
export interface HttpResponse {
  statusCode: number;
  headers: Record<string, string>;
  /** Parsed JSON, a text, or the unread stream of any other type. */
  body: unknown;
  bytes?: ArrayBuffer;
}

/** The platform's HTTP client, and the door for whoever stands in for it. */
export interface FetchProvider {
  fetch(url: string, init: RequestInit): Promise<Pick<Response, 'status' | 'headers' | 'text' | 'body'>>;
}

/** The plain transport: headers, JSON, time-out. It knows no token and tries nothing twice. */
export class Http {
  static contentTypeHeader = 'content-type';
  static connectionHeader = 'connection';
  static jsonContent = 'application/json';
  static textContentTypes = [
    'application/json',
    'application/xml',
    'text/css',
    'text/html',
    'text/csv',
    'text/plain',
  ];

  http: FetchProvider;
  requestTimeoutProvider: (milliseconds?: number) => number;
  appInfo: AppInfo;

  constructor(
    http: FetchProvider,
    requestTimeoutProvider: (milliseconds?: number) => number,
    { appInfo = new AppInfo() }: { appInfo?: AppInfo } = {},
  ) {
    this.http = http;
    this.requestTimeoutProvider = requestTimeoutProvider;
    this.appInfo = appInfo;
  }

  get = (request: HttpMethodRequest) => this.request({ method: 'GET', ...request });
  post = (request: HttpMethodRequest) => this.request({ method: 'POST', ...request });
  put = (request: HttpMethodRequest) => this.request({ method: 'PUT', ...request });
  delete = (request: HttpMethodRequest) => this.request({ method: 'DELETE', ...request });

  /** Writes the whole headers and the encoded body into the given record, which may so be sent once more. */
  async request(request: HttpRequest): Promise<HttpResponse> {
    const headers: Record<string, string> = {
      [Http.contentTypeHeader]: Http.jsonContent,
      [Http.connectionHeader]: 'keep-alive',
      ...this.appInfo.getAppHeaders(),
      ...request.headers,
    };
    request.headers = headers;
    const isJson = headers[Http.contentTypeHeader] === Http.jsonContent && !request.keepBytes;
    if (isJson && typeof request.body !== 'string') {
      request.body = JSON.stringify(request.body);
    }

    const answer = await Utils.timeout(
      this.requestTimeoutProvider(request.timeoutMilliseconds),
      this.http.fetch(request.url, { method: request.method, headers, body: request.body as BodyInit }),
    );
    const response: HttpResponse = { statusCode: answer.status, headers: {}, body: answer.body };
    answer.headers.forEach((value, name) => (response.headers[name] = value));

    const type = response.headers[Http.contentTypeHeader] ?? '';
    if (answer.status !== 204 && Http.textContentTypes.some((textual) => type.startsWith(textual))) {
      if (request.keepBytes) response.bytes = await new Response(answer.body).arrayBuffer();
      const text = response.bytes ? new TextDecoder().decode(response.bytes) : await answer.text();
      response.body = type.startsWith(Http.jsonContent) ? parsed(text) : text;
    }
    // A proxy's page, or the login page of a train's network, comes with status 200 in place of any answer, and
    // would make every list an empty one. Only a file that is fetched may be a page. 511 is the status for this.
    // An empty text, or a word, that a service calls HTML is its answer.
    const isPage = type.startsWith('text/html') && /^\s*</.test(String(response.body));
    const isFile = request.keepBytes && request.method === 'GET';
    if (answer.status < 400 && isPage && !isFile) response.statusCode = 511;
    if (response.statusCode >= 400) throw response;
    return response;
  }
}

/** The value, or the text itself when it is no JSON. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
