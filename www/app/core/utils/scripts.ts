import { build } from '../build.ts';
import { LOG } from '../log.ts';
import { trustedTexts } from '../trusted-types.ts';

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
    // Avoids the cache, which after an update still has the old script.
    const source = build.browser ? `${address}?cacheoverride=${Math.random()}` : address;
    script.src = scriptAddress(source);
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
