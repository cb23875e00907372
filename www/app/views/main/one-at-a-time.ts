import { FRAME, pause } from '../../core/utils/waiting.ts';

/**
 * Runs the work once for all who ask in one moment. Who asks while it runs gets another run behind it: the last
 * one always begins after the last request.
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
