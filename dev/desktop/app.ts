import type { app as App } from '../shell/app.ts';
import { element } from './main-window.ts';

type Running = typeof App & EventTarget & { kivo: { app: { sendBroadcastMessage(message: object): void } } };

/** The window of the app in the frame. Each restart brings another one, so don't keep it. */
export const app = () => element<HTMLIFrameElement>('frame').contentWindow as unknown as Running;

export const tellApp = (name: string, more = {}): void =>
  app().kivo.app.sendBroadcastMessage({ name, ...more });
