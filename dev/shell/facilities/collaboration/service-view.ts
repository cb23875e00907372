import { build } from '../../../../www/app/core/build.ts';
import { registerView } from '../layers.ts';

type Handlers = Record<string, (event: Record<string, unknown>) => void>;

/** A native view of the service's SDK, played by one of the service's own web pages. */
export class ServiceView {
  /** Sends the page its data again, once it is listening. */
  update = (): void => {};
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

  /** Opens a page in place of the last one. The handlers get the page's messages. */
  open(address: string, opening: () => object, handlers: Handlers): void {
    // An iPhone's part adds its views by itself.
    if (build.ios) Object.assign(this.element.style, { visibility: '', display: '' });
    this.close();
    const frame = (this.frame = document.createElement('iframe'));
    Object.assign(frame, {
      src: address,
      title: 'Native view',
      allow: 'camera; microphone; display-capture; autoplay',
    });
    Object.assign(frame.style, { display: 'block', width: '100%', height: '100%', border: '0' });
    const hear = ({ source, data }: MessageEvent) => {
      if (source !== frame.contentWindow) return;
      if (data.type !== 'ready') return handlers[data.type]?.(data.event);
      this.update = () => frame.contentWindow?.postMessage(opening(), new URL(address).origin);
      this.update();
    };
    addEventListener('message', hear, { signal: this.life.signal });
    this.element.append(frame);
  }

  close(): void {
    this.life.abort();
    this.life = new AbortController();
    this.frame?.remove();
    this.frame = undefined;
  }
}
