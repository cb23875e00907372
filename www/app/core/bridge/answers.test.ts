import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { kivo } from '../kivo.ts';
import { namespace } from '../namespace.ts';
import { bridge } from './index.ts';
import { qd$ } from './promises.ts';
import type { QdSendFiles, Quendar } from './shell.ts';

/** A shell that works on several requests at once: each takes its own time, so answers come late and in mixed order. */
class LateShell implements Partial<Quendar> {
  readonly files = new Map<string, string>();
  readonly failures: unknown[] = [];
  diskFails = false;

  later(ms: number, answer: () => void): void {
    setTimeout(() => {
      try {
        answer();
      } catch (error) {
        this.failures.push(error);
      }
    }, ms);
  }

  getText(name: string, area: string): void {
    if (this.diskFails) throw new Error('The disk fails');
    this.later(name.includes('slow') ? 20 : 1, () => kivo.getTextCallback(this.files.get(`${area}/${name}`)));
  }
  setText(name: string, text: string, area: string): void {
    if (this.diskFails) throw new Error('The disk fails');
    const fits = text.length < 100;
    this.later(text.includes('slow') ? 20 : 1, () => {
      if (fits) this.files.set(`${area}/${name}`, text);
      kivo.setTextCallback(fits);
    });
  }

  getImageData(id: number, delay: unknown, picture: unknown): void {
    this.later(Number(delay), () => kivo.getImageDataCallback(id, kivo.GETIMAGE_DATA, false, picture));
  }
  download(id: number, url: string): void {
    this.later(url.length, () => kivo.fileDownloadCallback(id, url, '', 5, 10, true));
    this.later(20 + url.length, () => kivo.fileDownloadCallback(id, url, '', 10, 10, false));
  }
  /** Asks only once, and gives the answer to all who wait. */
  getNetworkStatus(): void {
    const state = this.networkState++;
    this.later(5, () => kivo.cbNetworkStatus(state, 'wifi'));
  }
  networkState = 1;
}

/** Has room for one upload, and sends what it holds when told to. */
class UploadShell implements QdSendFiles {
  readonly received: string[] = [];
  private parts: string[] = [];
  private readonly shell: LateShell;

  constructor(shell: LateShell) {
    this.shell = shell;
  }

  start(url: string): void {
    this.parts = [url];
  }
  addText(header: string, value: string): void {
    this.parts.push(`${header}=${value}`);
  }
  addFile = this.addText;
  addBase64 = this.addText;
  addAsset = this.addText;
  setHeader = this.addText;
  send(): void {
    const refused = this.parts[0] === 'refused';
    this.shell.later(5, () => kivo.sendFiles.progress(this.parts.length, 3));
    this.shell.later(10, () => {
      if (!refused) this.received.push(this.parts.join(' '));
      kivo.sendFiles.callback(!refused);
    });
  }
  sendRaw = this.send;
  cancel(): void {}
}

let shell: LateShell;

beforeEach(() => {
  shell = new LateShell();
  Object.assign(kivo, namespace, bridge);
  Object.assign(globalThis, { Quendar: shell, QdSendFiles: new UploadShell(shell) });
});

describe('text files', () => {
  test('each reader gets its own file, however long the others take', async () => {
    shell.files
      .set('_internal/slow.txt', 'slow')
      .set('_internal/fast.txt', 'fast')
      .set('temp/x', 'temporary');
    const temporary = new Promise((resolve) => kivo.loadTextFile('x', resolve, 'tmp'));
    const texts = ['slow.txt', 'fast.txt', 'missing.txt'].map((name) => qd$.loadTextFile(name));
    expect(await Promise.all([...texts, temporary])).toEqual(['slow', 'fast', '', 'temporary']);
  });

  test('saves in a row all settle, and the last text stands', async () => {
    const saves = [{ text: 'slow' }, 'second', 'too long'.repeat(20), 'last'].map((data) =>
      qd$.saveTextFile('settings.txt', data),
    );
    const outcomes = (await Promise.allSettled(saves)).map(({ status }) => status);
    expect(outcomes).toEqual(['fulfilled', 'fulfilled', 'rejected', 'fulfilled']);
    expect(await qd$.loadTextFile('settings.txt')).toBe('last');
  });

  test('a callback that throws, or asks again, holds up nobody', async () => {
    shell.files.set('_internal/a', 'A').set('_internal/b', 'B').set('_internal/c', 'C');
    const order: unknown[] = [];
    kivo.loadTextFile('a', (text) => {
      order.push(text);
      kivo.loadTextFile('c', (again) => order.push(again));
      throw new Error('A reader fails');
    });
    kivo.loadTextFile('b', (text) => order.push(text));
    await expect.poll(() => order).toEqual(['A', 'B', 'C']);
    expect(shell.failures).toHaveLength(1);
  });

  test('a shell that throws has failed, not forgotten: no reader takes the file for missing', async () => {
    shell.diskFails = true;
    const failing = [qd$.loadTextFile('settings.txt', true), qd$.saveTextFile('settings.txt', 'x')];
    const outcomes = (await Promise.allSettled(failing)).map(({ status }) => status);
    expect(outcomes).toEqual(['rejected', 'rejected']);
    shell.diskFails = false;
    await qd$.saveTextFile('settings.txt', {});
    expect(await qd$.loadTextFile('settings.txt', true)).toEqual({});
  });

  test('a file that is no JSON fails without telling its text', async () => {
    shell.files.set('_internal/x', 'password=1234');
    await expect(qd$.loadTextFile('x', true)).rejects.toThrow(/^x is no JSON$/);
    expect(await qd$.loadTextFile('missing', true)).toBeNull();
  });

  test('a shell that answers within the call is served too', async () => {
    shell.later = (_ms, answer) => answer();
    expect(await Promise.all([qd$.saveTextFile('x', 'text'), qd$.loadTextFile('x')])).toEqual([
      undefined,
      'text',
    ]);
  });
});

test('the camera opens again after a picture of which the shell has never told', async () => {
  const sources: unknown[] = [];
  Object.assign(shell, { takePhoto: (source: string) => sources.push(source) });
  const takes = ['c', 'p'].map((source) => new Promise((resolve) => kivo.takePhoto(source, 640, resolve)));
  expect(await takes[0]).toBe(false);
  kivo.photoCallback(true, 'a.jpg');
  expect([await takes[1], sources]).toEqual([true, ['c', 'p']]);
});

test('pictures reach their own callbacks in whatever order they come', async () => {
  const picture = (delay: number, name: string) =>
    new Promise<[number, unknown]>((resolve) =>
      kivo.getImageData(delay, name, (id, _type, _more, data) => resolve([id, data])),
    );
  const [[firstId, first], [secondId, second]] = await Promise.all([
    picture(20, 'first'),
    picture(1, 'second'),
  ]);
  expect([first, second, secondId - firstId]).toEqual(['first', 'second', 1]);
});

test('a stream of pictures lasts while its callback wants more and more is to come', () => {
  const seen: unknown[] = [];
  let id = 0;
  shell.getImageData = (requestId) => void (id = requestId);
  kivo.showVideo('a', 'b', (_id, _type, _more, data) => seen.push(data));
  for (const [data, more] of [
    ['1', true],
    ['2', true],
    ['3', false],
    ['late', true],
  ] as const) {
    kivo.getImageDataCallback(id, kivo.GETIMAGE_DATA, more, data);
  }
  expect(seen).toEqual(['1', '2', '3']);
});

test('a download tells how far it is and ends once', async () => {
  const seen: string[] = [];
  for (const url of ['a-long-address', 'short']) {
    kivo.downloadFile(
      (_id, file, _detail, received, total, inProgress) =>
        seen.push(`${file} ${received}/${total}${inProgress ? '' : ' done'}`),
      url,
      kivo.SystemDirectory.Downloads,
      'name',
    );
  }
  const expected = ['short 5/10', 'a-long-address 5/10', 'short 10/10 done', 'a-long-address 10/10 done'];
  await expect.poll(() => seen).toEqual(expected);
});

test('uploads made at the same time stay apart', async () => {
  const upload = (url: string, parts: number) =>
    new Promise((resolve) => {
      const progress: number[] = [];
      kivo.sendFiles.start(url);
      for (let part = 0; part < parts; part++) kivo.sendFiles.addText('part', `${part}`);
      kivo.sendFiles.progress = (sent) => progress.push(sent);
      kivo.sendFiles.send((sent) => resolve([url, sent, progress]));
    });
  expect(await Promise.all([upload('logs', 2), upload('refused', 0), upload('cover', 1)])).toEqual([
    ['logs', true, [3]],
    ['refused', false, [1]],
    ['cover', true, [2]],
  ]);
  expect((globalThis as unknown as { QdSendFiles: UploadShell }).QdSendFiles.received).toEqual([
    'logs part=0 part=1',
    'cover part=0',
  ]);
});

test('an upload that was cancelled, without a word of the shell, doesn’t keep back the next', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const heard: string[] = [];
  const upload = (url: string) => {
    kivo.sendFiles.start(url);
    kivo.sendFiles.send((isSent) => heard.push(`${url} ${isSent}`));
  };
  const { later } = shell;
  shell.later = () => {};
  upload('lost');
  shell.later = later;
  kivo.sendFiles.cancel();
  upload('next');
  await vi.advanceTimersByTimeAsync(5000);
  expect(heard).toEqual(['lost false', 'next true']);
});

test('who asks for the network while a question is open shares its answer', async () => {
  kivo.getNetworkStatus(() => {
    throw new Error('One listener fails');
  });
  expect(await Promise.all([qd$.getNetworkStatus(), qd$.getNetworkStatus()])).toEqual([1, 1]);
  expect(await qd$.getNetworkStatus()).toBe(2);
});
