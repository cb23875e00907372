import type { Company } from '../../company/company.ts';
import type { Session } from '../../company/sessions.ts';

/** One message of a client on its web socket. */
export interface Frame {
  dest: string;
  service?: string;
  command?: number;
  WspCommand?: string;
  /** The last numbered message that the client has. */
  wspSeq?: number;
  message?: FrameMessage;
  [field: string]: unknown;
}

/** What a client says. A handler that can't read it fails, and the next frame is handled as usual. */
// oxlint-disable-next-line typescript/no-explicit-any
type FrameMessage = Record<string, any>;

export interface FrameContext {
  company: Company;
  session: Session;
  frame: Frame;
  message: FrameMessage;
}

/** By destination and service, or command: "chat createChatRoom", "notif 2000". */
export type Frames = Record<string, (context: FrameContext) => void>;
