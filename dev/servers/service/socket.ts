/*
 * Keeps the web socket side of a client's session: login, acknowledgements, and the dispatch of
 * frames to their handlers. A session belongs to a device key and a person and outlives its
 * connection, while a link stands for one connection. A login detaches the device's former link,
 * resumes or creates the session, and then sends what is still waiting. Only the link that a
 * session currently holds may act for it, which both the frame handling and the close event check.
 */
import { pushChat } from '../company/push.ts';
import { randomBytes } from 'node:crypto';
import type { WebSocket } from 'ws';
import type { Company } from '../company/company.ts';
import { letIn } from '../company/cloud.ts';
import type { Person } from '../company/people.ts';
import { change } from '../company/presence.ts';
import { acknowledge, canResume, makeSession, type Link, type Session } from '../company/sessions.ts';
import type { Arrivals } from '../front/arrivals.ts';
import type { Troubles } from '../front/trouble.ts';
import { chatFrames } from './frames/chat.ts';
import type { Frame, Frames } from './frames/frame.ts';
import { otherFrames } from './frames/other.ts';
import { presenceFrames } from './frames/presence.ts';

interface Socket {
  company: Company;
  arrivals: Arrivals;
  troubles: Troubles;
  /** The MD5 of the client's device id. */
  key: string;
}

/**
 * Keys have the form built in receive, such as "chat registerChatService".
 */
const frames: Frames = { ...presenceFrames, ...chatFrames, ...otherFrames };

/** Serves a web socket. The server asks for a login, and ignores everything else until then. */
export function serveSocket({ company, arrivals, troubles, key }: Socket, socket: WebSocket): void {
  const link: Link = { send: (text) => socket.send(text), close: () => socket.close() };
  // Goes straight to the socket, without a number, so these messages aren't kept for sending
  // again.
  const say = (message: object) => socket.send(JSON.stringify({ source: 'wsp', ...message }));
  let session: Session | undefined;

  const receive = async (text: string) => {
    const frame = read(text);
    if (!frame) return company.log(`A frame of ${text.length} letters is no JSON object`);
    const name = `${frame.dest} ${frame.service ?? frame.WspCommand ?? frame.command ?? ''}`.trim();
    arrivals.add({ server: 'socket', name, body: text });
    if (frame.WspCommand === 'attach') {
      // The second test stops a connection that has lost its session to a newer one.
      session = await attach(frame);
    } else if (!session || session.link !== link) {
      company.log(`Before the login: ${name}`);
    } else {
      // Comes before the troubles, so a frame that is made to go unanswered still acknowledges.
      if (typeof frame.wspSeq === 'number') acknowledge(session, frame.wspSeq);
      if ((await troubles.meet(name))?.silent) return;
      const handler = Object.hasOwn(frames, name) ? frames[name] : undefined;
      if (handler) handler({ company, session, frame, message: frame.message ?? {} });
      else company.log(`Not answered: ${name}`);
    }
  };

  const attach = async (frame: Frame): Promise<Session | undefined> => {
    const trouble = await troubles.meet('socket', 'attach');
    if (trouble?.silent) return undefined;
    const person = letIn(company, String(frame.user), String(frame.passwd));
    const response = { service: 'loginResponse', version: company.version };
    // A prepared trouble refuses the login even if the password is right.
    if (trouble || !person) {
      const message = trouble?.answer?.body ?? '{"code":"AUTHENTICATION_FAILED","message":{}}';
      say({ ...response, WspCommand: 'detached', message: JSON.parse(String(message)) });
      socket.close();
      return undefined;
    }
    // Must come before the new link is set. Otherwise the former link would be overwritten in a
    // resumed session and never closed.
    takeOver(company, key, link, person);
    const { session: own, isResumed } = openSession(company, person, key, frame);
    own.link = link;
    const message = { code: 'SUCCESS', message: {} };
    // For a session that can't be resumed: a client that names number 4 gets renewed, one that
    // names 0 or none gets detached.
    const newSession = Number(frame.wspSeq) > 0 ? 'renewed' : 'detached';
    say({ ...response, WspCommand: isResumed ? 'attached' : newSession, message });
    // Sent after the login's answer, as the stored texts, so they keep their old numbers.
    for (const { text } of own.waiting) link.send(text);
    // Someone who is signed in already keeps the away state.
    if (!person.now.signedIn) change(company, person, { signedIn: true, away: false });
    return own;
  };

  // Frames are handled one after another, even if a login has to wait.
  let last = Promise.resolve<unknown>(undefined);
  socket.on('message', (data: Buffer) => {
    // Without the catch, one failed frame would leave the chain rejected, and all later frames
    // would be skipped.
    last = last
      .then(() => receive(data.toString()))
      .catch((error: unknown) => company.log(`A frame failed: ${String(error)}`));
  });
  socket.on('close', () => {
    // When a newer connection has taken over, its link must stay and the person must not be signed
    // out here.
    if (session?.link !== link) return;
    session.link = undefined;
    signOut(company, session.person);
  });
  say({ nonce: randomBytes(4).toString('hex') });
}

/** Continues the client's session, or begins a new one if too many messages have been dropped. */
function openSession(company: Company, person: Person, key: string, frame: Frame) {
  // A missing or unreadable number counts as 0.
  const number = Number(frame.wspSeq) || 0;
  const own = [...company.sessions].find((session) => session.key === key && session.person === person);
  if (own && canResume(own, number)) {
    acknowledge(own, number);
    return { session: own, isResumed: true };
  }
  // Leaves one session at most for a key and person.
  if (own) company.sessions.delete(own);
  const session = makeSession(person, key, String(frame.clientType ?? ''));
  session.pushChat = (text) => pushChat(company, session, text);
  company.sessions.add(session);
  return { session, isResumed: false };
}

/** Replaces the device's former link, whoever was logged in there: a device has only one. */
function takeOver(company: Company, key: string, link: Link, person: Person): void {
  for (const session of company.sessions) {
    if (session.key !== key || !session.link || session.link === link) continue;
    session.link.close();
    // Cleared before signing out, or this link would still count as a connection of the person.
    session.link = undefined;
    if (session.person !== person) signOut(company, session.person);
  }
}

function signOut(company: Company, person: Person): void {
  // A person stays signed in while another session has a link or a device is registered for
  // pushes.
  const isElsewhere = [...company.sessions].some((session) => session.person === person && session.link);
  const isPushed = [...company.pushRegistrations.values()].some((device) => device.person === person);
  if (!isElsewhere && !isPushed) change(company, person, { signedIn: false });
}

function read(text: string): Frame | undefined {
  try {
    const frame: unknown = JSON.parse(text);
    // Lets arrays pass too, but not null, numbers or strings.
    return typeof frame === 'object' && frame ? (frame as Frame) : undefined;
  } catch {
    return undefined;
  }
}
