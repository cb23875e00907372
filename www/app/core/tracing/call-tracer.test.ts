/*
 * Traces a small class, first with the debug flag off and then on, and compares the log lines of
 * nested, failing and excluded calls.
 */
import { afterEach, expect, test } from 'vitest';
import { build } from '../build.ts';
import { kivo } from '../kivo.ts';
import { LOG_ALL_CLASS_METHODS } from './call-tracer.ts';

afterEach(() => {
  build.debug = false;
});

test('a traced class works as before and tells its calls, the inner ones further in', () => {
  class Phone {
    dial(number: string) {
      return [this.check(number), 1];
    }
    check(number: string) {
      if (!number) throw new Error('no number');
      return 'ok';
    }
    quiet() {}
  }
  const lines: string[] = [];
  kivo.log = (text) => void lines.push(text);

  // With debug off this returns before it replaces a method. The later call therefore wraps the
  // originals, and each call is logged once.
  LOG_ALL_CLASS_METHODS('Phone', Phone);
  new Phone().dial('1');
  expect(lines).toEqual([]);

  build.debug = true;
  LOG_ALL_CLASS_METHODS('Phone', Phone, ['quiet']);
  const phone = new Phone();
  phone.quiet();
  // `dial` reaches `check` through `this`, and so through its wrapper: hence the two indented
  // lines.
  expect(phone.dial('1')).toEqual(['ok', 1]);
  expect(() => phone.check('')).toThrow('no number');
  expect(lines).toEqual([
    'LOG_ALL: Phone.dial("1")',
    'LOG_ALL:   Phone.check("1")',
    'LOG_ALL:   Phone.check -> "ok"',
    'LOG_ALL: Phone.dial -> ["ok",1]',
    'LOG_ALL: Phone.check("")',
    'LOG_ALL: Phone.check threw Error: no number',
  ]);
});
