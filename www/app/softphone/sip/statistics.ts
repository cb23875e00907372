import type { AudioStats } from './types.ts';

/** The members of the browser's reports that count here; times are seconds. */
interface Report {
  type: string;
  codecId?: string;
  mimeType?: string;
  jitter?: number;
  packetsLost?: number;
  packetsReceived?: number;
  packetsSent?: number;
  roundTripTime?: number;
  currentRoundTripTime?: number;
  nominated?: boolean;
}

/** What arrives here, and what the other side says of what it gets. */
export function readStatistics(
  reports: ReadonlyMap<string, Report>,
): [local: AudioStats, remote: AudioStats] {
  const all = [...reports.values()];
  const ofType = (wanted: string): Partial<Report> => all.find(({ type }) => type === wanted) ?? {};
  const [heard, sent, told] = [ofType('inbound-rtp'), ofType('outbound-rtp'), ofType('remote-inbound-rtp')];
  const path = all.find(({ type, nominated }) => type === 'candidate-pair' && nominated);
  const roundTrip = told.roundTripTime ?? path?.currentRoundTripTime ?? 0;
  const codecOf = ({ codecId = '' }) => reports.get(codecId)?.mimeType?.replace('audio/', '') ?? '';
  const expected = (heard.packetsReceived ?? 0) + lostOf(heard);
  return [
    direction(heard, expected, roundTrip, codecOf(heard)),
    direction(told, sent.packetsSent ?? 0, roundTrip, codecOf(sent)),
  ];
}

/** Packets that came twice count below zero. */
const lostOf = ({ packetsLost = 0 }: Partial<Report>): number => Math.max(0, packetsLost);

function direction(report: Partial<Report>, expected: number, roundTrip: number, codec: string): AudioStats {
  const jitterAvgMs = Math.round((report.jitter ?? 0) * 1000);
  const roundTripTimeAvgMs = Math.round(roundTrip * 1000);
  const totalPacketsLost = lostOf(report);
  const delay = roundTripTimeAvgMs / 2 + 2 * jitterAvgMs + 10;
  const rFactor = rate(delay, expected ? totalPacketsLost / expected : 0);
  return { rFactor, jitterAvgMs, totalPacketsLost, packetsExpected: expected, roundTripTimeAvgMs, codec };
}

/** A simple E-model: delay hurts little up to 160 ms and much beyond; each lost percent costs 2.5. */
function rate(delay: number, loss: number): number {
  const late = delay < 160 ? delay / 40 : (delay - 120) / 10;
  return Math.max(0, Math.round(93.2 - late - 250 * loss));
}
