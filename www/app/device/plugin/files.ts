/* oxlint-disable no-throw-literal -- hosts know these values */
import { AnswerSlot } from '../../core/bridge/answers.ts';
import { ask, zamPlugin } from './native.ts';
import { permissions } from './permissions.ts';

const saves = new AnswerSlot<[saved: boolean]>();

export const files = {
  /** Puts a file, given in Base64, among the phone's downloads. */
  async saveFile(data: string, name: string): Promise<void> {
    // Callers tell this refusal by its text, and explain it.
    if (!(await permissions.hasStoragePermissions())) throw 'notPermitted';
    if (!(await ask(saves, () => zamPlugin().saveFile(name, data)))) throw undefined;
  },
  /** Called by the native part. */
  saveFileCallback: saves.answer,
};
