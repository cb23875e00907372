import type { JSView } from '../../../core/view/view.ts';
import { showConferencingPage } from './conferencing.ts';

/** The screen of the active meet. It lives as long as the main view, and the kind of meets doesn't change meanwhile. */
export function viewzebmeet(view: JSView): void {
  showConferencingPage(view);
}
