import { answerFalse, AnswerSlot } from './answers.ts';
import { quendar } from './shell.ts';

const reads = new AnswerSlot<[text?: string]>();
const writes = new AnswerSlot<[written: boolean]>();
const deletions = new AnswerSlot<[outcome: unknown]>();

/** Text files by name and area: the app's private area unless another is named. */
export const textFiles = {
  /** Gives no text if the file is missing. `failed` is called if the shell can't read it. */
  loadTextFile(
    name: string,
    callback: (text?: string) => void,
    area?: string,
    failed?: (error: unknown) => void,
  ): void {
    reads.request(() => quendar().getText(name, areaName(area)), callback, failed);
  },
  getTextCallback: reads.answer,

  saveTextFile(name: string, text: string, callback?: (written: boolean) => void, area?: string): void {
    const send = () => quendar().setText(name, text, areaName(area));
    writes.request(send, callback, answerFalse(callback));
  },
  setTextCallback: writes.answer,

  /** Not used by the app: for pages that hosts bring. */
  deleteFile(name: string, callback?: (outcome: unknown) => void, area?: string): void {
    deletions.request(() => quendar().deleteFile(name, areaName(area)), callback, answerFalse(callback));
  },
  onFilesDeleted: deletions.answer,
};

function areaName(area?: string): string {
  return area === 'tmp' ? 'temp' : area || '_internal';
}
