import { build } from '../../core/build.ts';
import { Messenger } from '../../core/bus.ts';
import { ce } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { neighbours, type UserStatus } from '../../neighbours.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { WSP } from '../../server/socket/index.ts';
import { OptionsDialog } from '../../widgets/dialogs.ts';

const TAG = 'availDropdown';
/** The id of the entry that leads to the page of statuses. */
const MANAGE = 0;

/** Has one of the user's statuses chosen, and sets it. Without a callback, their ring groups show as well. */
export class AvailabilityChooser {
  private readonly onChosen: ((status: UserStatus) => void) | undefined;

  constructor(onChosen?: (status: UserStatus) => void) {
    const { Availability, ManageStatus } = Locale.S;
    this.onChosen = onChosen;
    const statuses = neighbours.STATUS?.getStatuses().filter(({ id }) => id !== MANAGE) ?? [];
    const options = [...statuses, { id: MANAGE, name: ManageStatus }];
    // The dialog sorts the list itself.
    new OptionsDialog<UserStatus>(
      Availability,
      options,
      (index) => void this.choose(options[index]),
      drawRow,
      {
        closeOnClick: true,
        dialogName: Availability,
        ringGroup: !onChosen,
      },
    );
  }

  private async choose(status?: UserStatus): Promise<void> {
    if (status?.id === MANAGE) {
      Messenger.sendBroadcastMessage({ name: 'showSubPage', view: 'statuses', minimiseCall: true });
    } else if (status && (await this.updateStatus(status))) this.onChosen?.(status);
  }

  /** Tells whether the status is in force now. */
  async updateStatus(status: UserStatus): Promise<boolean> {
    const { STATUS } = neighbours;
    if (!STATUS || WSP.getStatus() !== WSP.WSP_Success) return false;
    LOG.i(TAG, `Setting the status ${status.name}`);
    try {
      await STATUS.setCurrentStatus(status);
    } catch (error) {
      LOG.w(TAG, `The status was not set: ${stringifyError(error)}`);
      return false;
    }
    if (build.ios && !neighbours.Ferrun?.getIsEnabled()) followWithPushes(status);
    return true;
  }
}

function drawRow(row: HTMLElement, { id, name = '' }: UserStatus): void {
  if (id === MANAGE) ce('span', 'manage-status-pres', `${name} >>`, row);
  else ce('span', 'avail-stat pres-stat', name, row);
}

/** A phone that sleeps is woken for chats only in a status that takes them. */
function followWithPushes({ availabilities }: UserStatus): void {
  const takesChats = Boolean(availabilities?.availability?.includes('AvailableIM'));
  if (takesChats === SETTINGS.get('notify.chat')) return;
  SETTINGS.set('notify.chat', takesChats);
  neighbours.PUSH_HANDLER?.updateServerSettings();
}
