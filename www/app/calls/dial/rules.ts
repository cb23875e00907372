import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { checkHasResultList } from '../../server/errors.ts';
import { answerTo } from '../../server/ahead.ts';
import { askAgain } from '../../server/ask-again.ts';
import { SERVICES } from '../../server/services/index.ts';
import { STORAGE } from '../../store/storage.ts';
import { dialStringForLog } from '../../core/text/dialled.ts';
import { TAG } from './constants.ts';

/** One step by which a number becomes what the call server wants. */
export interface DialRule {
  search: string;
  replace?: string;
  /** Servers write it as a text, too. */
  global?: boolean | string;
  comment?: string;
}

let held: readonly DialRule[] | undefined;
/** The compiled rules; null for one that can't be compiled. */
const patterns = new WeakMap<DialRule, RegExp | null>();

/** The rules; undefined until they have been loaded. */
export function heldRules(): readonly DialRule[] | undefined {
  return held;
}

/**
 * Loads the rules. Until the server has answered, those of the last run count: the softphone may call without that
 * server, and a number that nobody has rewritten can be somebody else's.
 */
export async function loadRules(force = false): Promise<void> {
  if (!held) {
    const stored = await storedRules();
    held ??= stored;
  }
  if ((held && !force) || kivo.app.networkState <= 0) return;
  try {
    held = checked(await fetchRules());
    LOG.i(TAG, `Storing: ${JSON.stringify(held)}`);
    STORAGE.setRegexInfo(held).catch(() => LOG.w(TAG, 'The dial rules were not stored'));
  } catch (error) {
    LOG.e(TAG, `Failed to get dial digit Regex. Reason ->${stringifyError(error)}`);
    askAgain(reloadRules, error);
  }
}

const reloadRules = (): Promise<void> => loadRules(true);

async function storedRules(): Promise<DialRule[] | undefined> {
  try {
    const rules = checked(await STORAGE.getRegexInfo());
    LOG.i(TAG, `Restoring regex: ${JSON.stringify(rules)}`);
    return rules;
  } catch (error) {
    LOG.i(TAG, `There are no stored dial rules: ${stringifyError(error)}`);
    return undefined;
  }
}

async function fetchRules(): Promise<unknown> {
  return checkHasResultList(await answerTo(SERVICES.getDialDigitRegex), 'regex');
}

function checked(received: unknown): DialRule[] {
  if (!Array.isArray(received)) throw new TypeError('The rules are no list');
  return received.filter((rule) => typeof rule?.search === 'string');
}

/** Each rule works on what the one before has left. */
export function transformDialedDigits(text: string, rules: readonly DialRule[] = [], quiet = false): string {
  if (!text) return '';
  return rules.reduce((before, rule, index) => {
    const pattern = patternOf(rule);
    const after = pattern ? before.replace(pattern, rule.replace ?? '') : before;
    if (!quiet && after !== before) {
      const change = `${dialStringForLog(before)} -> ${dialStringForLog(after)}`;
      LOG.d(TAG, `rule ${index} (${rule.comment}) ${pattern} "${rule.replace}": ${change}`);
    }
    return after;
  }, text);
}

function patternOf(rule: DialRule): RegExp | null {
  if (!patterns.has(rule)) patterns.set(rule, compile(rule));
  return patterns.get(rule)!;
}

function compile({ search, global }: DialRule): RegExp | null {
  try {
    return new RegExp(search, String(global) === 'true' ? 'g' : '');
  } catch (error) {
    LOG.e(TAG, `Skipping a dial rule: ${error}`);
    return null;
  }
}
