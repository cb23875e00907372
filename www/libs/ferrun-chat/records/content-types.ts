/** A media type as it is compared: bots write it as web servers do, "Text/Plain; charset=utf-8". Empty if there is none. */
export function mediaTypeOf(value: unknown): string {
  const type = typeof value === 'string' ? value.split(';')[0]!.trim().toLowerCase() : '';
  return olderPlaces.includes(type) ? contentTypes.LOCATION : type;
}

/** Other names of a shared place's type. */
const olderPlaces = ['application/vnd.location', 'x-vorlund/location'];

export const contentTypes = {
  ATTACHMENT: 'application/vnd.vorlund.attachment',
  /** Only used here: the platform's notice of an added attachment, once it is recognised. */
  ATTACHMENTSYSTEMMESSAGE: 'application/vnd.vorlund.attachment-system-message',
  SYSTEMMESSAGE: 'application/vnd.vorlund.system-message',
  LOCATION: 'application/vnd.vorlund.location',
  QUOTED: 'application/vnd.vorlund.quoted-message',
  ACTIONCARD: 'application/vnd.vorlund.action-card',
  MISSEDCALL: 'application/vnd.vorlund.missed-call',
  VOICEMAIL: 'application/vnd.vorlund.voice-mail',
  WHISPER: 'application/vnd.vorlund.chat-whisper',
  /** Only used here: a message that failed to display. */
  ERROR: 'error',
  TEXT: 'text/plain',
  HTML: 'text/html',
  HIDDEN: 'application/vnd.vorlund.hidden',
  MSADAPTIVECARD: 'application/vnd.microsoft.card.adaptive',
} as const;
