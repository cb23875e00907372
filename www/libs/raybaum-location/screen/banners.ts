import { html, nothing, type TemplateResult } from 'lit/html.js';
import { helper } from '../helper/connection.ts';
import { log } from '../log.ts';
import { installerUrl } from '../model/installers.ts';
import type { LocationError } from '../model/records.ts';
import { hostBuild } from '../settings.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';

export function link(label: string, act: () => void, name?: string): TemplateResult {
  return html`<button type="button" class="raybaum-link" aria-label=${name ?? nothing} @click=${act}>
    ${label}
  </button>`;
}

function banner(look: 'info' | 'error', text: string, actions: unknown = nothing): TemplateResult {
  const [role, live] = look === 'error' ? ['alert', 'assertive'] : ['status', 'polite'];
  return html`<div class="raybaum-banner ${look}" role=${role} aria-live=${live}>
    <span class="icon icon-${look}"></span>
    <p>${text}</p>
    ${actions}
  </div>`;
}

export function errorView(text: string, close: unknown = nothing): TemplateResult {
  return html`<div id="error-wrapper" tabindex="-1">${banner('error', text, close)}</div>`;
}

/**
 * The present error. It can be closed, except for the news that the helper has stopped, which stays until it runs
 * again.
 */
export function currentErrorView({ code, text }: LocationError): TemplateResult {
  const close = () => state.currentError$.next(undefined);
  return errorView(text, code === 'NetworkHelperNotRunning' ? nothing : link(t('close'), close));
}

export function loadingView(): TemplateResult {
  return html`<div class="raybaum-banner info" role="status">
    <span class="raybaum-spinner"></span>
    <p>${t('gettingSavedLocation')}</p>
  </div>`;
}

export const virtualNotice = (): TemplateResult => banner('info', t('virtualEnvText'));

export function helperBanner(isUpdate: boolean): TemplateResult {
  const { downloads, learnMore } = hostBuild().settings.networkHelper;
  const url = installerUrl(downloads);
  const onDownload = () => log.info('Vorlund Network Helper download started.');
  const download = url
    ? html`<a class="raybaum-link" href=${url} download target="_blank" rel="noopener" @click=${onDownload}
        >${t('vnh.installationLinkText')}</a
      >`
    : nothing;
  if (isUpdate) return banner('info', t('vnh.downloadLatest'), download);
  const explain = () => helper.learnMoreLaunched$.next(new URL('/legal/dynamic-e911', learnMore).href);
  return banner('error', t('vnh.installText'), [link(t('vnh.learnMoreLinkText'), explain), download]);
}
