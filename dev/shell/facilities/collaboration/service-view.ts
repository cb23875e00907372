import { registerView } from '../layers.ts';

export type Handlers = Record<string, (event: Record<string, unknown>) => void>;

/** A native view of the service's SDK, played by one of the service's own pages. */
export class ServiceView {
  private readonly element = document.createElement('div');
  private frame: HTMLIFrameElement | undefined;
  private life = new AbortController();

  constructor(name: string, onRemoved?: () => void) {
    registerView(name, {
      element: this.element,
      onRemoved: () => {
        this.close();
        onRemoved?.();
      },
    });
  }

  get isOpen(): boolean {
    return this.frame !== undefined;
  }

  /** Takes the place of the page before. The handlers hear what the page tells. */
  open(address: string, opening: object, handlers: Handlers): void {
    this.close();
    const frame = (this.frame = document.createElement('iframe'));
    Object.assign(frame, {
      src: address,
      title: 'Native view',
      allow: 'camera; microphone; display-capture',
    });
    Object.assign(frame.style, { display: 'block', width: '100%', height: '100%', border: '0' });
    const hear = ({ source, data }: MessageEvent) => {
      if (source !== frame.contentWindow) return;
      if (data.type === 'ready') this.post({ ...opening, isNative: true });
      else handlers[data.type]?.(data.event);
    };
    addEventListener('message', hear, { signal: this.life.signal });
    this.element.append(frame);
  }

  post(message: object): void {
    this.frame?.contentWindow?.postMessage(message, new URL(this.frame.src).origin);
  }

  close(): void {
    this.life.abort();
    this.life = new AbortController();
    this.frame?.remove();
    this.frame = undefined;
  }
}
