import { build } from '../build.ts';
import { LOG } from '../log.ts';
import { originalPlace, type SourceMap } from './source-map.ts';

/** Logs an error's stack, in debug builds only. */
export function trace(error: unknown): void {
  const { name, message, stack } = Object(error) as Partial<Error>;
  if (!build.debug || !stack) return;
  console.error(error);
  // A browser's own tools show the places in the sources. The log of a shell needs them in the text.
  if (build.browser) return;
  const maps = new Map<string, Promise<SourceMap | null>>();
  const frames = stack
    .split('\n')
    .filter(isOurs)
    .map((frame) => inSources(frame, maps));
  void Promise.all(frames).then((lines) => LOG.e('Log', `trace() ${name}: ${message}\n${lines.join('\n')}`));
}

/**
 * Whether to log the frame. Frames of the chat library or of a debugger's input are left out, and so are lines
 * that are no frames.
 */
function isOurs(frame: string): boolean {
  return /:\d+:\d+/.test(frame) && !/ferrun-chat|<anonymous>|\bVM\d+|\beval\b/.test(frame);
}

/** Replaces the place in the script by that in the source: address, line and column. */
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
