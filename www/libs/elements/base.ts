import { LitElement } from 'lit';

/** An element that is back in the page within this time was only moved. */
export const moveTime = 10;

/** Defines the element, unless a second copy of the library or the page itself has taken the name. */
export function define(name: string, element: CustomElementConstructor): void {
  if (!customElements.get(name)) customElements.define(name, element);
}

/**
 * An inner piece of an element library, drawn into the page's own tree. Hosts move whole libraries between their
 * pages, which disconnects every piece: so nothing ends in `disconnectedCallback`, and all in `gone`.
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

  /** The element has left the page and stayed away. */
  protected gone(): void {}

  /** Tells the owner, and nobody above it. */
  protected emit(name: string, detail?: unknown): void {
    this.dispatchEvent(new CustomEvent(name, { detail }));
  }
}
