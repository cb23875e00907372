/** The browser takes four bytes for each to paint a picture: a file of some kilobytes could need gigabytes. */
const most = 100_000_000;

export const hasTooManyPixels = ({ naturalWidth, naturalHeight }: HTMLImageElement): boolean =>
  naturalWidth * naturalHeight > most;

/** Holds a picture back until its size is known. One that is too large gives way to its words. */
export function holdBack(picture: HTMLImageElement): void {
  picture.style.visibility = 'hidden';
  picture.addEventListener('load', () => {
    if (hasTooManyPixels(picture)) picture.replaceWith(picture.alt);
    else picture.style.visibility = '';
  });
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
