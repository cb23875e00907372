import { ce, setClass } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { copyText } from '../../core/dom/page.ts';
import { dialogBase } from '../../widgets/dialogs/dialog-base.ts';

/** In ms: the button shows that it has copied. */
const FLASH = 400;

/** Shows a file's link to be copied. It is never opened here: the service may name anything. */
export function showShareDialog(link: string): void {
  const { Share, Copy, Done } = Locale.S;
  const canCopy = document.queryCommandSupported('copy');
  const dialog = new dialogBase(Share, canCopy ? 2 : 1, '', null, { closeOnClick: true });
  const field = ce('input', 'std-input share-input', '', dialog.controls.form);
  Object.assign(field, { value: link, readOnly: true, ariaLabel: Share });
  if (canCopy) {
    const press = () => {
      copyText(link);
      setClass(copy.wrapper, 'highlight', true);
      setTimeout(() => setClass(copy.wrapper, 'highlight', false), FLASH);
    };
    const copy = dialog.addButton(Copy, null, press, true);
  }
  dialog.addMainButton(Done);
}
