let serverVersion = '0.0';

/** The server's release, as the server said it last or as it is stored. */
export function getServerVersion(): string {
  return serverVersion;
}

export function setServerVersion(version: string): void {
  serverVersion = version;
}
