let serverVersion = '0.0';

/** The server's release, as it was last told or stored. */
export function getServerVersion(): string {
  return serverVersion;
}

export function setServerVersion(version: string): void {
  serverVersion = version;
}
