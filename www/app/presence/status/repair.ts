import { nullFunc } from '../../core/namespace.ts';
import { bareNumber } from '../../server/user/phones/device-texts.ts';
import { oneNumberServiceActive } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { updateStatus } from './list.ts';
import { PBX_DEFAULT, type DynamicStatus, type Forward } from './record.ts';
import { statuses } from './state.ts';

/**
 * Resets forwards to a group of the user's phones, which call servers don't support. Without an id, in all statuses.
 */
export function correctForwardStatusDestinations(id?: number): void {
  USER.getDestinations().then(() => {
    if (!USER.accountHasMDUG()) return;
    for (const status of statuses.list) if (id === undefined || status.id === id) correctForwards(status);
  }, nullFunc);
}

function correctForwards(status: DynamicStatus): void {
  const forwards = status.forwardList?.forward ?? [];
  const isWrong = ({ destinationId }: Forward) => USER.isDestinationMDUG(destinationId);
  if (status.isEditable === false || forwards.length < 2 || !forwards.some(isWrong)) return;
  status.forwardList = {
    forward: forwards.map((each) => (isWrong(each) ? { ...each, destinationId: PBX_DEFAULT } : each)),
  };
  updateStatus(status).catch(nullFunc);
}

export function namesRemoteExtension({ selectedRemoteExtension }: DynamicStatus): boolean {
  return (
    oneNumberServiceActive() &&
    Boolean(selectedRemoteExtension && USER.fetchTerminalData().remoteExtensionList)
  );
}

/** Updates a status whose remote extension has become one of the terminal's own since it was saved, or no longer is. */
export async function reconcileRemoteExtension(status: DynamicStatus): Promise<void> {
  const wanted = status.selectedRemoteExtension;
  const found = USER.destinations?.find(
    ({ number, convertedNumber }) => bareNumber(number) === bareNumber(wanted) || convertedNumber === wanted,
  );
  const remote = found?.remoteExtension ? found : undefined;
  const listed = USER.fetchTerminalData().remoteExtensionList?.find(
    (each) => each === wanted || each === remote?.convertedNumber,
  );
  if (listed && status.userDefinedRE) {
    await updateStatus({ ...status, userDefinedRE: false, selectedRemoteExtension: listed });
  } else if (!listed && remote) {
    await updateStatus({
      ...status,
      userDefinedRE: true,
      selectedRemoteExtension: bareNumber(remote.number),
    });
  }
}
