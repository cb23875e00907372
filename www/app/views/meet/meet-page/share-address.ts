interface ShareFacts {
  /** The address of the page in the frame. */
  address: string;
  /** What that page has said of the sharing app's port, if anything. */
  port: string | undefined;
  accessCode: string;
  server: string;
  processId: string;
}

const USUAL_PORT = '443';

/** What the sharing app is started with, from "?" on. */
export function shareQuery({ address, port, accessCode, server, processId }: ShareFacts): string {
  const url = new URL(address);
  const values = {
    hostname: url.hostname,
    port: (port ?? url.port) || USUAL_PORT,
    confId: accessCode,
    outerUrl: server,
    pellicPID: processId,
  };
  const added = Object.entries(values).map(([name, value]) => `&${name}=${encodeURIComponent(value)}`);
  return (url.search || '?') + added.join('');
}

/** The conference's name at its server. */
export function segmentOf(address: string): string {
  return /wd\/([^/?#]*)/.exec(address)?.[1] ?? '';
}

/** The process's id in the server's answer; none where the server could not start one. */
export function processIdIn(answer: string): string | undefined {
  const id = answer.split(/\s/)[7];
  return id && id !== 'Create_Fail' ? id : undefined;
}
