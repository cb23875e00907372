/** The browser takes four bytes for each to paint a picture: a file of some kilobytes could need gigabytes. */
const most = 100_000_000;

export const hasTooManyPixels = ({ naturalWidth, naturalHeight }: HTMLImageElement): boolean =>
  naturalWidth * naturalHeight > most;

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

/** The same for an element's background, which can't tell its size. */
export function holdBackground({ style }: HTMLElement): void {
  const { backgroundImage } = style;
  const [, address] = /^url\("(.*)"\)$/s.exec(backgroundImage) ?? [];
  if (!address) return;
  style.backgroundImage = 'none';
  const picture = new Image();
  picture.addEventListener('load', () => {
    if (!hasTooManyPixels(picture)) style.backgroundImage = backgroundImage;
  });
  picture.src = address;
}
