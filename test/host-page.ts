import { bridge } from '../www/app/core/bridge/index.ts';
import { kivo } from '../www/app/core/kivo.ts';
import { namespace } from '../www/app/core/namespace.ts';
import { installBrowserHost } from '../www/host/index.ts';

// The least of an app that a host can carry: the bridge, and a note of what the host says unasked.
installBrowserHost();
Object.assign(kivo, namespace, bridge);

const heard: unknown[][] = [];
const hear =
  (name: string) =>
  (...values: unknown[]) =>
    heard.push([name, ...values]);
const entries = ['onStdLoad', '_onSize', '_onKivoResume', '_onKivoEnterBackground', '_onKivoEnterForeground'];
Object.assign(globalThis, { kivo, heard }, Object.fromEntries(entries.map((name) => [name, hear(name)])));
window.addEventListener('load', () => kivo.onModelLoaded());
