/** The fields of a source map that are read here. */
export interface SourceMap {
  sources: readonly string[];
  /** For each line of the script, the places where another piece of source begins. */
  mappings: string;
}

/** The source and line behind a place in a script; lines and columns count from 1. */
export function originalPlace(map: SourceMap, line: number, column: number): string | undefined {
  let place: string | undefined;
  let source = 0;
  let sourceLine = 1;
  for (const [index, pieces] of map.mappings.split(';', line).entries()) {
    let start = 1;
    for (const piece of pieces.split(',').filter(Boolean)) {
      const [step, sourceStep = 0, lineStep = 0] = numbersOf(piece) as [number, number?, number?];
      start += step;
      if (index === line - 1 && start > column) return place;
      source += sourceStep;
      sourceLine += lineStep;
      if (index === line - 1) place = `${map.sources[source]}:${sourceLine}`;
    }
  }
  return place;
}

const digits = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';

/**
 * Each digit carries five bits of a number, the lowest first, and a sixth that says whether more follow. A
 * number's lowest bit is its sign.
 */
function numbersOf(piece: string): number[] {
  const numbers: number[] = [];
  let value = 0;
  let shift = 0;
  for (const character of piece) {
    const digit = digits.indexOf(character);
    value |= (digit & 31) << shift;
    shift += 5;
    if (digit & 32) continue;
    numbers.push(value & 1 ? -(value >> 1) : value >> 1);
    value = shift = 0;
  }
  return numbers;
}
