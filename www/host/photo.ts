import { convertDataURIToBinary } from '../app/core/text/bytes.ts';
import { ask, cancelOrOk, word } from './dialogs.ts';
import { files } from './files.ts';
import { answer, page } from './page.ts';

const PHOTO = 'photo.jpg';

/** Has the user choose a picture or, on a phone, take one. With `square`, it is drawn into a square. */
export async function takePhoto(source: string, size: number, square: 'true' | 'false'): Promise<void> {
  try {
    const file = await pickPicture(source === 'c');
    // Without a text, which would be shown as an error: the user knows that they have cancelled.
    if (!file) return tell(false, '');
    const dataUrl = await upright(file, size, square === 'true');
    files.set(PHOTO, new Blob([convertDataURIToBinary(dataUrl)], { type: 'image/jpeg' }));
    tell(true, PHOTO, dataUrl);
  } catch {
    tell(false, word('NotImage'));
  }
}

function tell(...photo: [taken: boolean, nameOrError: string, dataUrl?: string]): void {
  answer(() => page.kivo.photoCallback(...photo));
}

async function pickPicture(fromCamera: boolean): Promise<File | undefined> {
  // A browser opens the picker only during a gesture of the user. If the app had to ask for a permission first, that
  // gesture is over, and a dialog brings a new one.
  if (!navigator.userActivation.isActive) {
    const title = word(fromCamera ? 'TakePhotoMob' : 'SelectPhoto');
    if ((await ask(title, '', cancelOrOk())) !== 1) return undefined;
  }
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = 'image/*';
  if (fromCamera) input.capture = 'user';
  input.hidden = true;
  // In the page, so that the browser doesn't discard the element before the answer has come.
  document.body.append(input);
  return new Promise((resolve) => {
    const done = () => {
      input.remove();
      resolve(input.files?.[0]);
    };
    input.onchange = done;
    input.oncancel = done;
    input.click();
  });
}

/** The picture as a JPEG data address. An image element turns photos upright by itself, and can read drawings too. */
async function upright(file: File, size: number, square: boolean): Promise<string> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    await image.decode();
    const { cut, width, height } = fit(image.naturalWidth, image.naturalHeight, size, square);
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    const context = canvas.getContext('2d')!;
    // JPEG has no transparency.
    context.fillStyle = 'white';
    context.fillRect(0, 0, width, height);
    context.imageSmoothingQuality = 'high';
    context.drawImage(image, ...cut, 0, 0, width, height);
    return canvas.toDataURL('image/jpeg', 0.9);
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

/** The part of the picture to use, and the size to draw it at. The longer side has at most `size` pixels. */
function fit(width: number, height: number, size: number, square: boolean) {
  const side = Math.min(width, height);
  const [cutWidth, cutHeight] = square ? [side, side] : [width, height];
  const scale = Math.min(1, size / Math.max(cutWidth, cutHeight));
  return {
    cut: [(width - cutWidth) / 2, (height - cutHeight) / 2, cutWidth, cutHeight] as const,
    width: Math.max(1, Math.round(cutWidth * scale)),
    height: Math.max(1, Math.round(cutHeight * scale)),
  };
}
