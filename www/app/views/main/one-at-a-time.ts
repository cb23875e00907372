import { FRAME, pause } from '../../core/utils/waiting.ts';

/**
 * Runs the work once for all calls of one moment. A call during a run causes another run after it, so the last run
 * always begins after the last call.
 */
export function oneAtATime(work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  let isAsked = false;
  const run = async () => {
    while (isAsked) {
      await pause(FRAME);
      isAsked = false;
      await work();
    }
  };
  return () => {
    isAsked = true;
    running ??= run().finally(() => (running = undefined));
    return running;
  };
}
