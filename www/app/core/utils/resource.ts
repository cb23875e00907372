import { build } from '../build.ts';

/** Reads a file that ships with the page; an empty text when it can't be read. */
export function readResource(path: string): Promise<string> {
  return new Promise((resolve) => {
    // Not `fetch`: it can't read "file:" addresses, and hosts may load the page from their package.
    const request = new XMLHttpRequest();
    // Avoids the cache, which after an update still has the old file.
    request.open('GET', build.browser ? `${path}?cacheoverride=${Math.random()}` : path);
    request.onloadend = () => resolve(request.status < 400 ? request.responseText : '');
    request.send();
  });
}
