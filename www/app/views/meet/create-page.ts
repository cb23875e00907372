import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../core/view/view.ts';
import type { Person } from '../../items/records.ts';
import { button } from '../../widgets/button.ts';
import { ConferenceForm } from './conference-form.ts';
import { StartButton } from './start-button.ts';

/** The menu's page on which a conference is set up. Afterwards it is ready for the next one. */
export function viewzebcreate(
  view: JSView,
  { contacts = [], name }: { contacts?: Person[]; name?: string } = {},
): void {
  kivo.logCheckpoint(alt.checkpoint.ViewAdHoc);
  const form = new ConferenceForm(view, 'adhocParticipants');
  form.picksAnew = true;
  const { buttons, title } = form.frame;

  function reset(): void {
    form.reset();
    start.wake();
  }
  function onStarted(isShown: boolean): void {
    if (view.viewRemoved || !isShown) return;
    reset();
    kivo.logCheckpoint(alt.checkpoint.AdhocStartedFromView);
  }
  const cancel = new button(Locale.S.Cancel, null, buttons, reset);
  const start = new StartButton(
    buttons,
    Locale.S.StartMeet,
    () => form.isValid,
    () =>
      form
        .start()
        .then(onStarted, (error: unknown) => LOG.w('ZEB', `The conference did not start: ${error}`)),
  );
  form.onChange = () => {
    start.update();
    cancel.enable(!form.isUntouched);
  };
  if (name) title.value = name;
  form.add(contacts);
  view.handleMessage(({ name }) => name === 'modeChanged' && send('noSubPageComplete'));
}
