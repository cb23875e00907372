import { build } from '../../../core/build.ts';
import { createDiv } from '../../../core/dom/elements.ts';
import { draw } from '../../../core/draw.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { withoutFormatting } from '../../../core/text/phone-text.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../../core/view/view.ts';
import type { Destination } from '../../../server/user/numbers/destination-record.ts';
import { USER } from '../../../server/user/index.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';
import { infoButton } from '../builder/row-list.ts';
import { addCheckbox, addComplaint, closePage, FormPage } from '../pages/frame.ts';
import { CallThroughSection } from './call-through.ts';
import { exchangeNow, numberHint, offerPublishing } from './exchange.ts';
import {
  isDevice,
  isRemote,
  isValidNumber,
  offersRemoteExtension,
  shownNumber,
  type Exchange,
} from './rules.ts';
import { saveNumber } from './save.ts';

interface EditorInit {
  selectedItem: Destination;
  allItems: readonly Destination[];
}

/** One of the user's numbers. The page stays until the server has taken the change. */
export function vieweditMyNumbers(view: JSView, { selectedItem: record, allItems: all }: EditorInit): void {
  kivo.logCheckpoint(alt.checkpoint.ViewEditMyNumbers);
  const { S } = Locale;
  const exchange = exchangeNow();
  const { type = '' } = record;
  const form = new FormPage(view, { title: S.editMyNumbers, check, submit });
  const label = form.addInput(S.Label, record.label);
  label.setDisabled(isDevice(record) && (record.number === record.clCtiId) === exchange.oneNumber);
  const number = form.addInput(S.Number, shownNumber(record, exchange), 'tel');
  number.setDisabled(!isOwnNumber(record, exchange));
  const hint = addComplaint(form.fields, numberHint(exchange));

  const boxes = createDiv(form.fields);
  const publish =
    exchange.oneNumber && isDevice(record) ? undefined : addCheckbox(boxes, S.Publish, record.publish);
  const mayBeDid = exchange.pbxType === 'VORLUND_7710' && ['Other', 'DID'].includes(type);
  const did = mayBeDid ? addCheckbox(boxes, S.DID, type === 'DID') : undefined;
  const remote = addRemoteExtensionBox(boxes, record, exchange);
  const mayCallThrough = (build.android || build.ios) && USER.isCallthroughEnabled();
  const callThrough = mayCallThrough ? new CallThroughSection(boxes, record) : undefined;
  form.refresh();

  function entered(): string {
    const text = number.getValue();
    // A number that the server has already may have any form.
    return text === shownNumber(record, exchange) ? text : withoutFormatting(text);
  }

  function check(): boolean {
    const text = entered();
    const isValid =
      (Boolean(text) && text === shownNumber(record, exchange)) || isValidNumber(text, exchange);
    hint.hidden = isValid || !text;
    number.setInvalid(!hint.hidden);
    const isMailbox = type === 'Voicemail' || (Boolean(text) && text === exchange.voiceMailNumber);
    if (publish) offerPublishing(publish, isMailbox, USER.isDestinationMDUG(record.id));
    callThrough?.offer(canCallThrough(record, exchange, remote?.checked));
    return isValid;
  }

  async function submit(): Promise<void> {
    const entries = {
      // The server takes no empty label.
      label: label.getValue() || ' ',
      number: entered(),
      publish: publish?.checked,
      isDid: did?.checked,
      remoteExtension: remote?.checked,
    };
    if (!(await saveNumber({ record, all, entries, callThrough }))) return;
    callThrough?.saveNotices();
    closePage(view);
  }
}

function isOwnNumber(record: Destination, { oneNumber }: Exchange): boolean {
  if (oneNumber && isRemote(record)) return false;
  return record.type === 'EHDU' ? USER.isBrantlowEnabled() : record.type === 'Other' || record.type === 'DID';
}

function canCallThrough(record: Destination, exchange: Exchange, isRemoteChecked = false): boolean {
  if (exchange.pbxType === 'VORLUND_7710') return record.type === 'EHDU';
  return exchange.oneNumber && (isRemoteChecked || (!exchange.remoteExtensions && isRemote(record)));
}

function addRemoteExtensionBox(container: HTMLElement, record: Destination, exchange: Exchange) {
  if (!offersRemoteExtension(exchange) || !(isRemote(record) || record.type === 'Other')) return undefined;
  const { RemoteExtension, RemoteExtensionDisable, Info2 } = Locale.S;
  const isForward = record.deviceType === 'ForwardType';
  const line = createDiv(container, 'settings-with-info');
  const box = addCheckbox(line, RemoteExtension, isRemote(record) || (!isForward && record.remoteExtension));
  box.disabled = isRemote(record) || isForward;
  draw(
    line,
    infoButton(() => showToast(RemoteExtensionDisable, Info2)),
  );
  return box;
}
