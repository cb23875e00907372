import { get as getSetting } from '../../../core/settings/lookup.ts';
import { SETTINGS } from '../../settings/index.ts';
import { isSameId, type Destination } from './destination-record.ts';
import { USER } from '../index.ts';
import { build } from '../../../core/build.ts';

const SELECTED = 'selectedCallthrough';

/** Whether calls from this destination are dialled by the phone itself, to the call server's access number. */
export function isCallthroughDestination(destination: Destination): boolean {
  return isSelected(destination) || isHotDeskOfPhone(destination);
}

function isSelected({ number, convertedNumber, id, clCtiId }: Destination): boolean {
  const selected = getSetting(`${SELECTED}.number`);
  if (!selected || (number !== selected && convertedNumber !== selected)) return false;
  const [byId, byDevice] = [getSetting(`${SELECTED}.id`), getSetting(`${SELECTED}.clCtiId`)];
  return Boolean((byId && isSameId(byId, id)) || (byDevice && byDevice === clCtiId));
}

function isHotDeskOfPhone({ type }: Destination): boolean {
  return (
    (build.android || build.ios) &&
    type === 'EHDU' &&
    USER.account.pbxType === 'VORLUND_7710' &&
    !USER.isBasicUser() &&
    Boolean(SETTINGS.getAdminSettings().enableCallThrough)
  );
}
