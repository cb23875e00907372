import { Header, type HeaderOptions, type ViewHeader } from '../../views/header/header.ts';
import { Toggle, type ToggleCallback, type ToggleOptions } from '../../views/widgets/toggle.ts';
import { createDiv, removeClass } from '../elements.ts';
import type { View } from '../view.ts';

interface TitleOptions {
  title: string;
  options?: HeaderOptions;
}

/** Gives the view the standard header. */
export function stdHeader(view: View, { title, options }: TitleOptions, noContainer = false): ViewHeader {
  return Header.setHeader(view, title, { ...options, noContainer });
}

/** A frame whose content takes the height that its header and footer leave. */
export function vFluidDiv(withHeader: boolean, withFooter: boolean, parent: Node) {
  const wrapper = createDiv(parent, 'vfluid-outer');
  return {
    wrapper,
    header: withHeader ? createDiv(wrapper, 'vfluid-hf') : undefined,
    content: createDiv(wrapper, 'vfluid-content'),
    footer: withFooter ? createDiv(wrapper, 'vfluid-hf') : undefined,
  };
}

type StyleChange = [element: HTMLElement, property: string, value: string | null | undefined];

/** Sets style properties, given as element, property, value and so on; returns what puts the old ones back. */
export function setPropertiesList(...values: unknown[]): () => void {
  const earlier: StyleChange[] = [];
  for (let at = 0; at < values.length; at += 3) {
    const [element, property, value] = values.slice(at, at + 3) as StyleChange;
    const style = element.style as unknown as Record<string, string>;
    earlier.unshift([element, property, style[property]]);
    style[property] = value ?? '';
  }
  return () => void setPropertiesList(...earlier.flat());
}

export function removeClasses(element: Element, classNames: string): void {
  removeClass(element, classNames);
}

export function lowercase(value: unknown): string {
  return value ? String(value).toLowerCase() : '';
}

/** An on/off switch: container, change handler, classes, whether it is on, its two labels, options. */
export function onOffToggle(
  container: Node,
  callback?: ToggleCallback,
  cssClass?: string,
  checked?: boolean,
  ...rest: [leftLabel?: string, rightLabel?: string, options?: ToggleOptions]
): Toggle {
  const toggle = new Toggle(container, callback, cssClass, ...rest);
  if (checked) toggle.setCheck(true);
  return toggle;
}
