import { build } from './build.ts';
import { LOG } from './log.ts';
import { trustedTexts } from './trusted-types.ts';

/** The address of a file that ships with the page, past the cache: after an update, that still has the old file. */
const fresh = (address: string): string =>
  build.browser ? `${address}?cacheoverride=${Math.random()}` : address;

/** Reads a file that ships with the page; an empty text when it can't be read. */
export function readResource(path: string): Promise<string> {
  return new Promise((resolve) => {
    // Not `fetch`: it can't read "file:" addresses, and hosts may load the page from their package.
    const request = new XMLHttpRequest();
    request.open('GET', fresh(path));
    request.onloadend = () => resolve(request.status < 400 ? request.responseText : '');
    request.send();
  });
}

/** Loads one of the app's own scripts into the page. */
export function loadScript(address: string): Promise<void> {
  if (!address) {
    LOG.e('Utils', `loadScript() invalid argument: ${address}`);
    return Promise.reject(new Error('loadScript() needs an address'));
  }
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.onload = () => {
      LOG.d('Utils', `loadScript() loaded ${address}`);
      resolve();
    };
    script.onerror = (event) => {
      LOG.e('Utils', `loadScript() error loading script ${address}: ${event}`);
      script.remove();
      reject(new Error(`${address} was not loaded`));
    };
    script.src = scriptAddress(fresh(address));
    document.head.append(script);
  });
}

/** The address of one of the app's own scripts, in the form that the content policy lets run. */
export const scriptAddress = trustedTexts('createScriptURL', 'dravix-scripts', ownScript);

function ownScript(address: string): string {
  const { href } = new URL(address, document.baseURI);
  if (!href.startsWith(new URL('.', document.baseURI).href)) throw new Error(`${href} is not the app's`);
  return href;
}
