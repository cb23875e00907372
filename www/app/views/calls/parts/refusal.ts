import { Locale } from '../../../core/locale.ts';
import { format } from '../../../core/namespace.ts';
import { autoDismissToast } from '../../../widgets/notices/notices.ts';

/** The call rings on, and nothing is in the way of a second try. */
export function tellAnswerRefused(): void {
  autoDismissToast(format(Locale.S.RequestFailed, 'Answer'));
}
