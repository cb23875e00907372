import { templates } from '../../templates/templates.g.ts';
import { ViewUtils } from '../core/view-utils.ts';
import type { JSView } from '../core/view.ts';

/** How the login view is opened: with a login of its own accord, and whether the last one was refused. */
export interface DeployuInit {
  autoLogin?: boolean;
  authFailed?: boolean;
}

/** The place where a person deploys and logs in. */
export function viewdeployu(view: JSView, _init: DeployuInit): void {
  const frame = ViewUtils.initElement(view.container, templates.deployu);
  frame.heading.focus();
}
