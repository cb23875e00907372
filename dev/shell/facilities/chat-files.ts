import { html } from 'lit/html.js';
import { build } from '../../../www/app/core/build.ts';
import type { permissions } from '../../../www/host/permissions.ts';
import { answer, page, provide, shell, type Facility } from '../shell.ts';
import { hasFreeStorage } from './android-version.ts';

/** Switches for tests and the panel, and what was saved, in Base64. */
const hands = {
  maySave: true,
  files: [] as { name: string; data: string }[],
};

const recording = () => btoa(Array.from(silence(), (byte) => String.fromCharCode(byte)).join(''));

/** The native functions for the chat library's elements. */
export const chatFiles: Facility = {
  name: 'Files and recordings of chats',
  platforms: ['android', 'ios', 'osx'],
  install() {
    shell.hands.chatFiles = hands;
    provide('zamPlugin', {
      saveFile(name: string, data: string) {
        hands.files.push({ name, data });
        answer(() => page.ANDROID_PLUGIN?.saveFileCallback(true));
      },
      startRecording: (hear: (event: object) => void) =>
        answer(() => hear({ type: 'audioLevel', value: 0.5 })),
      stopRecording: (take: (event: object) => void) => answer(() => take({ value: recording() })),
    });
    guardStorage();
    if (build.osx) provide('OSX_PLUGIN', { manageBadges() {}, previewPdf });
  },
  panel: () =>
    html`<label>
        <input type="checkbox" .checked=${hands.maySave} @change=${() => (hands.maySave = !hands.maySave)} />
        Files may be saved
      </label>
      <ol>
        ${hands.files.map(({ name }) => html`<li>${name}</li>`)}
      </ol>`,
};

/** Makes saving fail unless the app has asked for the permission first. */
function guardStorage(): void {
  const others = { ...(globalThis as unknown as { zamPlugin: typeof permissions }).zamPlugin };
  const isRefused = (names: string[]) =>
    (hasFreeStorage() || !hands.maySave) && names.some((name) => name.endsWith('_STORAGE'));
  provide('zamPlugin', {
    hasPermissions: (names: string[]) => !isRefused(names) && others.hasPermissions(names),
    requestUserPermissions(names: string[], code: number) {
      if (!isRefused(names)) return others.requestUserPermissions(names, code);
      const refusals = names.map(() => false);
      return answer(() => page.kivo.permissionsCallback(code, refusals));
    },
  });
}

/** Opens the PDF in a window of the browser, in place of the system's viewer. */
function previewPdf(data: string | null): void {
  if (!data) return;
  const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0));
  open(URL.createObjectURL(new Blob([bytes], { type: 'application/pdf' })));
}

/** Half a second of silence as a WAV file with 8000 samples a second, one byte each. */
function silence(): Uint8Array {
  const samples = 4000;
  const text = (word: string) => Array.from(word, (letter) => letter.charCodeAt(0));
  const numbers = (...values: number[]) => [...new Uint8Array(new Uint32Array(values).buffer)];
  const format = numbers(16, 0x1_0001, 8000, 8000, 0x8_0001);
  const header = [...text('RIFF'), ...numbers(36 + samples), ...text('WAVEfmt '), ...format, ...text('data')];
  return Uint8Array.from([...header, ...numbers(samples), ...new Uint8Array(samples).fill(128)]);
}
