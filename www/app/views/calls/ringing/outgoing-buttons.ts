import { unattended } from '../../../calls/ui/actions/selection.ts';
import { CALL_UI } from '../../../calls/ui/index.ts';
import { Locale } from '../../../core/locale.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import { FlexButtonRow } from '../../../widgets/flex-button.ts';
import { addClass } from '../../../core/dom/elements.ts';
import type { ButtonSet, RingingActions } from './button-set.ts';

/** The buttons while the other side rings, in the places that they have during the call. */
export function outgoingButtons(area: HTMLElement, actions: RingingActions): ButtonSet {
  const row = new FlexButtonRow('incall-buttons-bottom', area);
  const add = (name: string, label: string, press: () => void) => {
    const button = row.addFlexButton(name, '', press);
    button.addLabel(label, 'incall');
    button.lbl!.ariaHidden = 'true';
    button.picture.ariaLabel = label;
    return button;
  };
  const speaker = add('outgoing-speaker', Locale.S.Speaker, () => {
    speaker.pressed(!speaker.isPressed);
    unattended(CALL_UI.doToggleSpeakerphone(null, speaker.isPressed));
  });
  const end = add('outgoing-end', Locale.S.EndCall, () => actions.decline());
  speaker.setIcon('speaker');
  end.setIcon('hang-up');
  addClass(end.cont, 'end');
  return {
    update({ isSoftphone }) {
      speaker.cont.hidden = METRICS.STATIC_LAYOUT || !isSoftphone;
    },
  };
}
