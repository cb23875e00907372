/** Somebody asks to see the user's presence. */
export interface PresenceRequest {
  type: 'request';
  contactLogin: string;
  /** 0 for a request that nobody has looked at. */
  readFlag?: number;
  /** In ms since 1970. */
  time?: number;
}
