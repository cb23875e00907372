import { readdirSync, readFileSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { moduleRunnerTransform, transformWithOxc } from 'vite';
import { ssrExportNameKey, ssrImportKey } from 'vite/module-runner';
import { expect, test } from 'vitest';

type Exports = Record<string, unknown>;
type Import = (id: string) => Promise<Exports>;
type Export = (name: string, get: () => unknown) => void;
type Run = (importModule: Import, exportName: Export) => Promise<void>;

const AsyncFunction = (async () => {}).constructor as new (...parts: string[]) => Run;

/** Compiled modules and loaded libraries, which are the same for every page. */
const compiled = new Map<string, Promise<Run>>();
const libraries = new Map<string, Promise<Exports>>();
/** Who imports a file, as far as has been seen. */
const importers = new Map<string, Set<string>>();

function once<Value>(known: Map<string, Value>, name: string, make: (name: string) => Value): Value {
  if (!known.has(name)) known.set(name, make(name));
  return known.get(name)!;
}

async function compile(file: string): Promise<Run> {
  const { code } = await transformWithOxc(readFileSync(file, 'utf8'), file);
  const module = await moduleRunnerTransform(code, null, file, code);
  return new AsyncFunction(ssrImportKey, ssrExportNameKey, `'use strict';${module!.code}`);
}

/** Loads a module into a page: what it imports first, in order, each once. */
async function load(file: string, page: Map<string, Exports>): Promise<Exports> {
  const exports: Exports = {};
  page.set(file, exports);
  const run = await once(compiled, file, compile);
  await run(
    (id) => {
      if (!id.startsWith('.')) return once(libraries, id, (library) => import(library));
      const imported = resolve(dirname(file), id);
      once(importers, imported, () => new Set()).add(file);
      return Promise.resolve(page.get(imported) ?? load(imported, page));
    },
    (name, get) => Object.defineProperty(exports, name, { enumerable: true, get: () => there(name, get()) }),
  );
  return exports;
}

/** What a module hands out has no value until the module has run, unless it is a function. */
function there(name: string, value: unknown): unknown {
  if (value === undefined) throw new Error(`"${name}" is used before its module has run`);
  return value;
}

/** Only what leads back to a file can be caught half loaded by it; the rest of a page stays. */
function without(first: string, whole: Map<string, Exports>): Map<string, Exports> {
  const page = new Map(whole);
  const leadBack = new Set([first]);
  for (const file of leadBack) {
    page.delete(file);
    for (const importer of importers.get(file) ?? []) leadBack.add(importer);
  }
  return page;
}

test('every module can be the first that loads', { timeout: 180_000 }, async () => {
  // Neither tests nor what only they use; `main.ts` starts the app.
  const files = readdirSync('www/app', { recursive: true, encoding: 'utf8' })
    .filter((file) => /^[^.]+\.ts$/.test(file) && file !== 'main.ts')
    .sort();
  expect(files).toContain('setup.ts');
  const paths = files.map((file) => resolve('www/app', file));
  const whole = new Map<string, Exports>();
  for (const path of paths) if (!whole.has(path)) await load(path, whole);

  const failures: string[] = [];
  for (const [at, path] of paths.entries()) {
    await load(path, without(path, whole)).catch((error) => failures.push(`${files[at]}: ${error.message}`));
  }
  expect(failures).toEqual([]);
});
