import { Toggle, type ToggleCallback, type ToggleOptions } from '../../widgets/toggle.ts';
import { createDiv, removeClass } from '../../core/dom/elements.ts';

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
