import { build } from '../core/build.ts';
import { Deferred } from '../core/deferred.ts';
import { ce } from '../core/dom/elements.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { format } from '../core/namespace.ts';
import { slots } from '../core/slots.ts';
import { DialogUtils } from '../widgets/dialogs/dialog-utils.ts';

const TAG = 'Photo';

/** Sizes in pixels: the one asked of a native shell, and the sides of the squares made of a photo and of a drawing. */
const [NATIVE_SIDE, PHOTO_SIDE, DRAWING_SIDE] = [640, 128, 300];

/** An error that is shown to the user. All others mean that the user has cancelled. */
class Trouble extends Error {
  readonly title: string;

  constructor(text: string, title = Locale.S.ErrorMsg) {
    super(text);
    this.title = title;
  }
}

let pending: Deferred<string> | undefined;

/** Pictures for people and channels: small square JPEGs, as data addresses. A newer request refuses the older one. */
export const PHOTO = {
  take: (raw = false): Promise<string> => begin(() => obtain('camera', raw)),
  select: (raw = false): Promise<string> => begin(() => obtain('library', raw)),
  deletePhoto: (): Promise<string> => begin(async () => ''),
};

function begin(work: () => Promise<string>): Promise<string> {
  pending?.reject(new Error('Another picture was asked for'));
  const outcome = (pending = new Deferred<string>());
  work().then(
    (picture) => outcome.resolve(picture),
    (error: unknown) => {
      if (error instanceof Trouble) DialogUtils.showToast(error.message, error.title);
      outcome.reject(error);
    },
  );
  return outcome.promise;
}

type Source = 'camera' | 'library';

async function obtain(source: Source, raw: boolean): Promise<string> {
  LOG.d(TAG, `photo(${source === 'library'}, ${raw})`);
  await askPermission(source);
  if (build.android || build.ios || build.osx) {
    const [isTaken, message, data] = await askShell(source);
    if (!isTaken) throw message ? new Trouble(message) : new Error('No photo was taken');
    return raw ? (message ?? '') : square(addressOf(data));
  }
  if (source === 'library') return squareFile(await chooseFile());
  if (!slots.TAKE_PHOTO) throw new Error('WARNING! - taking photo unsupported on current platform!');
  const data = await slots.TAKE_PHOTO.run().catch(({ message }: Error) =>
    Promise.reject(new Trouble(message)),
  );
  return square(addressOf(data));
}

async function askPermission(source: Source): Promise<void> {
  const plugin = slots.PLATFORM_PLUGIN;
  const isCamera = source === 'camera';
  if (!plugin || (await (isCamera ? plugin.hasCameraPermission() : plugin.hasStoragePermissions()))) return;
  const { GivePermissionInSettings, Camera, Storage, PermissionRequired } = Locale.S;
  throw new Trouble(format(GivePermissionInSettings, isCamera ? Camera : Storage), PermissionRequired);
}

function askShell(source: Source): Promise<[isTaken: boolean, message?: string, data?: string]> {
  return new Promise((resolve) => {
    kivo.takePhoto(source === 'camera' ? 'c' : 'p', NATIVE_SIDE, (...answer) => resolve(answer), true);
  });
}

/**
 * Gives the address of the picture that a shell hands over. A drawing comes as markup: as a picture it can run no
 * scripts.
 */
function addressOf(data = ''): string {
  LOG.d(TAG, `A picture of ${data.length} characters`);
  if (!data.startsWith('data:image')) throw new Trouble(Locale.S.NotImage);
  const payload = data.slice(data.indexOf(';base64,') + ';base64,'.length);
  if (!payload.startsWith('SVG-STRING')) return `data:image/jpeg;base64,${payload}`;
  return `data:image/svg+xml;utf8,${encodeURIComponent(payload.slice(payload.search(/<\s*svg/i)))}`;
}

function chooseFile(): Promise<File> {
  const input = Object.assign(ce('input', '', '', document.body), {
    type: 'file',
    accept: 'image/*',
    hidden: true,
  });
  return new Promise<File>((resolve, reject) => {
    input.onchange = input.oncancel = () =>
      input.files?.[0] ? resolve(input.files[0]) : reject(new Error('No file was chosen'));
    input.click();
  }).finally(() => input.remove());
}

async function squareFile(file: File): Promise<string> {
  if (!file.type.startsWith('image')) throw new Trouble(Locale.S.NotImage);
  const address = URL.createObjectURL(file);
  return square(address, file.type === 'image/svg+xml').finally(() => URL.revokeObjectURL(address));
}

/** The browser has turned a photo upright by the time it is decoded. */
async function square(
  address: string,
  isDrawing = address.startsWith('data:image/svg+xml;'),
): Promise<string> {
  const picture = Object.assign(new Image(), { src: address });
  await picture.decode().catch(() => Promise.reject(new Trouble(Locale.S.NotImage)));
  const side = isDrawing ? DRAWING_SIDE : PHOTO_SIDE;
  const canvas = Object.assign(ce('canvas'), { width: side, height: side });
  const context = Object.assign(canvas.getContext('2d')!, {
    fillStyle: 'white',
    imageSmoothingQuality: 'high',
  });
  context.fillRect(0, 0, side, side);

  const { naturalWidth: width, naturalHeight: height } = picture;
  const edge = Math.min(width, height);
  const isNearlySquare = Math.abs(Math.round(height / 10) - Math.round(width / 10)) <= 1;
  if (isNearlySquare || !edge) context.drawImage(picture, 0, 0, side, side);
  else context.drawImage(picture, (width - edge) / 2, (height - edge) / 2, edge, edge, 0, 0, side, side);
  return canvas.toDataURL('image/jpeg');
}
