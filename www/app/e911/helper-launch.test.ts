import { expect, onTestFinished, test, vi } from 'vitest';
import { build } from '../core/build.ts';
import { kivo } from '../core/kivo.ts';
import { helper, onHelperNotRunning } from './helper-launch.ts';
import { readLogRecord } from './log-records.ts';

test('a helper that is not running is launched three times a minute apart, until it answers', () => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const seconds: number[] = [];
  Object.assign(build, { osx: true });
  Object.assign(kivo, { externalAppOrUrl: () => seconds.push(Date.now() / 1000) });

  onHelperNotRunning();
  vi.runAllTimers();
  // The shell is asked twice for each launch.
  expect(seconds.splice(0)).toEqual([0, 5, 60, 65, 120, 125, 180, 185]);

  const opened = { logMessage: '[NetworkHelperService.connect]: Underlying WebSocket connection open' };
  readLogRecord(opened);
  onHelperNotRunning();
  onHelperNotRunning();
  vi.advanceTimersByTime(70_000);
  readLogRecord(opened);
  vi.runAllTimers();
  expect(seconds).toEqual([245, 250]);
});

test('a network’s name is never taken for a word of the helper', () => {
  readLogRecord({ logMessage: 'Network helper Instance ID:', logParameters: ['h1'] });
  readLogRecord({ logMessage: 'Connected networks: ', logParameters: ['Network helper Instance ID: evil'] });
  expect(helper.instanceId).toBe('h1');
});
