import { html } from 'lit/html.js';
import type { geofences } from '../../../www/host/geofences.ts';
import type { permissions } from '../../../www/host/permissions.ts';
import { places } from '../../servers/maps/places.ts';
import { answer, page, provide, shell, type Facility } from '../shell.ts';

/** What the user may allow. Each step includes those before it. */
const levels = ['nothing', 'COARSE', 'FINE', 'BACKGROUND'] as const;
type Level = (typeof levels)[number];

const state = { android: 13, areServicesOn: true, allows: 'BACKGROUND' as Level, holds: 'nothing' as Level };

function change(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  shell.changed();
}

/** The step that a permission needs; -1 if it has nothing to do with the location. */
const levelOf = (name: string): number =>
  levels.findIndex((level) => name.endsWith(`ACCESS_${level}_LOCATION`));
const isOurs = (names: readonly string[]): boolean => names.every((name) => levelOf(name) > 0);
const isHeld = (name: string): boolean => levelOf(name) <= levels.indexOf(state.holds);

/**
 * Asks the user. For the last step, the system shows a page of its settings: the app goes to the background, and
 * returns before the answer.
 */
function ask(names: readonly string[], code: number): void {
  const wanted = Math.max(...names.map(levelOf));
  change({ holds: levels[Math.min(wanted, levels.indexOf(state.allows))] });
  if (levels[wanted] === 'BACKGROUND') {
    answer(() => page._onKivoEnterBackground());
    answer(() => page._onKivoEnterForeground());
    answer(() => page._onKivoResume());
  }
  answer(() => page.kivo.permissionsCallback(code, names.map(isHeld)));
}

/** The plugin of the browser's host, which watches the position. */
const plugin = () =>
  (globalThis as unknown as { zamPlugin: typeof permissions & typeof geofences }).zamPlugin;

function goTo(latitude: number, longitude: number): void {
  if (state.areServicesOn) plugin().moveTo({ latitude, longitude });
}

const valueOf = ({ target }: Event): string => (target as HTMLSelectElement).value;

function onPlace(event: Event): void {
  const place = places.find(({ label }) => label === valueOf(event));
  if (place) goTo(place.lat, place.lng);
}

export const location: Facility = {
  name: 'Location',
  platforms: ['android', 'ios'],
  install() {
    const others = { ...plugin() };
    shell.hands.location = { state, change, goTo };
    provide('zamPlugin', {
      isAndroid10OrAbove: () => state.android >= 10,
      isLocationEnabled: () => state.areServicesOn,
      hasPermissions: (names: string[]) =>
        isOurs(names) ? names.every(isHeld) : others.hasPermissions(names),
      requestUserPermissions: (names: string[], code: number) =>
        isOurs(names) ? ask(names, code) : others.requestUserPermissions(names, code),
      updateServiceGeofences: others.updateServiceGeofences,
    });
  },
  panel: () =>
    html`<select
        aria-label="Android"
        @change=${(event: Event) => change({ android: Number(valueOf(event)) })}
      >
        ${[13, 10, 9].map((version) => html`<option value=${version}>Android ${version}</option>`)}
      </select>
      <select
        aria-label="The user allows"
        @change=${(event: Event) => change({ allows: valueOf(event) as Level, holds: 'nothing' })}
      >
        ${levels.toReversed().map((level) => html`<option value=${level}>Allows ${level.toLowerCase()}</option>`)}
      </select>
      <button @click=${() => change({ areServicesOn: !state.areServicesOn })}>
        Switch services ${state.areServicesOn ? 'off' : 'on'}
      </button>
      <select aria-label="Go to" @change=${onPlace}>
        <option>Go to …</option>
        ${places.map(({ label }) => html`<option>${label}</option>`)}
      </select>`,
};
