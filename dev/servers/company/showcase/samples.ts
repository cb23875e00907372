import { randomUUID } from 'node:crypto';
import { once } from 'es-toolkit';
import type { Platform } from '../../cloud/cloud.ts';
import { now } from '../../cloud/clock.ts';
import type { Message, Room } from '../../cloud/rooms.ts';
import type { Grant } from '../../cloud/tokens.ts';
import { hum } from '../hum.ts';
import {
  heavyPhoto,
  pdf,
  sidewaysPhoto,
  spreadsheet,
  tallPhoto,
  videoClip,
  voiceClip,
  widePhoto,
} from './files.ts';

/** Where a sample is posted, and by whom. */
export interface Stage {
  cloud: Platform;
  room: Room;
  from: Grant;
}

export const typeOf = (name: string): string => `application/vnd.vorlund.${name}`;

export function post({ cloud, room, from }: Stage, contentType: string, body: string | object): Message {
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  return cloud.rooms.post(room, from, { contentType, body: text });
}

/** Stores a file like an upload, and gives its id. */
export function store({ room, from }: Stage, displayName: string, bytes: Buffer): string {
  const name = `${randomUUID()}20260101120000.${displayName.split('.').at(-1)}`;
  const { conversationId } = room.record;
  room.files.set(name, {
    type: 'application/octet-stream',
    bytes,
    meta: {
      name,
      displayName,
      length: bytes.length,
      conversationId,
      createdBy: from.userId,
      createdOn: now(),
    },
  });
  return name;
}

/** Shares a file. If the service posts notices in this room, its notice is the only message. */
export function share(stage: Stage, displayName: string, bytes: Buffer): Message {
  const { cloud, room, from } = stage;
  const id = store(stage, displayName, bytes);
  if (room.record.generateSystemMessages) {
    const notice = { lookupCode: 'attachment-add', data: [`@${from.userId}`, id] };
    return post({ ...stage, from: { ...from, userId: 'system' } }, typeOf('system-message'), notice);
  }
  return cloud.rooms.post(room, from, {
    contentType: typeOf('attachment'),
    body: id,
    fallbackText: displayName,
  });
}

export const place = (stage: Stage, latitude: number, longitude: number): Message =>
  post(stage, typeOf('location'), { coords: { latitude, longitude, accuracy: 12 }, timestamp: Date.now() });

const budget = [
  ['Venue', '4200'],
  ['Catering', '2650'],
];
const photos = {
  sideways: once(sidewaysPhoto),
  heavy: once(heavyPhoto),
  wide: once(widePhoto),
  tall: once(tallPhoto),
};

/** Makes a message of each kind that is more than text. */
export const samples = {
  photo: (stage) => share(stage, 'View from the venue.jpg', photos.sideways()),
  'large photo': (stage) => share(stage, 'Poster, full size.jpg', photos.heavy()),
  'wide photo': (stage) => share(stage, 'Panorama.jpg', photos.wide()),
  'tall photo': (stage) => share(stage, 'Roll-up banner.jpg', photos.tall()),
  spreadsheet: (stage) => share(stage, 'Launch budget.xlsx', spreadsheet(budget)),
  PDF: (stage) => share(stage, 'Agenda.pdf', pdf('Launch day: the agenda')),
  'voice clip': (stage) => share(stage, 'Voice note.wav', voiceClip(30)),
  video: (stage) => share(stage, 'Teaser.webm', videoClip()),
  voicemail(stage) {
    const recordingId = randomUUID();
    stage.cloud.recordings.set(recordingId, { type: 'audio/mpeg', bytes: hum(3, 30) });
    return post(stage, typeOf('voice-mail'), { record: { recordingId } });
  },
  'missed call': (stage) =>
    post(stage, typeOf('missed-call'), {
      record: { from: '+49 30 5550 199', fromName: 'Hotel am Park', createdOn: now() },
    }),
  place: (stage) => place(stage, 52.5163, 13.3777),
} satisfies Record<string, (stage: Stage) => Message>;
