import { build } from '../build.ts';
import { kivo } from '../kivo.ts';

/** Logs the calls that led here, in debug builds only. */
export function PRINT_STACK_TRACE(): void {
  if (!build.debug) return;
  const stack = new Error().stack ?? '';
  kivo.log(`Trace: ${stack.split('\n').slice(2).join('\n')}`);
}

/** The indentation of log lines. It grows while traced operations call each other. */
let indent = '';

/** Logs each call of the class's own methods with its arguments and its outcome, in debug builds only. */
export function LOG_ALL_CLASS_METHODS(
  name: string,
  traced: { prototype: object },
  except: readonly string[] = [],
): void {
  if (!build.debug) return;
  const operations = traced.prototype as Record<string, unknown>;
  for (const key of Object.getOwnPropertyNames(operations)) {
    const operation = Object.getOwnPropertyDescriptor(operations, key)?.value;
    if (key === 'constructor' || typeof operation !== 'function' || except.includes(key)) continue;
    operations[key] = tracedOperation(`${name}.${key}`, operation);
  }
}

function tracedOperation(name: string, operation: (...args: unknown[]) => unknown) {
  function wrapper(this: unknown, ...args: unknown[]): unknown {
    const outerIndent = indent;
    const head = `LOG_ALL: ${outerIndent}${name}`;
    kivo.log(`${head}${renderedArguments(args)}`);
    indent += '  ';
    let result: unknown;
    try {
      result = operation.apply(this, args);
    } catch (error) {
      kivo.log(`${head} threw ${error}`);
      throw error;
    } finally {
      indent = outerIndent;
    }
    kivo.log(`${head} -> ${rendered(result)}`);
    return result;
  }
  wrapper.prototype = operation.prototype;
  return wrapper;
}

function renderedArguments(args: unknown[]): string {
  try {
    return `(${args.map(rendered).join(', ')})`;
  } catch {
    return '(...): error while logging arguments';
  }
}

function rendered(value: unknown): string {
  if (typeof value === 'function') return 'function';
  if (typeof value === 'string') return JSON.stringify(value);
  if (Array.isArray(value)) return `[${value.map(rendered).join(',')}]`;
  return String(value);
}
