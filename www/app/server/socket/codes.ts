/** The states of the session. */
export const codes = {
  /** Logged in. */
  WSP_Success: 1,
  /** Not connected: not yet, or because the app closed the link. */
  WSP_Closed: 0,
  /** The server refused the login, or has refused the password before. */
  WSP_LoginFailed: -1,
  /** The link closed, or did not open, before it was ever up. */
  WSP_ConnectionFailed: -2,
  /** The link was up and closed; the socket opens it again by itself. */
  WSP_ConnectionRetrying: -3,
} as const;

export type SessionStatus = (typeof codes)[keyof typeof codes];

/** The code is the server's: how a login ended, and after a good one whether it resumed the earlier session. */
export type StatusHandler = (status: SessionStatus, code?: string, reason?: string) => void;

/** The bus message that tells of every change. */
export const STATUS_MESSAGE = 'wspStatus' as const;
