import { convertDataURIToBinary } from '../app/core/text/bytes.ts';
import { ask, cancelOrOk, word } from './dialogs.ts';
import { files } from './files.ts';
import { answer, page } from './page.ts';

const PHOTO = 'photo.jpg';

/**
 * The user picks the picture, or takes it where the device is a phone. The app's flag asks for a square one:
 * it then draws the picture into a square as it is.
 */
export async function takePhoto(source: string, size: number, square: 'true' | 'false'): Promise<void> {
  try {
    const file = await pickPicture(source === 'c');
    // The text would be shown as an error, and the user knows that they cancelled.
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
  // A browser opens the picker only while the user is doing something. When the app had to ask for a permission
  // first, that is over, and nothing would happen.
  if (!navigator.userActivation.isActive) {
    const title = word(fromCamera ? 'TakePhotoMob' : 'SelectPhoto');
    if ((await ask(title, '', cancelOrOk())) !== 1) return undefined;
  }
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = 'image/*';
  if (fromCamera) input.capture = 'user';
  input.hidden = true;
  // On the page nothing collects it before the answer has come.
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

/** The picture as a JPEG data URL. An image element turns photos by itself, and it knows drawings too. */
async function upright(file: File, size: number, square: boolean): Promise<string> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    await image.decode();
    const { cut, width, height } = fit(image.naturalWidth, image.naturalHeight, size, square);
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    const context = canvas.getContext('2d')!;
    // JPEG knows no transparency.
    context.fillStyle = 'white';
    context.fillRect(0, 0, width, height);
    context.imageSmoothingQuality = 'high';
    context.drawImage(image, ...cut, 0, 0, width, height);
    return canvas.toDataURL('image/jpeg', 0.9);
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

/** What to cut out, and the size to draw it at: the longer side is `size` at most. */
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
