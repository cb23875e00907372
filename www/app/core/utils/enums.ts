import { kivo } from '../kivo.ts';

type ConstantTable<Name extends string> = Record<Exclude<Name, ''>, number> & Record<number, string>;

/** Makes a table from each name to its position and back. An empty name leaves its position free. */
export function generateEnum<const Name extends string>(names: readonly Name[]): ConstantTable<Name> {
  const table: Record<string | number, string | number> = {};
  for (const [position, name] of names.entries()) {
    if (!name) continue;
    table[name] = position;
    table[position] = name;
  }
  return table as ConstantTable<Name>;
}

/** Lets a constructor function inherit, for hosts whose code has no classes. */
export function MakeSubclass(subclass: { prototype: object }, base: { prototype: object }): void {
  subclass.prototype = Object.create(base.prototype, {
    constructor: { value: subclass, writable: true, configurable: true },
  });
}

/** The identifier of a record, or the value itself; a text is read as a whole number. */
export function _getId(value: unknown, field = 'id'): number {
  const isRecord = typeof value === 'object' && value !== null;
  const id = isRecord ? (value as Record<string, unknown>)[field] : value;
  const number = typeof id === 'string' ? parseInt(id, 10) : id;
  if (typeof number !== 'number' || Number.isNaN(number)) kivo.log('############ Id is not a number');
  return number as number;
}
