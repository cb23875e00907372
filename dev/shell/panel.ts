/*
 * Draws a drawer into a shadow root outside of the body and keeps it in step with `shell`.
 * `showPanel` draws once itself; later drawings come from the toggle event or from the shell's
 * watchers, and all go through `draw`, which reads the shared `isOpen`.
 */
import { html, nothing, render } from 'lit/html.js';
import { shell, type Facility } from './shell.ts';

const look = `
  :host { position: fixed; inset: 30% 0 auto auto; z-index: 100000; font: 12px/1.5 system-ui; color: #fff; }
  details { background: #1f2933; border-radius: 8px 0 0 8px; }
  details:not([open]) { opacity: 0.45; }
  details:not([open]) summary { padding: 8px 0; font-size: 9px; writing-mode: vertical-rl; }
  details[open] { width: 260px; max-height: 65vh; padding: 8px 12px; overflow: auto; }
  summary { display: block; cursor: pointer; }
  h2 { margin: 12px 0 4px; font-size: inherit; }
  ol, ul { margin: 0; padding: 0; list-style: none; }
  button { margin: 2px 2px 2px 0; font: inherit; }
`;

function section({ name, panel, mishaps }: Facility) {
  if (!panel && !mishaps) return nothing;
  // The mishaps are asked for again at each drawing, so the buttons can follow the facility's
  // state.
  const buttons = Object.entries(mishaps?.() ?? {}).map(
    ([text, happen]) => html`<button @click=${happen}>${text}</button>`,
  );
  return [html`<h2>${name}</h2>`, panel?.(), buttons];
}

/**
 * Shows a drawer at the window's edge. While it is closed it draws nothing, so that tests find only the app's own
 * texts.
 */
export function showPanel(facilities: Facility[]): void {
  const host = document.createElement('aside');
  host.ariaLabel = 'Native stand-in';
  const root = host.attachShadow({ mode: 'open' });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(look);
  root.adoptedStyleSheets = [sheet];
  // Outside of the body, which belongs to the app.
  document.documentElement.append(host);

  let isOpen = false;
  let frame = 0;
  const toggle = ({ target }: Event) => {
    isOpen = (target as HTMLDetailsElement).open;
    draw();
  };
  const draw = () =>
    render(
      html`<details @toggle=${toggle}>
        <summary>Shell</summary>
        ${isOpen ? facilities.map(section) : nothing}
      </details>`,
      root,
    );
  // A new change cancels the frame that the former one requested, so ten recorded calls in one
  // task lead to a single drawing, with the last state. A closed drawer requests none, as opening
  // it draws anyway.
  shell.watchers.push(() => {
    cancelAnimationFrame(frame);
    if (isOpen) frame = requestAnimationFrame(draw);
  });
  draw();
}
