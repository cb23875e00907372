import { Subject } from 'rxjs';
import { follow } from '../helpers/follow.ts';

interface ChatTheme {
  name: string;
  /** CSS custom properties, with their "--". */
  properties: Record<string, string>;
}

/** For each of the app's tokens, the properties that take it. */
const propertiesByToken = {
  surface: 'background background-modal background-options background-input',
  'surface-second':
    'background-secondary background-one background-attachment background-audio placeholder-loader-color text-area-disabled-background disconnected-dialog-background offline-dialog-background',
  hover: 'background-hover row-hover table-hover',
  pressed: 'placeholder-loader-background',
  text: 'default-color svg-hover drop-box-title emoji-picker-text disconnected-dialog-color offline-dialog-color',
  'text-second':
    'default-sub-color-dark default-sub-color-light date-color svg-regular svg-regular-new close-button placeholder-color type-message-color audio-times-color',
  line: 'default-border exit-snapshot-border scrollbar-color audio-duration-background',
  edge: 'edit-text-area-border-color',
  action: 'primary primary-color',
  'action-strong': 'link-color unread-dialog-color info-dialog-color',
  'action-tint': 'background-mine unread-dialog-background info-dialog-background',
  danger: 'error item-area-unread-color record-dialog-remove-color recording-active-red',
  'danger-strong': 'error-one-time-dialog-color error-permanent-dialog-color',
  'danger-tint': 'error-one-time-dialog-background error-permanent-dialog-background',
  'shadow-small': 'button-shadow',
  shadow: 'dark-shadow',
  none: 'scrollbar-background error-permanent-dialog-restart-button-background',
};

/** The dark theme's tokens begin with "--night-". */
function themeOf(name: 'light' | 'dark'): ChatTheme {
  const properties: Record<string, string> = { '--current-theme': name };
  for (const [token, names] of Object.entries(propertiesByToken)) {
    const value = token === 'none' ? 'transparent' : `var(--${name === 'dark' ? 'night-' : ''}${token})`;
    for (const property of names.split(' ')) {
      // A banner's background is a gradient.
      const ends = property.endsWith('-dialog-background') ? ['-gradient-start', '-gradient-end'] : [''];
      for (const end of ends) properties[`--${property}${end}`] = value;
    }
  }
  return { name, properties };
}

class ThemeService {
  readonly themeChange = new Subject<ChatTheme>();
  #themes: ChatTheme[];
  #active: string;

  constructor(themes: ChatTheme[], active: string) {
    this.#themes = themes;
    this.#active = active;
  }

  getTheme(name: string): ChatTheme {
    const theme = this.#themes.find((each) => each.name === name);
    if (!theme) throw new Error(`Theme not found: '${name}'`);
    return theme;
  }

  getActiveTheme(): ChatTheme {
    return this.getTheme(this.#active);
  }

  setTheme(name: string): void {
    const theme = this.getTheme(name);
    this.#active = name;
    this.themeChange.next(theme);
  }

  updateTheme(name: string, properties: Record<string, string>): void {
    const theme = this.getTheme(name);
    theme.properties = { ...theme.properties, ...properties };
    if (name === this.#active) this.themeChange.next(theme);
  }

  /** Gives an element and all in it the active theme, and the following ones until the signal is aborted. */
  apply(element: HTMLElement, signal?: AbortSignal): void {
    const write = ({ name, properties }: ChatTheme) => {
      for (const [property, value] of Object.entries(properties)) element.style.setProperty(property, value);
      element.style.colorScheme = name;
    };
    write(this.getActiveTheme());
    if (signal) follow(this.themeChange, signal, write);
  }
}

export const themeService = new ThemeService([themeOf('light'), themeOf('dark')], 'light');
