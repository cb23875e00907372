import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { ContactQuery } from '../../store/contacts/query.ts';
import type { SearchRow } from './rows.ts';
import type { Section } from './sections.ts';

export interface Found {
  header: string;
  rows: readonly SearchRow[];
}

/**
 * Asks all sections, and shows the results as they arrive: a slow section blocks no other. Nothing is shown after the
 * signal was aborted.
 */
export function runSearch(
  text: string,
  sections: readonly Section[],
  show: (found: readonly Found[], isComplete: boolean) => void,
  signal: AbortSignal,
): void {
  // Only the length, as the text may be a number with a PIN after its pauses.
  LOG.d('searchAll', `Searching for ${text.length} characters`);
  const query = new ContactQuery(text);
  const asked = sections.filter(({ applies }) => applies?.() ?? true);
  const found = asked.map(({ header }): Found => ({ header: header(), rows: [] }));
  let waiting = asked.length;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const tell = () => {
    if (signal.aborted) return;
    const filled = found.filter(({ rows }) => rows.length > 0).map((section) => ({ ...section }));
    show(filled, waiting === 0);
  };
  const ask = async (section: Section, place: number) => {
    try {
      found[place]!.rows = await section.find(text, query);
    } catch (error) {
      LOG.e('searchAll', `Searching "${found[place]!.header}" failed: ${stringifyError(error)}`);
    }
    clearTimeout(timer);
    // Sections that answer at once are shown together.
    if (--waiting === 0) tell();
    else timer = setTimeout(tell);
  };
  for (const [place, section] of asked.entries()) void ask(section, place);
}
