import { html } from 'lit/html.js';
import { provide, shell, type Facility } from '../shell.ts';
import { ADD, controls, REMOVE, RESIZE, SHOW } from './layers.ts';

const FRAME_MS = 100;

/** The members that the softphone's native part calls. */
interface App {
  kivo: { app: { sendBroadcastMessage(message: object): void } };
}

let layer: { video: HTMLVideoElement; painter: ReturnType<typeof setInterval> } | undefined;
let isAtEar = false;

/** A phone's layer for video, and the sensor that switches the screen off at the ear. */
export const callScreen: Facility = {
  name: 'Call screen',
  install() {
    controls.set('views', controlVideo);
    provide('zamPlugin', { setProximityMonitoring: (on: boolean) => (isAtEar = on) });
    shell.hands.callScreen = { isWatchingEar: () => isAtEar };
  },
  panel: () => html`<p>The screen ${isAtEar ? 'goes dark at the ear' : 'stays on'}.</p>`,
};

function controlVideo(command: number, values: number[]): void {
  if (command === ADD) layer ??= makeLayer();
  if (!layer) return;
  const { video, painter } = layer;
  if (command === ADD || command === RESIZE) {
    const [left, top, width, height] = values.map((fraction) => `${100 * fraction}%`);
    Object.assign(video.style, { left, top, width, height });
  } else if (command === SHOW) {
    video.hidden = !values[0];
  } else if (command === REMOVE) {
    clearInterval(painter);
    video.remove();
    layer = undefined;
  }
}

/** A layer with a moving test picture. */
function makeLayer(): NonNullable<typeof layer> {
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d')!;
  const painter = setInterval(() => {
    const bar = canvas.width / 6;
    for (let index = 0; index < 6; index++) {
      pen.fillStyle = `hsl(${index * 60 + Date.now() / 50} 55% 55%)`;
      pen.fillRect(index * bar, 0, bar, canvas.height);
    }
  }, FRAME_MS);

  const video = document.createElement('video');
  Object.assign(video, {
    id: 'native-video',
    autoplay: true,
    muted: true,
    srcObject: canvas.captureStream(),
  });
  Object.assign(video.style, { position: 'fixed', zIndex: '1000', objectFit: 'cover' });
  video.addEventListener('click', () =>
    (globalThis as unknown as App).kivo.app.sendBroadcastMessage({ name: 'psp', type: 'pspVideoTapped' }),
  );
  document.body.append(video);
  return { video, painter };
}
