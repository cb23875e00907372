import { Locale } from '../../core/locale.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { SearchBox } from '../../widgets/search-box.ts';

/** Adds a filter to a phone's page. Elsewhere the header's search does that, and the container stays hidden. */
export function addFilterBox(
  container: HTMLElement,
  text: string,
  onChange: (text: string) => void,
): SearchBox | undefined {
  container.hidden = METRICS.STATIC_LAYOUT;
  if (container.hidden) return undefined;
  const box = new SearchBox(container, text, false, false, true);
  box.setPlaceholder(Locale.S.Filter);
  box.onChange = onChange;
  return box;
}
