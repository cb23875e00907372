import { LitElement } from 'lit';

/** How long an element may be out of the page to count as moved, in ms. */
export const moveTime = 10;

/** Defines the element, unless a second copy of the library or the page itself has taken the name. */
export function define(name: string, element: CustomElementConstructor): void {
  if (!customElements.get(name)) customElements.define(name, element);
}

/**
 * A part of an element library, drawn into the page's own tree. Hosts move whole libraries between their pages,
 * which disconnects every part. So release everything in `gone`, not in `disconnectedCallback`.
 */
export class BaseElement extends LitElement {
  #leaving?: ReturnType<typeof setTimeout>;

  protected override createRenderRoot(): HTMLElement {
    return this;
  }

  override connectedCallback(): void {
    clearTimeout(this.#leaving);
    super.connectedCallback();
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.#leaving = setTimeout(() => this.gone(), moveTime);
  }

  /** Called when the element has left the page for good. For classes that extend this one. */
  protected gone(): void {}

  /** Tells the element's owner. The event doesn't bubble. */
  protected emit(name: string, detail?: unknown): void {
    this.dispatchEvent(new CustomEvent(name, { detail }));
  }
}
