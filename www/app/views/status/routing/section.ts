import { isEqual } from 'es-toolkit';
import type { templates } from '../../../../templates/templates.g.ts';
import { ce, setClass } from '../../../core/dom/elements.ts';
import { Locale, type TextKey } from '../../../core/locale.ts';
import type { Markup } from '../../../core/markup.ts';
import { isMinServer } from '../../../server/settings/versions/compare.ts';
import { USER } from '../../../server/user/index.ts';
import { Toggle } from '../../../widgets/toggle.ts';
import type { RoutingAccount } from './account.ts';
import { ChoiceDropdown } from './choice-dropdown.ts';
import { pbxDefault, RING_GROUP } from './options.ts';
import { choiceNames, type ChoiceName, type Picks, type Routing } from './preselect.ts';

export type EditorFrame = typeof templates.createstatus extends Markup<infer Parts> ? Parts : never;

/** Where each list stands, and what it is called. */
const places: Record<ChoiceName, [keyof EditorFrame, TextKey]> = {
  callUsing: ['callUsingAlways', 'CallUsing'],
  remote: ['remoteExtensions', 'RemoteExtension'],
  ring: ['callforwrdruleAlways', 'SendMyCallsTo'],
  busy: ['callforwrdruleBusy', 'WhenIAmOnThePhone'],
  noAnswer: ['callforwrdruleNoAnswer', 'IfIDoNotAnswer'],
  caller: ['callCLI', 'OutgoingCLI'],
};

/** The lists that say where calls go. A status without calls has no use for them. */
const rules: readonly ChoiceName[] = ['ring', 'busy', 'noAnswer'];

interface Locks {
  blocksCalls: boolean;
  isManaged: boolean;
}

/** The editor's lists and the ring group's switches. It shows what it is given, and tells what the user picks. */
export class RoutingSection {
  private readonly frame: EditorFrame;
  private readonly onPick: (picks: Picks) => void;
  private readonly lists: Record<ChoiceName, ChoiceDropdown>;
  private members: Routing['members'] = [];
  private switches: Toggle[] = [];

  constructor(frame: EditorFrame, onPick: (picks: Picks) => void, onAddNumber: () => void) {
    this.frame = frame;
    this.onPick = onPick;
    const link = { title: Locale.S.AddNewNumber, callBack: onAddNumber };
    const list = (name: ChoiceName) => {
      const [place, label] = places[name];
      return new ChoiceDropdown(
        Locale.S[label],
        frame[place],
        (option) => onPick({ [name]: option }),
        rules.includes(name) ? link : undefined,
      );
    };
    this.lists = Object.fromEntries(choiceNames.map((name) => [name, list(name)])) as typeof this.lists;
    if (!USER.isTqSevenFlexibleCLIActivated()) return;
    const [label, hint] = frame.callCLILabel.children;
    label!.textContent = Locale.S.ShowPublicOutgoing;
    hint!.textContent = '';
  }

  /** Whether something is left to choose in a status that the organisation manages. */
  get hasFreeChoice(): boolean {
    return isMinServer('9.3') && !(this.frame.remoteExtensions.hidden && this.frame.callCLI.hidden);
  }

  show(account: RoutingAccount, routing: Routing, { blocksCalls, isManaged }: Locks): void {
    const { frame } = this;
    const hide = (isHidden: boolean, ...parts: HTMLElement[]) =>
      parts.forEach((part) => (part.hidden = isHidden));
    const choosesRemote = routing.remote.options.length > 0 && account.csta.multiplicity;
    hide(
      !account.choosesPhone,
      frame.callUsingAlwaysLabel,
      frame.callUsingAlways,
      frame.callUsingAlwaysSeparator,
    );
    hide(!choosesRemote, frame.remoteExtensionLabel, frame.remoteExtensions, frame.remoteExtensionSeparator);
    hide(!account.choosesCaller, frame.callCLILabel, frame.callCLI);
    setClass(frame.callForwardRules, 'disabled', blocksCalls);

    for (const name of choiceNames) {
      const isLocked = blocksCalls && rules.includes(name);
      const isFree = name === 'caller' || (name === 'remote' && isMinServer('9.3'));
      // When the status blocks calls, this call server ignores the lists, so they show its default.
      const showsDefault = isLocked && account.pbxType === 'KOLBREK_Q8820';
      this.lists[name].show(showsDefault ? { options: [], chosen: pbxDefault() } : routing[name]);
      this.lists[name].disable(isLocked || (isManaged && !isFree));
    }
    this.showMembers(routing.ring.chosen?.id === RING_GROUP ? routing.members : []);
    const areLocked = isManaged || (blocksCalls && account.pbxType === 'VORLUND_7710');
    for (const toggle of this.switches) toggle.enable(!areLocked);
  }

  /** Shows the phones of the ring group. While they are the same, the switches stay, and the focus with them. */
  private showMembers(members: Routing['members']): void {
    const isSame = isEqual(
      members.map(({ option }) => option),
      this.members.map(({ option }) => option),
    );
    this.members = members;
    if (!isSame) {
      this.frame.prgNumbersList.replaceChildren();
      this.switches = members.map(({ option }) => this.addSwitch(option.label));
    }
    members.forEach(({ isOn }, at) => this.switches[at]!.setCheck(isOn));
  }

  private addSwitch(label: string): Toggle {
    const row = ce('li', 'status-switch', '', this.frame.prgNumbersList);
    ce('span', '', label, row);
    const switchedOn = () =>
      this.members.filter((_, at) => this.switches[at]!.checked).map(({ option }) => option.id);
    const toggle = new Toggle(row, () => this.onPick({ members: switchedOn() }));
    toggle.outer.ariaLabel = label;
    return toggle;
  }
}
