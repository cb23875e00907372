import { blindTransfer, conference, hold, transfer } from '../company/calls/index.ts';
import { conferenceCode, type Dialog } from './dialog.ts';
import { addressIn, cseqOf, header, statusLine, unescaped, userIn, type Message } from './message.ts';

/** Transfers a call, or joins it with the phone's other call. The phone gets the result by NOTIFY. */
export function refer(dialog: Dialog, request: Message): void {
  const target = header(request, 'Refer-To');
  if (!userIn(target)) return dialog.reply(request, 400);
  if (!dialog.isConfirmed) return dialog.reply(request, 403);
  const status = carryOut(dialog, target);
  dialog.request(
    'NOTIFY',
    [
      ['Event', `refer;id=${cseqOf(request).number}`],
      ['Subscription-State', 'terminated;reason=noresource'],
      ['Content-Type', 'message/sipfrag'],
    ],
    `${statusLine(status)}\r\n`,
  );
  // The result may overtake the answer.
  dialog.reply(request, 202);
}

function carryOut(dialog: Dialog, target: string): number {
  const { company, dialogs } = dialog.link;
  const replaces = /[?&]Replaces=([^&]*)/i.exec(addressIn(target))?.[1];
  if (replaces) {
    // Only another call of the same phone is accepted.
    const other = dialogs.get(unescaped(replaces).split(';')[0]!);
    if (!other?.leg || other === dialog) return 481;
    transfer(company, dialog.leg!, other.leg);
    return 200;
  }
  if (userIn(target) !== conferenceCode)
    return blindTransfer(company, dialog.leg!, userIn(target)) ? 200 : 480;

  const other = [...dialogs.values()].findLast((each) => each !== dialog && each.isConfirmed);
  if (!other) return 481;
  conference(company, dialog.leg!, other.leg!);
  // The others talk until the phone resumes its held call.
  if (other.isHolding) hold(company, other.leg!);
  return 200;
}
