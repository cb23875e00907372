/**
 * The most pixels that a picture may have. Painting takes four bytes for each, so a file of some kilobytes could need
 * gigabytes.
 */
const most = 100_000_000;

const pixelsOf = ({ naturalWidth, naturalHeight }: HTMLImageElement): number => naturalWidth * naturalHeight;

const hasTooManyPixels = (picture: HTMLImageElement): boolean => pixelsOf(picture) > most;

/** For each message, the pixels of its elements that are shown. */
const painted = new WeakMap<Element, Map<Element, number>>();

/**
 * Whether a message has room for this picture, too. All its pictures together may have as many pixels as a single one.
 */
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

/** Call this when the picture has loaded. */
export function showUnlessTooLarge(picture: HTMLImageElement, giveWay: () => void): void {
  if (hasTooManyPixels(picture)) giveWay();
  else picture.style.visibility = '';
}

/**
 * Hides a picture until its size is known. If it is too large, `giveWay` replaces it, by default with its alternative
 * text.
 */
export function holdBack(picture: HTMLImageElement, giveWay = () => picture.replaceWith(picture.alt)): void {
  hideUntilKnown(picture);
  picture.addEventListener('load', () => showUnlessTooLarge(picture, giveWay));
}

/** For pictures in a message: hidden until its pixel budget is checked, even when cached. */
export function holdBackInMessage(picture: HTMLImageElement): void {
  const { style } = picture;
  style.visibility = 'hidden';
  picture.addEventListener('load', () => {
    if (fitsMessage(picture)) style.visibility = '';
    else picture.replaceWith(picture.alt);
  });
}

/** The same for a background picture. It is loaded separately, as an element doesn't tell its background's size. */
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
