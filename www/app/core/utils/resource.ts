import { build } from '../build.ts';

/** Reads a file that ships with the page; an empty text when it can't be read. */
export function readResource(path: string): Promise<string> {
  return new Promise((resolve) => {
    // `fetch` knows no "file:" addresses, and hosts may load the page from their package.
    const request = new XMLHttpRequest();
    // Browsers would answer from their cache after an update.
    request.open('GET', build.browser ? `${path}?cacheoverride=${Math.random()}` : path);
    request.onloadend = () => resolve(request.status < 400 ? request.responseText : '');
    request.send();
  });
}
