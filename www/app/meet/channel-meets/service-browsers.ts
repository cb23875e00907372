import type { PlatformData } from '../../core/bridge/shell.ts';

/** The browsers in which the collaboration service runs its room. */
export function isSupportedBrowser({
  BF: family,
  majVer,
  ver,
}: Pick<PlatformData, 'BF' | 'majVer' | 'ver'>): boolean {
  if (family === 'safari') return Number(majVer) <= 11;
  if (family === 'ie') return Number(ver) === 11;
  return family === 'chrome' || family === 'firefox';
}
