import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { startHostServer } from './host-server.ts';
import { stopClock } from './page-time.ts';

// Set on the window by `test/host-page.ts` and the host.
declare const ask: typeof import('../www/host/app.fixture.ts').ask;
declare const heard: typeof import('../www/host/app.fixture.ts').heard;
declare const Quendar: typeof import('../www/host/quendar.ts').quendar;
declare const zamPlugin: typeof import('../www/host/native-plugin.ts').nativePlugin;

const browser = useBrowser(
  ['--autoplay-policy=document-user-activation-required', '--use-fake-device-for-media-stream'],
  { whole: true },
);
let server: Awaited<ReturnType<typeof startHostServer>>;

beforeAll(async () => {
  server = await startHostServer();
});
afterAll(() => server.close());

async function open(): Promise<Page> {
  const page = await browser.newPage();
  await page.goto(server.url);
  return page;
}

test('sounds that the browser refuses start when the user first touches the page', async () => {
  const page = await browser.newPage();
  await page.addInitScript(() => {
    const sounds: HTMLAudioElement[] = [];
    class Watched extends Audio {
      constructor(file: string) {
        super(file);
        sounds.push(this);
      }
      override play() {
        const playing = super.play();
        void Promise.allSettled([playing]).then(() => console.debug('play() has answered'));
        return playing;
      }
    }
    const header = [
      0x46464952, 16036, 0x45564157, 0x20746d66, 16, 65537, 8000, 16000, 1048578, 0x61746164, 16000,
    ];
    const second = new Uint8Array([
      ...new Uint8Array(new Uint32Array(header).buffer),
      ...new Uint8Array(16000),
    ]);
    const file = `data:audio/wav;base64,${btoa(String.fromCharCode(...second))}`;
    Object.assign(window, { sounds, Audio: Watched });
    // When the page loads, as a script of the test would count as a gesture.
    window.addEventListener('load', () => {
      Quendar.playSound(1, file, 'audio/wav', 40, true, 0);
      Quendar.playSound(2, file, 'audio/wav', 100, true, 0);
      Quendar.stopSound(2);
      Quendar.playSound(3, file, 'audio/wav', 100, false, 0);
      Quendar.playSound(4, file, 'audio/wav', 100, false, 0);
    });
  });
  const sounds = () =>
    page.evaluate(() =>
      (window as unknown as { sounds: HTMLAudioElement[] }).sounds.map(({ played, paused }) =>
        played.length ? (paused ? 'played' : 'plays') : 'silent',
      ),
    );
  let answers = 0;
  page.on('console', (line) => line.text() === 'play() has answered' && answers++);
  await page.goto(server.url);
  await expect.poll(() => answers).toBe(4);
  expect(await sounds()).toEqual(['silent', 'silent', 'silent', 'silent']);
  await page.mouse.click(5, 5);
  await expect.poll(sounds, { timeout: 5000 }).toEqual(['plays', 'silent', 'silent', 'played']);
  await page.evaluate(() => Quendar.stopSound(1));
  expect((await sounds())[0]).toBe('played');
});

/** A photo of 40 by 20 pixels with red on the left. A phone that was held upright has marked it as turned. */
async function sidewaysPhoto(page: Page): Promise<Buffer> {
  const dataUrl = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 20 });
    const context = canvas.getContext('2d')!;
    for (const [x, colour] of ['red', 'blue'].entries()) {
      context.fillStyle = colour;
      context.fillRect(20 * x, 0, 20, 20);
    }
    return canvas.toDataURL('image/jpeg', 1);
  });
  const jpeg = Buffer.from(dataUrl.split(',')[1]!, 'base64');
  const orientation = Buffer.from(
    'ffe10022457869660000' + '4d4d002a00000008' + '0001' + '011200030000000100060000' + '00000000',
    'hex',
  );
  return Buffer.concat([jpeg.subarray(0, 2), orientation, jpeg.subarray(2)]);
}

test('the question for notices follows a gesture that browsers take for one', async () => {
  const page = await browser.newPage();
  await page.addInitScript(() => {
    const { userActivation } = navigator;
    Object.defineProperty(Notification, 'permission', { value: 'default' });
    Notification.requestPermission = async () => (console.log(userActivation.isActive), 'default');
    // When the page loads, as a script of the test would count as a gesture.
    window.addEventListener('load', () => zamPlugin.makeNotification('chat', 1, 'Anna', 'Hello', '{}'));
  });
  const asked = page.waitForEvent('console', (message) => /^(true|false)$/.test(message.text()));
  await page.goto(server.url);
  for (const key of ['Escape', 'a']) await page.keyboard.press(key);
  expect((await asked).text()).toBe('true');
});

test('photos come upright, scaled, and square when asked; a cancelled one lets the next through', async () => {
  const page = await open();
  const photo = { name: 'a.jpg', mimeType: 'image/jpeg', buffer: await sidewaysPhoto(page) };
  const take = (flag?: boolean) =>
    page.evaluate(async (square) => {
      const [taken, text, dataUrl] = await ask('photoCallback', () =>
        Quendar.takePhoto('p', 20, square ? 'true' : 'false'),
      );
      if (!dataUrl) return [taken, text];
      const image = new Image();
      image.src = dataUrl as string;
      await image.decode();
      const { width, height } = image;
      const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
      context.drawImage(image, 0, 0);
      const colours = [1, height - 2].map((y) =>
        context.getImageData(4, y, 1, 1).data[0]! > 128 ? 'red' : 'blue',
      );
      return [taken, text, width, height, ...colours];
    }, flag);
  const answer = async (file?: typeof photo, square?: boolean) => {
    const picker = page.waitForEvent('filechooser');
    const taken = take(square);
    const chooser = await picker;
    if (file) await chooser.setFiles(file);
    else await chooser.element().dispatchEvent('cancel');
    return taken;
  };
  expect(await answer()).toEqual([false, '']);
  expect(await answer(photo)).toEqual([true, 'photo.jpg', 10, 20, 'red', 'blue']);
  expect(await answer(photo, true)).toEqual([true, 'photo.jpg', 20, 20, 'red', 'blue']);
  expect(await answer({ ...photo, buffer: Buffer.from('text') })).toEqual([
    false,
    expect.stringMatching(/\w/),
  ]);
  expect(await page.locator('input').count()).toBe(0);

  // If the click on "take a photo" was too long ago, the picker needs another one.
  await page.evaluate(() =>
    Object.defineProperty(navigator, 'userActivation', { value: { isActive: false } }),
  );
  const refused = take();
  await page.getByRole('alertdialog').waitFor();
  await page.keyboard.press('Escape');
  expect(await refused).toEqual([false, '']);
  const late = take();
  const picker = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'OK' }).click();
  await (await picker).setFiles(photo);
  expect((await late)[0]).toBe(true);
});

test('dialogs tell which button was chosen, if any', async () => {
  const page = await open();
  const choose = async (title: string, dialog: () => void, act: () => Promise<void>) => {
    const answer = page.evaluate(`ask('alertCallbackFunc', ${dialog})`);
    await page.getByRole('alertdialog', { name: title }).waitFor();
    await act();
    const [button] = (await answer) as [number];
    expect(await page.getByRole('alertdialog').count()).toBe(0);
    return button;
  };
  const press = (key: string) => () => page.keyboard.press(key);
  const click = (name: string) => () => page.getByRole('button', { name }).click();

  const save = () => Quendar.multiAlert('Save <b>it</b>?', 'Now', 'Yes', 'No', 'Later');
  expect(await choose('Save <b>it</b>?', save, click('No'))).toBe(1);
  expect(await choose('Save <b>it</b>?', save, press('Escape'))).toBe(-1);
  expect(await choose('Go on?', () => Quendar.timedAlert('Go on?', '', 0), press('Enter'))).toBe(1);
  expect(await choose('Go on?', () => Quendar.timedAlert('Go on?', '', 0), click('Cancel'))).toBe(0);
  expect(await choose('Done', () => Quendar.nativeAlert('Done', ''), press('Enter'))).toBe(0);

  await page.clock.install();
  await stopClock(page);
  const pass = () => page.clock.runFor(500);
  expect(await choose('There?', () => Quendar.timedAlert('There?', '', 500), pass)).toBe(-1);
});

test('a notice leads to its conversation and goes when the app takes it back', async () => {
  const page = await browser.newPage({ permissions: ['notifications'] });
  await page.goto(server.url);
  const seen = await page.evaluate(() => {
    const notices: Notification[] = [];
    // Records closed notices directly, as the browser may take half a minute to report them.
    class Watched extends Notification {
      constructor(title: string, options: NotificationOptions) {
        super(title, options);
        notices.push(this);
        heard.push(['shown', title, this.body]);
      }
      override close() {
        super.close();
        heard.push(['closed', this.title]);
      }
    }
    Object.assign(window, { Notification: Watched });

    const before = heard.length;
    const { makeNotification, clearNotification } = zamPlugin;
    const stream = JSON.stringify({ convId: 'a-1', conversationId: '', isStream: true });
    makeNotification('FerrunStream', 7, 'Anna', 'while the user looks', stream);
    document.hasFocus = () => false;
    makeNotification('FerrunStream', 7, 'Anna', 'Hello', stream);
    makeNotification('voicemail', 2002, '', 'Dravix', '{}');
    makeNotification('incoming', 31, '', 'Ben', '{}');
    notices[0]!.dispatchEvent(new Event('click'));
    clearNotification('voicemail', 2002);
    clearNotification('incoming', NaN);
    return heard.slice(before);
  });
  expect(seen).toEqual([
    ['shown', 'Anna', 'Hello'],
    ['shown', 'Dravix', ''],
    ['shown', 'Ben', ''],
    ['closed', 'Anna'],
    ['app._onLocalNotifAction', { type: 'FerrunStream', convId: 'a-1', isStream: true }],
    ['closed', 'Dravix'],
    ['closed', 'Ben'],
  ]);
});

test('permissions are asked for once, and the address book is refused', async () => {
  const page = await browser.newPage({ permissions: ['microphone', 'geolocation'] });
  await page.goto(server.url);
  const request = (...names: string[]) =>
    page.evaluate(async (list) => {
      const permissions = list.map((name) => `android.permission.${name}`);
      const before = zamPlugin.hasPermissions(permissions);
      const answer = await ask('permissionsCallback', () =>
        zamPlugin.requestUserPermissions(permissions, 801),
      );
      return [before, answer, zamPlugin.hasPermissions(permissions)];
    }, names);
  expect(await request('RECORD_AUDIO', 'READ_PHONE_STATE')).toEqual([true, [801, [true, true]], true]);
  expect(await request('CAMERA', 'WRITE_EXTERNAL_STORAGE')).toEqual([false, [801, [false, true]], false]);
  expect(await request('READ_CONTACTS')).toEqual([false, [801, [false]], false]);
});
