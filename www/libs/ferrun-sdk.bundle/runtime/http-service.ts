import type { Token } from './authentication.ts';
import type { Http, HttpMethodRequest, HttpRequest, HttpResponse } from './http.ts';

interface TokenStore {
  getToken(): Promise<Token | undefined>;
  refresh(): Promise<Token | undefined>;
}

/** The authenticated transport: adds the stored token to each request, and tries once more with a new one. */
export class HttpService {
  http: Pick<Http, 'request'>;
  tokenStore: TokenStore;

  constructor({ http, tokenStore }: { http: Pick<Http, 'request'>; tokenStore: TokenStore }) {
    this.http = http;
    this.tokenStore = tokenStore;
  }

  get = ({ url, headers, body }: HttpMethodRequest) => this.request({ method: 'GET', url, headers, body });
  post = ({ url, headers, body }: HttpMethodRequest) => this.request({ method: 'POST', url, headers, body });
  put = ({ url, headers, body }: HttpMethodRequest) => this.request({ method: 'PUT', url, headers, body });
  delete = ({ url, headers, body }: HttpMethodRequest) =>
    this.request({ method: 'DELETE', url, headers, body });

  async request(request: HttpRequest): Promise<HttpResponse> {
    // A token that the caller has set is not replaced.
    if (request.headers?.authorization) return this.http.request(request);
    const sent = await this.tokenStore.getToken();
    authorize(request, sent);
    try {
      return await this.http.request(request);
    } catch (failure) {
      if ((failure as Partial<HttpResponse>)?.statusCode !== 401) throw failure;
    }
    // In the meantime, another call or window may have renewed the token.
    const stored = await this.tokenStore.getToken();
    const isNew = stored && stored.access_token !== sent?.access_token;
    authorize(request, isNew ? stored : await this.tokenStore.refresh());
    return this.http.request(request);
  }
}

function authorize(request: HttpRequest, token?: Token): void {
  if (token) request.headers = { ...request.headers, authorization: `Bearer ${token.access_token}` };
}
