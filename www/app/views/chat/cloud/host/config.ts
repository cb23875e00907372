import type { ChatViewConfig, HeaderButton } from '../../../../../libs/ferrun-chat/records/config.ts';
import { sizes } from '../../../../../styles/sizes.ts';
import { Locale } from '../../../../core/locale.ts';
import { get as getSetting } from '../../../../core/settings/lookup.ts';
import { METRICS } from '../../../../core/view/metrics.ts';
import { isMeetingAppActivated } from '../../../../server/user/rights.ts';
import { hasInfoPanel } from './elements.ts';

/** The element's names of the app's languages. */
const locales = new Map(
  Object.entries({
    da: 'da',
    de: 'de-DE',
    es: 'es-ES',
    es_mx: 'es-mx',
    fi: 'fi',
    fr_ca: 'fr-CA',
    fr: 'fr-FR',
    it: 'it-IT',
    nl: 'nl',
    no: 'no',
    pl: 'pl',
    pt_br: 'pt-BR',
    pt: 'pt',
    ru: 'ru-RU',
    sv: 'sv-SE',
    zh: 'zh',
    zh_tw: 'zh.tw',
  }),
);

/** In pixels, as in the app's own headers. */
const TITLE_SIZE = 20;

export const localeOf = (appLanguage = ''): string => locales.get(appLanguage) ?? 'en';

export function firstConfig(): ChatViewConfig {
  return {
    showHeader: true,
    maxRecordingTime: 15_000,
    reverseMentionSearchNames: Boolean(getSetting('reverseNameOrdering')),
    enableIndexDb: true,
    fullScreenInChat: true,
    headerHeight: METRICS.STATIC_LAYOUT ? sizes.topBarH : sizes.headerH,
    headerFontSize: TITLE_SIZE,
    headerIconSize: sizes.headerIconSize,
    indexDbConversationLimit: 15,
    indexDbAddNewConversations: true,
    enableOfflineSending: false,
    hideNoConversationIdError: true,
    saveInput: true,
    logMessageEvents: true,
    showMessageOptionsSelect: true,
    hideMessageOptionsInfo: false,
    showMessageOptionsDelete: true,
    showMessageOptionsEdit: true,
  };
}

export function getHeaderButtons(disabled: boolean): HeaderButton[] {
  const { VideoMeet, ScheduleMeeting, Info2 } = Locale.S;
  const meetings = [
    { id: 'video', tooltip: VideoMeet, iconName: 'meetings', disabled },
    { id: 'meeting', tooltip: ScheduleMeeting, iconName: 'calendar-add', disabled },
  ];
  const info = { id: 'info', tooltip: Info2, iconName: 'info', disabled };
  return [...(isMeetingAppActivated() ? meetings : []), ...(hasInfoPanel() ? [info] : [])];
}
