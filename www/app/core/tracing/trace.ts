import { build } from '../build.ts';
import { LOG } from '../log.ts';
import { originalPlace, type SourceMap } from './source-map.ts';

/** Writes an error's stack, in debug builds only. */
export function trace(error: unknown): void {
  const { name, message, stack } = Object(error) as Partial<Error>;
  if (!build.debug || !stack) return;
  console.error(error);
  // A browser's own tools show the places in the sources; a shell's log has to name them.
  if (build.browser) return;
  const maps = new Map<string, Promise<SourceMap | null>>();
  const frames = stack
    .split('\n')
    .filter(isOurs)
    .map((frame) => inSources(frame, maps));
  void Promise.all(frames).then((lines) => LOG.e('Log', `trace() ${name}: ${message}\n${lines.join('\n')}`));
}

/** Leaves out the chat library, what was typed into a debugger, and lines that are no frames. */
function isOurs(frame: string): boolean {
  return /:\d+:\d+/.test(frame) && !/ferrun-chat|<anonymous>|\bVM\d+|\beval\b/.test(frame);
}

/** The frame with its script's address, line and column changed to those of the source. */
async function inSources(frame: string, maps: Map<string, Promise<SourceMap | null>>): Promise<string> {
  const place = /([^\s()@]+):(\d+):(\d+)/.exec(frame);
  if (!place) return frame.trim();
  const [whole, script, line, column] = place as unknown as [string, string, string, string];
  const address = `${script.split('?')[0]}.map`;
  if (!maps.has(address)) maps.set(address, readMap(address));
  const map = await maps.get(address);
  return frame.trim().replace(whole, (map && originalPlace(map, Number(line), Number(column))) ?? whole);
}

async function readMap(address: string): Promise<SourceMap | null> {
  try {
    return (await (await fetch(address)).json()) as SourceMap;
  } catch {
    return null;
  }
}
