import { html } from 'lit/html.js';
import { answer, page, provide, shell, type Facility } from '../shell.ts';

/** What journeys and the panel switch, and what was saved, in Base64. */
const hands = {
  isLocationEnabled: true,
  files: [] as { name: string; data: string }[],
};

const recording = () => btoa(Array.from(silence(), (byte) => String.fromCharCode(byte)).join(''));

/** What the native parts do for the chat library's elements. */
export const chatFiles: Facility = {
  name: 'Files and recordings of chats',
  platforms: ['android', 'osx'],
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
      isLocationEnabled: () => hands.isLocationEnabled,
    });
  },
  panel: () =>
    html`<label>
        <input
          type="checkbox"
          .checked=${hands.isLocationEnabled}
          @change=${() => (hands.isLocationEnabled = !hands.isLocationEnabled)}
        />
        Location services
      </label>
      <ol>
        ${hands.files.map(({ name }) => html`<li>${name}</li>`)}
      </ol>`,
};

/** Half a second as a WAV file: 8000 samples of one byte a second. */
function silence(): Uint8Array {
  const samples = 4000;
  const text = (word: string) => Array.from(word, (letter) => letter.charCodeAt(0));
  const numbers = (...values: number[]) => [...new Uint8Array(new Uint32Array(values).buffer)];
  const format = numbers(16, 0x1_0001, 8000, 8000, 0x8_0001);
  const header = [...text('RIFF'), ...numbers(36 + samples), ...text('WAVEfmt '), ...format, ...text('data')];
  return Uint8Array.from([...header, ...numbers(samples), ...new Uint8Array(samples).fill(128)]);
}
