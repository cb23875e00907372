import { cloneDeep } from 'es-toolkit';
import type { Destination } from '../../../server/user/numbers/destination-record.ts';
import { shownLabel, shownNumber } from '../../call-party.ts';
import type { CallV2 } from '../../model/call.ts';
import { getRelatedCall } from '../../model/find-call.ts';
import { featuresOf, featuresSeenOutside, noFeatures, type Features } from './features.ts';
import { answerDestsOf, destLabelOf } from './phones.ts';
import { isRinging } from './primary.ts';

type Participants = CallV2['confParticipants'];

/** What the screens show of a call. */
function summaryOf(call: CallV2) {
  const { ctiCallId, pspCallId, pspCall, state, holdState, conferenceMaster } = call;
  const ctiType = pspCallId ? 'HYBRID' : 'CTI';
  return {
    displayLabel: shownLabel(call),
    displayNumber: shownNumber(call),
    type: ctiCallId ? ctiType : 'PSP',
    state,
    holdState,
    conferenceMaster,
    /** Its legs, on all of the user's phones. */
    nrCallChildren: call.sessions._length + (pspCall ? 1 : 0),
    destLabel: destLabelOf(call),
  };
}

type Summary = ReturnType<typeof summaryOf>;

/** A call as the screens know it. Compared with the call itself, it tells what has changed. */
export interface CallUiEntry extends Features, Summary {
  readonly callV2: CallV2;
  lastInFront: number;
  /** The other call of its last consultation. By the time that this call has gone, the model has parted the two. */
  partner: CallV2 | null;
  confParticipants: Participants;
  /** The phones on which the call can be answered. Empty unless it rings. */
  answerDests: Destination[];
  /**
   * Both bring the entry up to date, and return whether the screens must hear of it. `significant` is true while a
   * call's screen is open: then every feature counts.
   */
  update(significant: boolean): boolean;
  updateFeatures(significant: boolean): boolean;
}

export function makeEntry(call: CallV2): CallUiEntry {
  const entry: CallUiEntry = {
    callV2: call,
    lastInFront: 0,
    partner: null,
    ...summaryOf(call),
    ...noFeatures,
    confParticipants: [],
    answerDests: [],
    update: (significant) => update(entry, significant),
    updateFeatures: (significant) => updateFeatures(entry, significant),
  };
  entry.update(true);
  return entry;
}

function update(entry: CallUiEntry, significant: boolean): boolean {
  const summary = summaryOf(entry.callV2);
  const hasChanged = (Object.keys(summary) as (keyof Summary)[]).some((key) => entry[key] !== summary[key]);
  Object.assign(entry, summary);
  entry.partner = getRelatedCall(entry.callV2, true) ?? entry.partner;
  const haveOthersJoined = updateParticipants(entry);
  return updateFeatures(entry, significant) || hasChanged || haveOthersJoined;
}

function updateFeatures(entry: CallUiEntry, significant: boolean): boolean {
  const call = entry.callV2;
  entry.answerDests = isRinging(call) ? answerDestsOf(call) : [];
  const features = featuresOf(call, entry.answerDests.length > 0);
  const all = Object.keys(noFeatures) as (keyof Features)[];
  const watched = significant ? all : featuresSeenOutside(call.state);
  const hasChanged = watched.some((name) => entry[name] !== features[name]);
  Object.assign(entry, features);
  return hasChanged;
}

function updateParticipants(entry: CallUiEntry): boolean {
  const [before, now] = [entry.confParticipants, entry.callV2.confParticipants];
  const isStillThere = ({ displayLabel, displayNumber }: Participants[number]) =>
    now.some((other) => other.displayLabel === displayLabel && other.displayNumber === displayNumber);
  if (now.length === before.length && before.every(isStillThere)) return false;
  entry.confParticipants = cloneDeep(now);
  return true;
}
