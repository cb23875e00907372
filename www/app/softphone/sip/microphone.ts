/** The user has said no, or there is none. */
export class NoMicrophone extends Error {}

/** Asked for with the first call and given back after the last, so that the browser's mark tells the truth. */
export class Microphone {
  private source: Promise<MediaStream> | undefined;
  private readonly ask: () => Promise<MediaStream>;

  constructor(ask = askBrowser) {
    this.ask = ask;
  }

  /** A copy for one call, which switches it on and off by itself and stops it at its end. */
  async open(): Promise<MediaStream> {
    const source = (this.source ??= this.ask());
    try {
      return (await source).clone();
    } catch (cause) {
      if (this.source === source) this.source = undefined;
      throw new NoMicrophone(String(cause));
    }
  }

  /** The browser's question may still be open. */
  release(): void {
    this.source?.then(stopTracks, () => {});
    this.source = undefined;
  }
}

/** A page that is not secure has no `mediaDevices`: that too ends as a refusal. */
async function askBrowser(): Promise<MediaStream> {
  return navigator.mediaDevices.getUserMedia({ audio: true });
}

export function stopTracks(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

export function switchTracks(stream: MediaStream, on: boolean): void {
  for (const track of stream.getTracks()) track.enabled = on;
}
