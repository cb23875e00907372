import { nothing, render } from 'lit/html.js';
import { define, moveTime } from './base.ts';

/**
 * The inputs of a component. A state has a value that can be read. A command can only be set, and runs at every
 * assignment.
 */
export type Inputs = Readonly<Record<string, 'state' | 'command'>>;

/** The states that have changed since the last call, each with its previous value. */
export type Changes = ReadonlyMap<string, unknown>;

export type Emit = (output: string, detail?: unknown) => void;

/** The implementation of a published element. Its inputs are properties of that name. */
export interface Component {
  changed(changes: Changes): void;
  started(): void;
  /** Draws into the host at once, with lit's `render`. */
  draw(): void;
  /** Called when the host has moved the element in the page: the browser then forgets scroll positions. */
  moved?(): void;
  destroyed(): void;
}

/** `children` are the nodes that the page has put into the element. The component places them or leaves them out. */
type Create = (host: HTMLElement, emit: Emit, children: readonly Node[]) => Component;

/** The pause between two drawings where no frame comes, as in a background page, in ms. */
const frameTime = 16;

const dashed = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
const fieldsOf = (owner: object) => owner as Record<string, unknown>;

/** Defines a custom element. Its properties are the component's inputs, its events the component's outputs. */
export function publish(
  name: string,
  inputs: Inputs,
  create: Create,
  onError: (error: unknown) => void = reportError,
  /** Functions of the component that pages may call on the element. */
  methods: readonly string[] = [],
): void {
  const names = Object.keys(inputs);
  const links = new WeakMap<HTMLElement, Link>();

  class Published extends HTMLElement {
    static observedAttributes = names.map(dashed);

    constructor() {
      super();
      links.set(this, new Link(this, inputs, create, onError));
      // Values assigned before the element was defined are own properties, and would hide the setters of the class.
      for (const input of names.filter((each) => Object.hasOwn(this, each))) {
        const value = fieldsOf(this)[input];
        delete fieldsOf(this)[input];
        fieldsOf(this)[input] = value;
      }
    }

    connectedCallback(): void {
      links.get(this)!.attach();
    }

    disconnectedCallback(): void {
      links.get(this)!.detach();
    }

    attributeChangedCallback(attribute: string, _old: string | null, value: string | null): void {
      fieldsOf(this)[names[Published.observedAttributes.indexOf(attribute)]!] = value;
    }
  }

  for (const input of names) {
    Object.defineProperty(Published.prototype, input, {
      get(this: HTMLElement) {
        return links.get(this)?.read(input);
      },
      set(this: HTMLElement, value: unknown) {
        links.get(this)?.write(input, value);
      },
    });
  }
  for (const method of methods) {
    fieldsOf(Published.prototype)[method] = function (this: HTMLElement, ...values: unknown[]) {
      return (links.get(this)?.read(method) as ((...values: unknown[]) => unknown) | undefined)?.(...values);
    };
  }
  define(name, Published);
}

/** Links an element to its component. The element may have several components in its life, one after another. */
class Link {
  #host: HTMLElement;
  #inputs: Inputs;
  #create: Create;
  #onError: (error: unknown) => void;
  #component?: Component;
  #children: readonly Node[] = [];
  #early = new Map<string, unknown>();
  #changes = new Map<string, unknown>();
  #cancelPass?: () => void;
  #leaving?: ReturnType<typeof setTimeout>;

  constructor(host: HTMLElement, inputs: Inputs, create: Create, onError: (error: unknown) => void) {
    this.#host = host;
    this.#inputs = inputs;
    this.#create = create;
    this.#onError = onError;
  }

  read(input: string): unknown {
    if (this.#inputs[input] === 'command') return undefined;
    return this.#component ? fieldsOf(this.#component)[input] : this.#early.get(input);
  }

  write(input: string, value: unknown): void {
    if (!this.#component) return void this.#early.set(input, value);
    if (this.#inputs[input] === 'state' && Object.is(this.read(input), value)) return;
    this.#handOver(input, value);
    if (this.#changes.size) this.#schedulePass();
  }

  attach(): void {
    clearTimeout(this.#leaving);
    this.#guard(() => (this.#component ? this.#component.moved?.() : this.#start()));
  }

  detach(): void {
    clearTimeout(this.#leaving);
    this.#leaving = setTimeout(() => this.#destroy(), moveTime);
  }

  #start(): void {
    const host = this.#host;
    // Comments stay: one of them marks where lit has drawn for the component before.
    const children = [...host.childNodes].filter((node) => !(node instanceof Comment));
    for (const child of children) child.remove();
    this.#children = children;
    const emit: Emit = (output, detail) => {
      if (host.isConnected) host.dispatchEvent(new CustomEvent(output, { detail }));
    };
    const component = (this.#component = this.#create(host, emit, children));
    const early = this.#early;
    this.#early = new Map();
    for (const input of Object.keys(this.#inputs)) {
      if (early.has(input)) this.#handOver(input, early.get(input));
    }
    this.#guard(() => component.changed(this.#takeChanges()));
    this.#guard(() => component.started());
    component.draw();
  }

  #handOver(input: string, value: unknown): void {
    const fields = fieldsOf(this.#component!);
    if (this.#inputs[input] === 'state' && !this.#changes.has(input)) this.#changes.set(input, fields[input]);
    this.#guard(() => (fields[input] = value));
  }

  #schedulePass(): void {
    if (this.#cancelPass) return;
    const pass = () => {
      this.#guard(() => this.#component?.changed(this.#takeChanges()));
      this.#guard(() => this.#component?.draw());
    };
    const frame = requestAnimationFrame(pass);
    const timer = setTimeout(pass, frameTime);
    this.#cancelPass = () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }

  #takeChanges(): Changes {
    const changes = this.#changes;
    this.#changes = new Map();
    this.#cancelPass?.();
    this.#cancelPass = undefined;
    return changes;
  }

  #destroy(): void {
    this.#takeChanges();
    this.#guard(() => this.#component?.destroyed());
    this.#component = undefined;
    // Emptied by lit: if this were done by hand, lit would not draw for the next component.
    render(nothing, this.#host);
    this.#host.prepend(...this.#children);
  }

  #guard(step: () => unknown): void {
    try {
      step();
    } catch (error) {
      this.#onError(error);
    }
  }
}
