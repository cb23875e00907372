import { Locale } from '../../core/locale.ts';
import type { View } from '../../core/view/view.ts';
import { RAYBAUM } from '../../e911/index.ts';
import { stdHeader } from '../header/std-header.ts';

export function viewRayBaum(view: View): void {
  RAYBAUM.openLocationUpdate(stdHeader(view, { title: Locale.S.EmergencyLocation }).container);
}
