import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { launch } from 'puppeteer-core';
import { expect } from 'vitest';
import type { OtherBrowser } from '../tools/other-browsers.ts';
import { findProgram } from '../tools/programs.ts';
import { freePort } from './kamailio.ts';

interface Place {
  x: number;
  y: number;
}

/** What a person does in a browser, for every browser and by its own way of being driven. */
export interface Hands {
  open(address: string): Promise<unknown>;
  evaluate(expression: string): Promise<unknown>;
  type(text: string): Promise<unknown>;
  press(key: Key): Promise<unknown>;
  /** Presses the mouse at the first place, moves it over the others, and releases it at the last. */
  drag(...places: Place[]): Promise<unknown>;
  close(): Promise<unknown>;
}

/** The codes of keys in WebDriver. */
const keys = { Enter: '\uE007', Backspace: '\uE003', Escape: '\uE00C' };
type Key = keyof typeof keys;

const screen = { width: 1440, height: 900 };

/** Its microphone is a tone, it has no speaker, and it doesn't ask for permission. */
async function openFirefox(): Promise<Hands> {
  const browser = await launch({
    browser: 'firefox',
    executablePath: findProgram('firefox-esr')!,
    defaultViewport: screen,
    timeout: 120_000,
    extraPrefsFirefox: {
      'media.navigator.permission.disabled': true,
      'media.navigator.streams.fake': true,
      'media.cubeb.force_null_context': true,
      'media.autoplay.default': 0,
    },
  });
  const page = await browser.newPage();
  return {
    open: (address) => page.goto(address, { timeout: 120_000 }),
    evaluate: (expression) => page.evaluate(expression),
    type: (text) => page.keyboard.type(text),
    press: (key) => page.keyboard.press(key),
    async drag(first, ...others) {
      // In one request, as the press would otherwise be a long one on a busy machine.
      if (others.length === 0) return page.mouse.click(first!.x, first!.y);
      await page.mouse.move(first!.x, first!.y);
      await page.mouse.down();
      for (const { x, y } of others) await page.mouse.move(x, y);
      await page.mouse.up();
    },
    close: () => browser.close(),
  };
}

/** Safari's engine in a plain window on an invisible screen. */
async function openWebKit(): Promise<Hands> {
  // The screen ends with its last window.
  const display = spawn('Xvfb', [
    '-terminate',
    '-displayfd',
    '1',
    '-screen',
    '0',
    `${screen.width}x${screen.height}x24`,
  ]);
  const [number] = await once(display.stdout, 'data');
  const port = await freePort();
  // All processes end when their input closes, also when the tests are interrupted.
  const driver = spawn(
    'dbus-run-session',
    ['sh', '-c', `WebKitWebDriver --port=${port} & read end; kill 0`],
    {
      detached: true,
      stdio: ['pipe', 'ignore', 'ignore'],
      // With this locale, the browser names a language that doesn't exist.
      env: { ...process.env, LC_ALL: 'C.UTF-8', NO_AT_BRIDGE: '1', DISPLAY: `:${String(number).trim()}` },
    },
  );

  async function ask(method: string, path: string, body?: object): Promise<unknown> {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: JSON.stringify(body) });
    const { value } = (await answer.json()) as { value: unknown };
    if (!answer.ok) throw new Error(JSON.stringify(value));
    return value;
  }
  await expect.poll(() => ask('GET', '/status').catch(() => undefined), { timeout: 60_000 }).toBeTruthy();
  const { sessionId } = (await ask('POST', '/session', { capabilities: {} })) as { sessionId: string };
  const session = `/session/${sessionId}`;
  const act = (id: string, type: string, actions: object[]) =>
    ask('POST', `${session}/actions`, { actions: [{ id, type, actions }] });
  const press = (values: string[]) =>
    act(
      'keyboard',
      'key',
      values.flatMap((value) => ['keyDown', 'keyUp'].map((type) => ({ type, value }))),
    );
  await ask('POST', `${session}/window/rect`, { x: 0, y: 0, ...screen });
  return {
    open: (url) => ask('POST', `${session}/url`, { url }),
    evaluate: (expression) =>
      ask('POST', `${session}/execute/sync`, { script: `return ${expression}`, args: [] }),
    type: (text) => press([...text]),
    press: (key) => press([keys[key]]),
    drag(first, ...others) {
      const move = (place?: Place) => ({ type: 'pointerMove', duration: 0, ...place });
      const [down, up] = ['pointerDown', 'pointerUp'].map((type) => ({ type, button: 0 }));
      return act('mouse', 'pointer', [move(first), down!, ...others.map(move), up!]);
    },
    async close() {
      driver.stdin!.end();
      await once(driver, 'exit');
    },
  };
}

export const openBrowser = (name: OtherBrowser): Promise<Hands> =>
  name === 'Firefox' ? openFirefox() : openWebKit();
