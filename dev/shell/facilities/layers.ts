import { html } from 'lit/html.js';
import { provide, shell, type Facility } from '../shell.ts';

/** In fractions of the window. */
type Area = { left: number; top: number; right: number; bottom: number };

/** A view of a native part. It is visible after the page has added it. */
interface NativeView {
  readonly element: HTMLElement;
  /** Called when the page has removed the view. */
  onRemoved(): void;
}

/** Handles the page's commands for one layer. Places are fractions of the window. */
type Control = (command: number, values: number[]) => void;

export const [ADD, REMOVE, RESIZE, SHOW] = [0, 1, 2, 3];

/** The layers' handlers by name. */
export const controls = new Map<string, Control>();
/** The element behind the page that contains the views. */
const ground = document.createElement('div');
let isTransparent = false;
/** The areas in which the page takes the touches. Undefined if it takes all. */
let pageAreas: Area[] | undefined;

export function registerView(name: string, view: NativeView): void {
  controls.set(name, (command, values) => control(view, command, values));
  view.element.id = `native-${name}`;
  Object.assign(view.element.style, { position: 'absolute', visibility: 'hidden' });
  ground.append(view.element);
}

/** The views behind the page: their places, when they are visible through it, and which touches they take. */
export const nativeLayers: Facility = {
  name: 'Layers',
  install() {
    const pluginUiControl = (command: number, _plugin: string, name: string, ...values: number[]) =>
      controls.get(name)?.(command, values);
    provide('Quendar', { pluginUiControl, makeUITransparent, setUiResponseMap });
    Object.assign(ground.style, { position: 'fixed', inset: '0', pointerEvents: 'none' });
    // Outside of the body, which belongs to the app.
    addEventListener('DOMContentLoaded', () => document.documentElement.append(ground));
    addEventListener('resize', arrange);
    arrange();
    shell.hands.layers = {
      isTransparent: () => isTransparent,
      /** Whether the page or a native view gets a touch at this point of the window. */
      takerAt: (x: number, y: number) => (isPages(x / innerWidth, y / innerHeight) ? 'page' : 'native'),
    };
  },
  panel: () =>
    html`<p>
      The page is ${isTransparent ? 'transparent' : 'opaque'}, and takes
      ${pageAreas ? `the touches in ${pageAreas.length} areas` : 'all touches'}.
    </p>`,
};

function control({ element, onRemoved }: NativeView, command: number, values: number[]): void {
  const { style } = element;
  if (command === ADD || command === RESIZE) {
    const [left, top, width, height] = values.map((fraction) => `${100 * fraction}%`);
    Object.assign(style, { left, top, width, height, pointerEvents: 'auto' });
  }
  if (command === ADD) Object.assign(style, { visibility: '', display: '', zIndex: values[4] });
  else if (command === SHOW) style.display = values[0] ? '' : 'none';
  else if (command === REMOVE) {
    style.visibility = 'hidden';
    onRemoved();
  }
}

function makeUITransparent(transparent: number): void {
  isTransparent = Boolean(transparent);
  arrange();
}

/**
 * Reads the page's areas: the first number says who takes touches outside of them, and five numbers follow for
 * each.
 */
function setUiResponseMap(text: string): void {
  const [pageTakesRest = 1, ...numbers]: number[] = text ? JSON.parse(text) : [];
  const areas: Area[] = [];
  while (numbers.length > 0) {
    const [pageTakes, left = 0, top = 0, width = 0, height = 0] = numbers.splice(0, 5);
    if (pageTakes) areas.push({ left, top, right: left + width, bottom: top + height });
  }
  pageAreas = pageTakesRest ? undefined : areas;
  arrange();
}

function isPages(x: number, y: number): boolean {
  const holds = ({ left, top, right, bottom }: Area) => x >= left && x < right && y >= top && y < bottom;
  return pageAreas?.some(holds) ?? true;
}

/** Brings the views to the front wherever they take the touches, as a browser gives a touch to what is in front. */
function arrange(): void {
  Object.assign(ground.style, {
    visibility: isTransparent ? '' : 'hidden',
    zIndex: pageAreas ? '1000' : '-1',
    clipPath: pageAreas ? `path('M0 0${cellsOutside(pageAreas).join('')}')` : '',
  });
}

/**
 * The parts of the window outside of all areas. It is cut along the areas' edges, and the outlines of the free
 * pieces are returned.
 */
function cellsOutside(areas: Area[]): string[] {
  const spans = (edges: number[]) => {
    const sorted = [...new Set([0, 1, ...edges])].sort((a, b) => a - b);
    return sorted.slice(1).map((end, at) => [sorted[at]!, end] as const);
  };
  const columns = spans(areas.flatMap(({ left, right }) => [left, right]));
  const rows = spans(areas.flatMap(({ top, bottom }) => [top, bottom]));
  return rows.flatMap(([top, bottom]) =>
    columns
      .filter(([left, right]) => !isPages((left + right) / 2, (top + bottom) / 2))
      .map(([left, right]) => {
        const [x, y] = [left * innerWidth, top * innerHeight];
        return `M${x} ${y}H${right * innerWidth}V${bottom * innerHeight}H${x}Z`;
      }),
  );
}
