import { LOG } from '../../../core/log.ts';
import type { AudioStats } from '../../../softphone/front/call-record.ts';

function qualityOf(rFactor: number): string {
  if (rFactor >= 80) return 'good';
  if (rFactor >= 70) return 'adequate';
  return rFactor >= 60 ? 'poor' : 'bad';
}

function describe(stats: AudioStats | undefined): string {
  const loss = stats?.packetsExpected ? (100 * stats.totalPacketsLost) / stats.packetsExpected : 0;
  return `jitter ${stats?.jitterAvgMs ?? 0} ms, loss ${loss.toFixed(3)} %`;
}

/** Logs how a softphone call sounds in both directions, for diagnostics. */
export function logQuality(callId: number | undefined, local?: AudioStats, remote?: AudioStats): void {
  if (!local) return;
  const rFactor = remote?.rFactor ? (local.rFactor + remote.rFactor) / 2 : local.rFactor;
  LOG.d(
    'InCall',
    `Call ${callId} is ${qualityOf(rFactor)} (R ${rFactor}, ${local.codec}); in: ${describe(local)}; ` +
      `out: ${describe(remote)}; round trip ${local.roundTripTimeAvgMs} ms`,
  );
}
