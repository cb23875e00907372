import type { Company } from '../../company/company.ts';
import type { Session } from '../../company/sessions.ts';

/** A client's message on its web socket. */
export interface Frame {
  dest: string;
  service?: string;
  command?: number;
  WspCommand?: string;
  /** The number of the last message that the client has received. */
  wspSeq?: number;
  message?: FrameMessage;
  [field: string]: unknown;
}

/** The content of a client's message. If a handler can't read it and throws, the next frame is handled as usual. */
type FrameMessage = Record<string, any>;

export interface FrameContext {
  company: Company;
  session: Session;
  frame: Frame;
  message: FrameMessage;
}

/** The handlers by destination and service or command: "chat createChatRoom", "notif 2000". */
export type Frames = Record<string, (context: FrameContext) => void>;
