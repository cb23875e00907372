/** The browser takes four bytes for each to paint a picture: a file of some kilobytes could need gigabytes. */
const most = 100_000_000;

const pixelsOf = ({ naturalWidth, naturalHeight }: HTMLImageElement): number => naturalWidth * naturalHeight;

const hasTooManyPixels = (picture: HTMLImageElement): boolean => pixelsOf(picture) > most;

/** By message, the pixels that each of its elements has been allowed to paint. */
const painted = new WeakMap<Element, Map<Element, number>>();

/** Whether a message may show this one too: all its pictures together have no more pixels than one may have. */
export function fitsMessage(picture: HTMLImageElement, element: Element = picture): boolean {
  const message = element.closest('chat-item') ?? element;
  const shown = painted.get(message) ?? new Map<Element, number>();
  painted.set(message, shown);
  shown.delete(element);
  for (const other of shown.keys()) if (!message.contains(other)) shown.delete(other);
  const sum = [...shown.values()].reduce((before, pixels) => before + pixels, pixelsOf(picture));
  if (sum > most) return false;
  shown.set(element, pixelsOf(picture));
  return true;
}

/** For a picture that has just got its address. One that the page has shown before stays: its size is known at once. */
export function hideUntilKnown(picture: HTMLImageElement): void {
  const isKnown = picture.complete && picture.naturalWidth > 0;
  picture.style.visibility = isKnown && !hasTooManyPixels(picture) ? '' : 'hidden';
}

/** For a picture that has loaded. */
export function showUnlessTooLarge(picture: HTMLImageElement, giveWay: () => void): void {
  if (hasTooManyPixels(picture)) giveWay();
  else picture.style.visibility = '';
}

/** Holds a picture back until its size is known. One that is too large gives way, by itself to its words. */
export function holdBack(picture: HTMLImageElement, giveWay = () => picture.replaceWith(picture.alt)): void {
  hideUntilKnown(picture);
  picture.addEventListener('load', () => showUnlessTooLarge(picture, giveWay));
}

/** The same for one in a message. It waits for its turn even where its size is known at once. */
export function holdBackInMessage(picture: HTMLImageElement): void {
  const { style } = picture;
  style.visibility = 'hidden';
  picture.addEventListener('load', () => {
    if (fitsMessage(picture)) style.visibility = '';
    else picture.replaceWith(picture.alt);
  });
}

/** The same for an element's background, which can't tell its size. */
export function holdBackground(element: HTMLElement): void {
  const { style } = element;
  const { backgroundImage } = style;
  const [, address] = /^url\("(.*)"\)$/s.exec(backgroundImage) ?? [];
  if (!address) return;
  style.backgroundImage = 'none';
  const picture = new Image();
  picture.addEventListener('load', () => {
    if (fitsMessage(picture, element)) style.backgroundImage = backgroundImage;
  });
  picture.src = address;
}
