import { viewmanageStatus } from '../views/status/manage.ts';
import { viewcreatestatus } from '../views/status/editor.ts';
import { viewringgroup } from '../views/reach/ring-groups.ts';
import { viewwhiteList } from '../views/reach/privacy.ts';
import { viewschedules } from '../views/schedules/list.ts';
import { viewnewSchedule } from '../views/schedules/editor.ts';
import { viewselectLocation } from '../views/places/list.ts';
import { viewcreateOrEditLocation } from '../views/places/editor.ts';
import { viewlocations } from '../views/places/map.ts';
import { viewstatuses } from '../views/status/list.ts';
import { viewquillo } from '../views/chat/messages.ts';
import { viewnewChat } from '../views/chat/conversation/index.ts';
import { viewchat, viewferrunStreams } from '../views/chat/list/index.ts';
import { viewdeployu } from '../views/deploy/deployu.ts';
import { viewlogin } from '../views/deploy/login.ts';
import { viewcontactedit } from '../views/contacts/card/page.ts';
import { viewcorpcontacts } from '../views/contacts/corporate.ts';
import { viewexternalcontacts } from '../views/contacts/external.ts';
import { viewcontacts } from '../views/contacts/page.ts';
import { viewdevicecontacts } from '../views/contacts/personal.ts';
import { viewinCall } from '../views/calls/in-call/view.ts';
import { viewinCallTO } from '../views/calls/phone-only/view.ts';
import { viewphonekeypad } from '../views/calls/keypad/view.ts';
import { viewinboundCall } from '../views/calls/ringing/view.ts';
import { viewtransferCall } from '../views/calls/transfer.ts';
import { viewsettingsgeneral } from '../views/settings/builder/render.ts';
import { viewaboutSettings } from '../views/settings/pages/about.ts';
import { viewchangePassword } from '../views/settings/password/page.ts';
import { viewchangeMailboxPin } from '../views/settings/password/mailbox-pin.ts';
import { viewmyNumbers } from '../views/settings/numbers/list.ts';
import { vieweditMyNumbers } from '../views/settings/numbers/editor.ts';
import { viewsendDiagSettings } from '../views/settings/diagnostics/page.ts';
import { viewhotkeyOptions } from '../views/settings/pages/hotkeys.ts';
import { viewpickupCallSettings } from '../views/settings/pages/pickup.ts';
import { viewwebRtcCredentials } from '../views/settings/pages/web-rtc.ts';
import { viewselfDeployment } from '../views/settings/self-deployment/page.ts';
import { viewcampaign } from '../views/settings/pages/campaign.ts';
import { viewlicense } from '../views/license.ts';
import { viewheadermain } from '../views/header/header-main.ts';
import type { Bare } from '../core/messages/index.ts';
import type { JSView } from '../core/view/view.ts';
import type { SettingsInit } from '../views/settings/view.ts';
import { viewselectContacts } from '../views/pickers/contacts.ts';
import { viewshortcuts } from '../views/shortcuts/bar.ts';
import { viewnotifications } from '../views/home/home.ts';
import { viewfooter } from '../views/footer/footer.ts';
import { viewsearchAll } from '../views/search/page.ts';
import { viewwalkthroughs } from '../views/walkthroughs/list.ts';
import { viewselectDavavaChannels, viewselectGroups, viewselectTopics } from '../views/pickers/lists.ts';
import { viewcontactDetails } from '../views/contacts/card/details.ts';
import { viewcontactActivity } from '../views/contacts/card/activity.ts';
import { viewgroups } from '../views/groups/list.ts';
import { viewcreateGroup } from '../views/groups/new-group.ts';
import { viewgroupedit } from '../views/groups/group.ts';
import { viewphonecallhistory } from '../views/history/page.ts';
import { viewphonevoicemail } from '../views/voicemail/page.ts';
import { viewwebMailbox } from '../views/voicemail/web.ts';
import { viewvoicemailfaxcontainer } from '../views/voicemail/message.ts';
import { viewFerrunChat } from '../views/chat/cloud/conversation.ts';
import { viewcreateFerrunStream } from '../views/chat/cloud/create-stream.ts';
import { viewcreateTopic } from '../views/chat/cloud/create-topic.ts';
import { viewRayBaum } from '../views/location/emergency-location.ts';
import { viewdavavahome } from '../views/channels/home.ts';
import { viewdavavachannels } from '../views/channels/list.ts';
import { viewdavavacategories } from '../views/channels/categories.ts';
import { viewdavavaCreateCategory } from '../views/channels/category-editor.ts';
import { viewdavavaCreateChannel } from '../views/channels/channel-editor.ts';
import { viewdavavanativeui } from '../views/channels/native-page.ts';
import { viewdavavajssdk } from '../views/channels/channel-page.ts';
import { viewzebmeet } from '../views/meet/meet-page/index.ts';
import { viewzebmeetparticipants } from '../views/meet/participants.ts';
import { viewdavavazebmeet } from '../views/meet/channel-meet.ts';
import { viewzebcreate } from '../views/meet/create-page.ts';
import { viewadhocConferenceDialog } from '../views/meet/conference-dialog.ts';

/**
 * The app's screens: `viewlicense`, imported here, draws the page "license". The record that it takes is what
 * `loadSubView('license', …)` asks for.
 */
export const screens = {
  viewchat,
  viewferrunStreams,
  viewFerrunChat,
  viewcreateFerrunStream,
  viewcreateTopic,
  viewnewChat,
  viewquillo,
  viewdavavahome,
  viewdavavachannels,
  viewdavavacategories,
  viewdavavaCreateCategory,
  viewdavavaCreateChannel,
  viewdavavajssdk,
  viewdavavanativeui,
  viewzebmeet,
  viewzebmeetparticipants,
  viewdavavazebmeet,
  viewzebcreate,
  viewadhocConferenceDialog,
  viewcontactedit,
  viewgroupedit,
  viewcreateGroup,
  viewgroups,
  viewcontactActivity,
  viewcontactDetails,
  viewcontacts,
  viewcorpcontacts,
  viewdeployu,
  viewdevicecontacts,
  viewexternalcontacts,
  viewselectContacts,
  viewshortcuts,
  viewnotifications,
  viewfooter,
  viewsearchAll,
  viewwalkthroughs,
  viewselectDavavaChannels,
  viewselectGroups,
  viewselectTopics,
  viewinboundCall,
  viewinCall,
  viewinCallTO,
  viewphonekeypad,
  viewtransferCall,
  viewsettingsgeneral,
  viewaboutSettings,
  viewchangePassword,
  viewchangeMailboxPin,
  viewmyNumbers,
  vieweditMyNumbers,
  viewsendDiagSettings,
  viewhotkeyOptions,
  viewpickupCallSettings,
  viewwebRtcCredentials,
  viewselfDeployment,
  viewcampaign,
  viewlicense,
  viewRayBaum,
  viewvoicemailfaxcontainer,
  viewphonevoicemail,
  viewwebMailbox,
  viewphonecallhistory,
  viewlogin,
  viewstatuses,
  viewcreatestatus,
  viewmanageStatus,
  viewlocations,
  viewcreateOrEditLocation,
  viewselectLocation,
  viewnewSchedule,
  viewschedules,
  viewwhiteList,
  viewringgroup,
  viewheadermain,
};

/** Fills the container of its view and wires it up. */
export type Screen = (view: JSView, initMsg: never) => void;

type Screens = typeof screens;
type NameOf<Key> = Key extends `view${infer Name}` ? Name : never;
export type ScreenName = NameOf<keyof Screens>;

/** A page's first record. Pages that only a host or a test knows take any. */
export type InitOf<Name extends string> = `view${Name}` extends keyof Screens
  ? Parameters<Screens[`view${Name}`]> extends [view: unknown]
    ? Bare
    : Parameters<Screens[`view${Name}`]> extends [view: unknown, initMsg?: infer Init extends object]
      ? Init
      : never
  : Record<string, unknown>;

/** A page and its first record, which may be missing where it needs no field. */
export type Page =
  { [Name in ScreenName]: PageOf<Name, InitOf<Name>> }[ScreenName] | PageOf<'settings', SettingsInit>;
type PageOf<View, Init> = { view: View } & (object extends Init ? { msg?: Init } : { msg: Init });
