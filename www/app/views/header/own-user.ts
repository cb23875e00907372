import { Messenger, on } from '../../core/bus.ts';
import { ce, createDiv } from '../../core/dom/elements.ts';
import { handleClick } from '../../core/dom/events.ts';
import { Locale } from '../../core/locale.ts';
import { nameText, setContactColor } from '../../core/utils/names.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { USER } from '../../server/user/index.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import type { ContactLite } from '../../store/contacts/types.ts';
import { USER_PRESENCE_CHANGED } from '../../presence/record.ts';
import { CustomContextMenu } from '../../widgets/context-menu.ts';
import { InfoDialog } from '../../widgets/dialogs.ts';
import { imageBlock } from '../../items/person/image-block.ts';

/** Shows who is logged in, and leads to what concerns only them. */
export function ownUser(container: HTMLElement, signal: AbortSignal): void {
  const button = ce('button', 'own-user', '', container);
  button.ariaHasPopup = 'menu';
  const picture = new imageBlock(button, { requiresStatusBlock: true });
  const name = createDiv(button, 'own-user-name width-constrained-1-h');
  const menu = new CustomContextMenu();
  handleClick(button, () => {
    const { right, bottom } = button.getBoundingClientRect();
    const { Settings, LogoutText } = Locale.S;
    menu.setUpContextMenu([
      { label: Settings, icon: 'settings', fn: showSettings },
      { label: LogoutText, icon: 'sign-out', fn: logOut },
    ]);
    menu.show(new MouseEvent('tap', { clientX: right, clientY: bottom }));
  });

  const show = () => {
    const { firstName, lastName, contactID } = USER.account;
    name.textContent = nameText({ firstName, lastName }) || USER.getUserLogin() || '';
    // Narrow windows show the picture only.
    button.ariaLabel = name.textContent;
    picture.setInitialsText([firstName, lastName].map((part) => part?.charAt(0) ?? '').join(''));
    picture.setInitialsBackgroundColor(setContactColor(contactID));
    const contact = USER.contact as unknown as ContactLite;
    void CONTACTS.getImage(contact).then((photo) => picture.setImage(photo));
  };
  const showPresence = () => picture.setPresStatus(USER.presence?.notification);
  on(USER.CHANGE_MESSAGE, show, signal);
  on(USER_PRESENCE_CHANGED, showPresence, signal);
  picture.setImage(null);
  show();
  showPresence();
}

function showSettings(): void {
  Messenger.sendBroadcastMessage({ name: 'showPage', pageName: 'settings' });
}

function logOut(): void {
  const { LogoutText, LogoutConfirmation } = Locale.S;
  new InfoDialog(LogoutText, LogoutConfirmation, (isWanted) => {
    if (isWanted) void SETTINGS.factoryReset(true);
  });
}
