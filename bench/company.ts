import { makePeople } from '../dev/servers/company/people.ts';
import type { Bench } from '../tools/bench.ts';

/** The time that developers wait when they start a large company. */
const bench: Bench = async () => {
  const start = performance.now();
  makePeople(50_000);
  return [{ what: '50000 people for the company', took: performance.now() - start, target: 2000 }];
};

export default bench;
