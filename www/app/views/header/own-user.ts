import { on } from '../../core/bus.ts';
import { ce, createDiv } from '../../core/elements.ts';
import { handleClick } from '../../core/events.ts';
import { Messenger } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { nameText, setContactColor } from '../../core/utils/names.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { USER } from '../../server/user/index.ts';
import { IMAGE_CACHE } from '../../store/imageCache.ts';
import { CustomContextMenu } from '../widgets/context-menu.ts';
import { InfoDialog } from '../widgets/dialogs.ts';
import { imageBlock } from '../widgets/image-block.ts';

/** Shows who is logged in, and leads to what concerns only them. */
export function ownUser(container: HTMLElement, signal: AbortSignal): void {
  const button = ce('button', 'own-user', '', container);
  const picture = new imageBlock(button);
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
    const { firstName, lastName, contactID, pictureURL } = USER.account;
    name.textContent = nameText({ firstName, lastName }) || USER.getUserLogin() || '';
    picture.setInitialsText([firstName, lastName].map((part) => part?.charAt(0) ?? '').join(''));
    picture.setInitialsBackgroundColor(setContactColor(contactID));
    picture.setImage(null);
    if (pictureURL) void showPhoto(picture, pictureURL);
  };
  on(USER.CHANGE_MESSAGE, show, signal);
  show();
}

async function showPhoto(picture: imageBlock, address: string): Promise<void> {
  try {
    picture.setImage(await IMAGE_CACHE.get(address));
  } catch (error) {
    LOG.d('Header', `The user's picture was not loaded: ${error}`);
  }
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
