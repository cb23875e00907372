import { Device } from '../settings/device.fixture.ts';

/** A request whose answer the test decides. It completes as a browser's own: once, also when it is aborted. */
export class SentRequest {
  method = '';
  url = '';
  headers: Record<string, string> = {};
  body: unknown;
  timeout = 0;
  status = 0;
  statusText = '';
  responseText = '';
  onloadend: (() => void) | null = null;

  private readonly sent: SentRequest[];

  constructor(sent: SentRequest[]) {
    this.sent = sent;
  }

  open(method: string, url: string): void {
    Object.assign(this, { method, url: new URL(url).href });
  }
  setRequestHeader(name: string, value: string): void {
    this.headers[name.toLowerCase()] = value;
  }
  send(body: unknown): void {
    this.body = body;
    this.sent.push(this);
  }
  abort(): void {
    if (this.sent.includes(this)) this.answer(0);
  }

  answer(status: number, responseText = ''): void {
    const complete = this.onloadend;
    this.onloadend = null;
    Object.assign(this, { status, responseText });
    complete?.();
  }

  /** A short name for what the request asks for. */
  get name(): string {
    return typeof this.body === 'string' && this.url.endsWith('/JsonServlet')
      ? JSON.parse(this.body).method
      : `${this.method} ${this.url}`;
  }
}

/** The app's requests as a new page makes them, for the account "ann" on uc.test. */
export async function startClient(platform: Parameters<Device['start']>[0] = 'android') {
  const device = new Device();
  const app = await device.start(platform);
  const { slots } = await import('../../core/slots.ts');
  const { COMMS } = await import('./index.ts');
  const { SERVICES } = await import('../services/index.ts');
  const { operations } = await import('../services/operations.ts');
  const { USER } = await import('../user/index.ts');
  Object.assign((globalThis as unknown as { Quendar: object }).Quendar, { log: () => {} });
  Object.assign(globalThis, { location: new URL('https://uc.test/') });
  Object.assign(SERVICES, operations);
  const sent: SentRequest[] = [];
  Object.assign(slots.PLATFORM_PLUGIN!, {
    newRequest: () => new SentRequest(sent),
    setServerUriAndAuth: () => {},
  });
  COMMS.setServer('uc.test', 'ann', 'pw1');
  return { ...app, COMMS, SERVICES, USER, device, sent, slots };
}
