/** The states of the session. */
export const codes = {
  /** Logged in. */
  WSP_Success: 1,
  /** Not connected, or closed by the app. */
  WSP_Closed: 0,
  /** The server has refused the login, now or earlier with the same password. */
  WSP_LoginFailed: -1,
  /** The link did not open, or closed before the login. */
  WSP_ConnectionFailed: -2,
  /** The link closed after a login. The socket opens it again by itself. */
  WSP_ConnectionRetrying: -3,
} as const;

export type SessionStatus = (typeof codes)[keyof typeof codes];

/**
 * Gets each change of the status. `code` is the server's: how a login ended and, after a good one, whether it
 * resumed the earlier session.
 */
export type StatusHandler = (status: SessionStatus, code?: string, reason?: string) => void;

/** The bus message that tells of every change of the status. */
export const STATUS_MESSAGE = 'wspStatus' as const;
