import { html } from 'lit/html.js';
import { createDiv, ce } from '../../../core/dom/elements.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { draw } from '../../../core/draw.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { button } from '../../../widgets/button.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';
import { allowedTypes, complaintOf, judgeSelection, LIMIT_MB, megabytes, shownName } from './selection.ts';

/** The files that go with a report. They are read when it is sent. */
export class Attachments {
  private files: File[] = [];
  private readonly list: HTMLElement;

  constructor(container: HTMLElement) {
    const { S } = Locale;
    const hint = `${S.UploadFileText} ${S.UploadMaximum}${LIMIT_MB} ${S.MB} ${S.Supportedfile}: [ ${allowedTypes.join(', ')} ]`;
    createDiv(container, 'settings-note', hint);
    const picker = ce('input', '', '', container);
    const accept = allowedTypes.map((type) => `.${type}`).join();
    Object.assign(picker, { type: 'file', multiple: true, accept, hidden: true });
    new button(S.UploadButtonName, 'attach', container, () => picker.click());
    this.list = ce('ul', 'attachments', '', container);
    handleEvent(picker, 'change', () => {
      this.add([...(picker.files ?? [])]);
      // Otherwise the picker has no event when the same file is picked again.
      picker.value = '';
    });
  }

  /** Gives each file as its name, "$" and its content in Base64. */
  read(): Promise<string[]> {
    return Promise.all(this.files.map(async (file) => `${file.name}$${await base64Of(file)}`));
  }

  private add(picked: File[]): void {
    const { added, isTooLarge, unsupported } = judgeSelection(this.files, picked);
    const complaint = complaintOf(picked, isTooLarge, unsupported);
    if (complaint) showToast(complaint.text, complaint.title);
    this.show([...this.files, ...added]);
  }

  private remove(file: File): void {
    LOG.d('settings', `selected file removed from the list= ${file.name}`);
    this.show(this.files.filter((each) => each !== file));
  }

  private show(files: File[]): void {
    const { MB, RemoveFile } = Locale.S;
    this.files = files;
    const row = (file: File) =>
      html`<li>
        <span>${shownName(file.name)} - ${megabytes(file)} ${MB}</span>
        <button type="button" class="settings-link" @tap=${() => this.remove(file)}>${RemoveFile}</button>
      </li>`;
    draw(this.list, files.map(row));
  }
}

function base64Of(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => {
      const address = reader.result as string;
      resolve(file.size ? address.slice(address.indexOf(',') + 1) : '');
    };
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
