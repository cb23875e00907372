/** A message of the server. `message` has its content. */
export interface ServerMessage {
  source?: string;
  service?: string;
  /** A notification's kind. */
  command?: number;
  message?: any;
  /** The number of a message that the server repeats until the client has acknowledged it. */
  wspSeq?: number | string;
  /** In the answer to a login: the server's release, and whether the session goes on or is a new one. */
  version?: string;
  WspCommand?: string;
  /** The version of the configuration that the server has. */
  configFileID?: number | string;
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
