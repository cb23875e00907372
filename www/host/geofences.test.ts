import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { forgetCrossing, geofences } from './geofences.ts';

let answers: (Response | Error | Promise<never>)[];
let asked: number[];

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  vi.stubGlobal('navigator', {});
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: string }) => {
    asked.push(JSON.parse(body).req.statusId);
    const answer = answers.shift() ?? new Response('{"result":{}}');
    if (answer instanceof Error) throw answer;
    return answer;
  });
  watch([{ id: 1, latitude: 0, longitude: 0, radius: 250, enter: 3, leave: 2 }]);
});
afterEach(() => {
  watch([]);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const watch = (fences: object[]) =>
  geofences.updateServiceGeofences('https://uc.test', 'Basic YTpi', JSON.stringify(fences));
const goTo = (latitude: number) => void geofences.moveTo({ latitude, longitude: 0 });

test('setting a place’s status is retried until the server accepts it', async () => {
  answers = [new Error('offline'), new Promise<never>(() => {}), new Response('{"apperror":{}}')];
  for (const latitude of [1, 0]) goTo(latitude);
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(asked).toEqual([3, 3, 3, 3]);
});

test.each([
  ['who has left again', () => goTo(1), [3, 2]],
  ['who has signed out', () => watch([]), [3]],
  ['who has chosen a status since', forgetCrossing, [3]],
])('an arrival isn’t retried for somebody %s', async (_who, change, statuses) => {
  answers = [new Error('offline')];
  for (const latitude of [1, 0]) goTo(latitude);
  await vi.advanceTimersByTimeAsync(100);
  change();
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(asked).toEqual(statuses);
});
