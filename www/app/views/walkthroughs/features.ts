import { html } from 'lit/html.js';
import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { asList } from '../../core/utils/records.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { user } from '../../server/user/state.ts';
import { appWindow, bubble, image, numbered, prompt, rows, toggle } from './likenesses.ts';
import { Walkthrough, type WalkthroughPage } from './walkthrough.ts';

const paragraphs = (...texts: (string | false)[]) =>
  texts.filter(Boolean).map((text) => html`<p>${text}</p>`);

/** How a call from the mobile phone goes through the company's switch. */
export class CallthroughWalkthrough extends Walkthrough {
  readonly key = 'callthrough';

  getName(): string {
    return Locale.S.CallThroughFeature;
  }

  protected renderPages(): WalkthroughPage[] {
    const { S } = Locale;
    const number = String(asList(user.account.pbxAccessNumbers?.pbxAccessNumber)[0] ?? '12345678910');
    const next = () => this.next();
    const buttons = [this.skipButton(), this.nextButton()];
    return [
      {
        picture: prompt(
          S.DialWith,
          '',
          [S.Softphone, S.DeskPhone, S.MobileField, S.Cancel],
          S.MobileField,
          next,
        ),
        text: paragraphs(S.WhatIsCallthrough, S.ToCompleteCallthrough),
        buttons,
      },
      {
        picture: prompt(build.ios ? '' : S.Call, number, [S.Call, S.Cancel], S.Call, next),
        text: paragraphs(
          build.android && S.StepOnlySelectedDevices,
          S.PBXNumberWillBeDialled,
          S.PressCallToConnect,
        ),
        buttons,
      },
      {
        picture: html`<div class="wt-prompt dialer-img">
          ${image('keypad')}<span class="numbers">${number}</span>
        </div>`,
        text: paragraphs(
          S.AfterPressingCall,
          build.ios && S.OnceCallConnectediOS,
          build.android && S.OnceCallConnectedAndroid,
        ),
        buttons: [this.closeButton(S.Done, true)],
      },
    ];
  }
}

/** How to hide one's presence, and show it to some. */
export class PresencePrivacyWalkthrough extends Walkthrough {
  readonly key = 'presencePrivacy';

  getName(): string {
    return Locale.S.PresencePrivacyFeature;
  }

  protected renderPages(): WalkthroughPage[] {
    const { S } = Locale;
    const pictures = [
      rows([
        { icon: 'presence', text: S.PresencePrivacy, side: toggle(false), spot: true },
        { icon: 'group' },
      ]),
      rows([
        { icon: 'person-add', spot: true },
        { icon: 'person', side: image('delete') },
        { icon: 'person' },
      ]),
      rows([
        { icon: 'person', side: [image('close'), image('check')], spot: true },
        { icon: 'presence', text: S.RequestPresence },
      ]),
    ];
    const notes = [
      [
        numbered(1, S.PresencePrivacySetting),
        numbered(2, S.ShowPresenceToggle),
        numbered(3, S.PresenceAllowedList),
      ],
      [numbered(4, S.AddRemoveUsersToPresenceAllowedList)],
      [numbered(5, S.AcceptRejectUserPresence), numbered(6, S.RequestForUserPresence)],
    ];
    const bubbles = [
      S.ShowPresenceTogglePresenceAllowedList,
      S.AddRemoveUsersToPresenceAllowedList,
      S.RequestForUserPresenceMobileClient,
    ];
    return pictures.map((picture, place) => ({
      picture: appWindow(picture),
      title: S.PresencePrivacy,
      text: METRICS.STATIC_LAYOUT ? notes[place] : bubble(bubbles[place]!),
      buttons:
        place < pictures.length - 1
          ? [this.skipButton(), this.nextButton()]
          : [this.closeButton(S.Done, true)],
    }));
  }
}
