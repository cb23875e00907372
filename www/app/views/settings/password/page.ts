import { createDiv } from '../../../core/dom/elements.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../../core/view/view.ts';
import { closePage, pageBody } from '../pages/frame.ts';
import { changePasswordView } from './form.ts';

interface PasswordInit {
  /** Leaves out Cancel and the title: a dialog or a pop-up has its own, and is closed by its owner. */
  hideCancelBtn?: boolean;
  headingMessage?: string;
  done?: (isChanged: true) => void;
  onCancel?: () => void;
}

export function viewchangePassword(view: JSView, init: PasswordInit): void {
  const { hideCancelBtn, headingMessage, done, onCancel = () => closePage(view) } = init;
  LOG.d('App', 'User navigated to Change Password View');
  kivo.logCheckpoint(alt.checkpoint.ViewChangePassword);
  const container = hideCancelBtn
    ? createDiv(view.container, 'password-page')
    : createDiv(pageBody(view, Locale.S.ChangePassword), 'password-page settings-form');
  new changePasswordView(container, {
    headingMessage,
    onCancel: hideCancelBtn ? undefined : onCancel,
    onDone() {
      if (!hideCancelBtn) closePage(view);
      done?.(true);
    },
  });
}
