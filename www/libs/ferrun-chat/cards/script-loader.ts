import { trustedTexts } from '../../../app/core/trusted-types.ts';

interface Script {
  name: string;
  /** From the build's settings, never from a message. */
  src: string;
  integrity: string;
}

const loads = new Map<string, Promise<void>>();
/** The page's content policy says from where scripts may come. */
const trustedAddress = trustedTexts('createScriptURL', 'dravix-scripts');

/** Runs a script once, however many ask for it. After a failure the next one who asks tries again. */
export function load(script: Script): Promise<void> {
  if (!loads.has(script.name)) {
    const loading = insert(script);
    loads.set(script.name, loading);
    loading.catch(() => loads.delete(script.name));
  }
  return loads.get(script.name)!;
}

function insert({ name, src, integrity }: Script): Promise<void> {
  return new Promise((resolve, reject) => {
    const element = document.createElement('script');
    element.addEventListener('load', () => resolve());
    element.addEventListener('error', () => {
      element.remove();
      reject(new Error(`The script "${name}" was not loaded`));
    });
    // Browsers can't check a file from the device. It is the app's own.
    if (new URL(src, document.baseURI).protocol !== 'file:')
      Object.assign(element, { integrity, crossOrigin: 'anonymous' });
    element.src = trustedAddress(src);
    document.head.append(element);
  });
}
