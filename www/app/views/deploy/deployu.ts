import { stdHeader } from '../header/std-header.ts';
import { templates } from '../../../templates/templates.g.ts';
import { build } from '../../core/build.ts';
import type { Message } from '../../core/bus.ts';
import { handleClick } from '../../core/dom/events.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import type { JSView } from '../../core/view/view.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { endSubmission } from '../../deploy/codes.ts';
import { dropImport } from '../../deploy/import/run.ts';
import { DEPLOYU } from '../../deploy/deployu.ts';
import { dropConfig } from '../../deploy/login/config-login.ts';
import {
  VIEW_REQUEST,
  viewState,
  type ControlName,
  type DeployuInit,
  type ViewRequest,
} from '../../deploy/view-state.ts';
import { closeTopLayer } from '../main/pages/back.ts';
import { makePages } from './pages/index.ts';
import type { deployuPage } from './pages/page.ts';
import { Pager } from './pager.ts';

/** The number of taps on the logo that lead to the login by server, name and password, a hidden feature. */
const MANUAL_TAPS = 3;
/** The number of taps on the title that switch the cloud sign-in to the development tenant, a hidden feature. */
const TENANT_TAPS = 11;

/** The view in which the user deploys the client and logs in. */
export function viewdeployu(view: JSView, init: DeployuInit): void {
  LOG.i('deployu', 'User navigated to deployu Page');
  viewState.init = init;
  DEPLOYU.enableFullManualLogin(Boolean(init.changeCredentials));
  if (build.browser) {
    const { autoLogin } = init;
    view.loadSubView('login', { doLogin: DEPLOYU.doManualLogin, autoLogin }, view.container);
    return;
  }
  const { container } = init.changeCredentials ? stdHeader(view, { title: Locale.S.LoginCred }) : view;
  const frame = ViewUtils.initElement(container, templates.deployu);

  const pages = makePages(frame.pagerCont, init);
  const names = Object.keys(pages) as (keyof typeof pages)[];
  const list: deployuPage[] = Object.values(pages);
  const pager = new Pager(frame.pagerCont, list, names.indexOf('SPINNER'), (page) => page.onShown());
  viewState.controls = pages;
  viewState.afterTurning = (action) => pager.afterTurning(action);
  viewState.pages = Object.fromEntries(names.map((name, index) => [name, index]));

  const carryOut = (request: ViewRequest): void => {
    switch (request.message) {
      case 'setPagerPage':
        return pager.show(request.page, request.noTransition);
      case 'setFocus': {
        const [page, field] = ownerOf(request.controlName);
        const focus = () => page === pager.current && field?.focus();
        // On a phone, the soft keyboard would open while the page moves.
        if (METRICS.STATIC_LAYOUT) focus();
        return pager.afterTurning(focus);
      }
      case 'updateControlValue': {
        const [page, field] = ownerOf(request.controlName);
        field?.setValue(request.value);
        return page?.refreshApply();
      }
      case 'setControlVisibility': {
        const control = list.map(({ optional }) => optional.get(request.controlName)).find(Boolean);
        if (control) control.hidden = !request.visible;
        return undefined;
      }
      case 'showAccount':
        return pages.PASSWORD.showAccount(request);
      case 'simpleDeployment':
        pages.MANUAL_LOGIN.fill(DEPLOYU.getImportCredentials());
        return openManualLogin();
      case 'showErrorPage':
        LOG.e('deployu', `showErrorPage: message: ${request.errorMessage}`);
        pages.ERROR.setMessage(request.errorMessage ?? Locale.S.NoConnection);
        return DEPLOYU.whatNext('error');
    }
  };
  const ownerOf = (name: ControlName) => {
    const page = list.find(({ fields }) => fields.has(name));
    return [page, page?.fields.get(name)] as const;
  };
  view.handleMessage((message: Message) => {
    if (message.name === VIEW_REQUEST) carryOut(message);
    // The soft keyboard covers half of the window: scroll to the field and the buttons, which are at the end.
    else if (message.name === 'resize') frame.loginContent.scrollTop = frame.loginContent.scrollHeight;
  });

  // In the settings, the back action leads to the page before.
  if (!init.changeCredentials) kivo.app.onBack = () => void (closeTopLayer() || pager.current.goBack());

  view.signal.addEventListener('abort', endSubmission);
  view.signal.addEventListener('abort', dropImport);
  view.signal.addEventListener('abort', dropConfig);

  const afterTaps = (element: HTMLElement, wanted: number, act: () => void) => {
    let taps = 0;
    handleClick(element, () => {
      if (++taps >= wanted) act();
    });
  };
  afterTaps(frame.logo, MANUAL_TAPS, openManualLogin);
  afterTaps(frame.loginTitle, TENANT_TAPS, () => SETTINGS.set('ferrunTenant', 'dev'));
  DEPLOYU.start();
}

function openManualLogin(): void {
  DEPLOYU.enableFullManualLogin(true);
  DEPLOYU.whatNext('changeCredentials');
}
