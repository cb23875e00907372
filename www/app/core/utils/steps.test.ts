import { describe, expect, test } from 'vitest';
import { executePromiseList, type Step } from './steps.ts';

/** Steps that record when they begin and end. Those called "bad" fail. */
function recordedSteps(...names: string[]) {
  const seen: string[] = [];
  const steps = names.map((name): Step => ({
    async method(suffix: string) {
      seen.push(`${name}${suffix} begins`);
      await new Promise((resolve) => setTimeout(resolve));
      seen.push(`${name}${suffix} ends`);
      if (name === 'bad') throw new Error(name);
    },
    params: ['!'],
  }));
  return { seen, steps };
}

describe('throttled', () => {
  test('each step waits for the one before', async () => {
    const { seen, steps } = recordedSteps('a', 'b');
    await executePromiseList(true, steps);
    expect(seen).toEqual(['a! begins', 'a! ends', 'b! begins', 'b! ends']);
  });

  test('a failure ends the run as that step failed', async () => {
    const { seen, steps } = recordedSteps('a', 'bad', 'c');
    await expect(executePromiseList(true, steps)).rejects.toThrow('bad');
    expect(seen).not.toContain('c! begins');
  });

  test('told to go on, it ends as its last step does', async () => {
    const { seen, steps } = recordedSteps('bad', 'c');
    await executePromiseList(true, steps, true);
    expect(seen).toContain('c! ends');
    await expect(executePromiseList(true, steps.toReversed(), true)).rejects.toThrow('bad');
  });

  test('a step that throws has failed', async () => {
    const thrower: Step = {
      method() {
        throw new Error('thrown');
      },
    };
    await expect(executePromiseList(true, [thrower])).rejects.toThrow('thrown');
  });
});

test('at once, all begin before anything ends', async () => {
  const { seen, steps } = recordedSteps('a', 'bad', 'c');
  const run = executePromiseList(false, steps);
  expect(seen).toEqual(['a! begins', 'bad! begins', 'c! begins']);
  await expect(run).rejects.toThrow('bad');
});

test('the second operation runs only after a success, and its failure is not the step’s', async () => {
  const called: string[] = [];
  const secondary = {
    secondaryMethod(name: string) {
      called.push(name);
      throw new Error('secondary');
    },
  };
  const { steps } = recordedSteps('a', 'bad');
  await executePromiseList(true, [{ ...steps[0]!, ...secondary, secondaryParams: ['after a'] }]);
  await executePromiseList(true, [{ ...steps[1]!, ...secondary, secondaryParams: ['after bad'] }]).catch(
    () => {},
  );
  expect(called).toEqual(['after a']);
});

test.each([undefined, []])('nothing to do is done', async (steps) => {
  await expect(executePromiseList(true, steps)).resolves.toBeUndefined();
});
