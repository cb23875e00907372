import { on, send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { STATUS } from '../../presence/status/index.ts';
import type { DynamicStatus } from '../../presence/status/record.ts';
import { WSP } from '../../server/socket/index.ts';
import { dropdown } from '../../widgets/menus/dropdown.ts';
import { applyStatus } from '../footer/availability.ts';

/** The list from which the user picks their status. It shows a choice at once, and takes it back if it fails. */
export class AvailDropdown {
  private list!: dropdown<DynamicStatus>;
  /** Choices that the server has yet to answer. */
  private unanswered = 0;

  /** `leave` closes what it stands in. */
  createOrUpdateAvailDropdown(container: HTMLElement, leave: () => void, signal: AbortSignal): void {
    const { SelectStatus, ManageStatus, Availability } = Locale.S;
    const callBack = () => {
      leave();
      send('showSubPage', { view: 'statuses' });
    };
    const choose = (status: DynamicStatus) => void this.updateStatus(status);
    this.list = new dropdown(
      SelectStatus,
      container,
      choose,
      { title: ManageStatus, callBack },
      { alphabetical: true },
    );
    this.list.background.ariaLabel = Availability;
    for (const name of ['refreshStatus', WSP.STATUS_MESSAGE] as const) on(name, () => this.fill(), signal);
    signal.addEventListener('abort', () => this.list.dismiss());
    this.fill();
  }

  private fill(): void {
    if (this.unanswered || this.list.sliderShown) return;
    this.list.disable(kivo.app.launchedWithoutServer || WSP.getStatus() !== WSP.WSP_Success, false);
    const statuses = [...STATUS.getStatuses()];
    const current = STATUS.getCurrentStatus();
    const place = statuses.findIndex(({ id }) => id === current?.id);
    this.list.updateOptions(statuses, place, current?.name ?? Locale.S.SelectStatus);
  }

  async updateStatus(status: DynamicStatus): Promise<void> {
    this.unanswered++;
    await applyStatus(status);
    this.unanswered--;
    this.fill();
  }
}
