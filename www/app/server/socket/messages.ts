/** A message of the server. What it tells is in `message`. */
export interface ServerMessage {
  source?: string;
  service?: string;
  /** A notification's kind. */
  command?: number;
  message?: any;
  /** The number of a message that comes again until the client has acknowledged it. */
  wspSeq?: number;
  /** In the answer to a login: the server's release, and whether the session goes on or is a new one. */
  version?: string;
  WspCommand?: string;
  /** There is a configuration of this version. */
  configFileID?: number;
  [field: string]: unknown;
}

export type MessageHandler = (message: ServerMessage) => void;

/** A message to one of the server's services. */
export interface Envelope {
  dest: string;
  service?: string;
  WspCommand?: string;
  message?: object;
}
