import type * as Renderer from 'adaptivecards';
import { html, nothing, type PropertyValues } from 'lit';
import { build } from '../../../app/core/build.ts';
import { holdBackground, holdBackInMessage } from '../../../app/core/dom/pixels.ts';
import { define } from '../../elements/base.ts';
import { fieldsOf, parseRecord, textOf } from '../message-item/content/bodies.ts';
import { log } from '../services/log.ts';
import { openLink } from './actions/action-card-helper.ts';
import { withSafeAddresses } from './actions/card-document.ts';
import { sendWebhookPayload } from './actions/webhook.ts';
import { BaseCardComponent } from './card-host.ts';
import { isRepeated } from './directives.ts';
import { load } from './script-loader.ts';

declare const __RENDERER_DIGEST__: string;

const componentName = 'adaptive-card-renderer';

/** Loads the renderer with the first card: it is large, and few people ever need it. */
async function loadRenderer(): Promise<typeof Renderer> {
  const { address, digest } = build.settings.adaptiveCards;
  await load({ name: 'adaptivecards', src: address, integrity: digest || __RENDERER_DIGEST__ });
  return (window as unknown as { AdaptiveCards: typeof Renderer }).AdaptiveCards;
}

/** Stops the second click of a double click: the renderer's action event doesn't tell which click raised it. */
const swallowRepeated = {
  capture: true,
  handleEvent: (click: MouseEvent) =>
    isRepeated(click) && (click.target as Element).closest('button') && click.stopPropagation(),
};

/** An Adaptive Card, or its message's fallback text. */
class AdaptiveCardRendererComponent extends BaseCardComponent {
  static override properties = {
    body: { attribute: false },
    fallbackText: { attribute: false },
    drawing: { state: true },
  };

  declare body: string;
  declare fallbackText: string;
  /** Null when the card can't be drawn. */
  declare private drawing: HTMLElement | null | undefined;
  #release: (() => void) | undefined;

  protected override willUpdate(changed: PropertyValues): void {
    const mayWorkNow = this.drawing === null && changed.has('isOffline') && !this.isOffline;
    if (changed.has('body') || mayWorkNow) void this.#initialize(this.body);
  }

  protected override gone(): void {
    super.gone();
    this.#release?.();
  }

  async #initialize(body: string): Promise<void> {
    const renderer = await loadRenderer().catch(
      log.failure('AdaptiveCardRendererComponent.initialize() failure '),
    );
    if (body !== this.body || this.signal.aborted) return;
    this.#release?.();
    this.drawing = renderer ? this.#renderCard(renderer) : null;
  }

  #renderCard({ AdaptiveCard }: typeof Renderer): HTMLElement | null {
    try {
      const card = new AdaptiveCard();
      card.parse(withSafeAddresses(parseRecord(this.body)));
      card.onExecuteAction = (action) => this.#executeAction(action);
      const drawing = card.render();
      if (!drawing?.childElementCount) throw new Error('The card holds nothing to show');
      drawing.querySelectorAll('img').forEach(holdBackInMessage);
      [drawing, ...drawing.querySelectorAll<HTMLElement>('[style]')].forEach(holdBackground);
      this.#release = () => card.releaseDOMResources();
      return drawing;
    } catch (error) {
      log.error('AdaptiveCardRendererComponent.renderCard() failure ', error);
      return null;
    }
  }

  #executeAction(action: Renderer.Action): void {
    const { host } = this;
    if (!host || this.isOffline) return;
    // The address is taken from the card itself: what the user types into its inputs must not replace it.
    const { type, title, url, data } = fieldsOf(action.toJSON());
    const pressed = { title: textOf(title) };
    if (type === 'Action.OpenUrl') return openLink(host, url, pressed, componentName);
    if (type !== 'Action.Submit')
      return log.error(`AdaptiveCardRendererComponent.executeAction() unknown action ${type}`);
    const request = fieldsOf(data);
    const method = textOf(request.method).toUpperCase() || 'POST';
    void sendWebhookPayload(host, { method, url: request.url, body: request.body }, pressed, componentName);
  }

  protected override render() {
    return html`<div data-e2e="ms-action-card" class=${this.isOffline ? 'card-offline' : ''}>
      ${this.drawing === null ? html`<div class="content">${this.fallbackText}</div>` : nothing}
      <div
        id="cardContainer"
        class=${this.drawing === undefined ? 'loading-image' : ''}
        @click=${swallowRepeated}
      >
        ${this.drawing}
      </div>
    </div>`;
  }
}

define('adaptive-card-renderer', AdaptiveCardRendererComponent);
