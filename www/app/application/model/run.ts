import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';

/** Does one piece of work so that its failure, at once or later, is logged and stops nothing else. */
export function run(name: string, work: () => unknown): void {
  const fail = (error: unknown) => LOG.e('model', `${name} failed: ${stringifyError(error)}`);
  try {
    void Promise.resolve(work()).catch(fail);
  } catch (error) {
    fail(error);
  }
}
