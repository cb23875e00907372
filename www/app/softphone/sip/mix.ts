/** What a conference needs of each of its calls. */
export interface MixedCall {
  /** The conference in which the page itself joins this call with others. */
  mix: Mix | undefined;
  readonly isOver: boolean;
  /** The call's connection, and its copy of the microphone. */
  member(): Member;
  /** Ends the user's hold. */
  resume(): Promise<void>;
  /** The call has joined or left the conference: what the user hears of it, and what it is sent, has changed. */
  onMixed(): void;
}

interface Member {
  connection: RTCPeerConnection;
  voice: MediaStream;
}

export async function mixCalls(calls: readonly MixedCall[]): Promise<void> {
  const mix = new Mix(calls);
  for (const call of calls) call.mix = mix;
  await Promise.all(calls.map((call) => call.resume()));
  if (calls[0]!.mix !== mix) return;
  await mix.start();
  for (const call of calls) call.onMixed();
}

/** A conference in the page, for a call server that joins no calls. Each member is sent the user and the others. */
export class Mix {
  private readonly sound = new AudioContext();
  private readonly ear = this.sound.createMediaStreamDestination();
  /** A browser hands on a call's sound only while some element plays it. */
  private readonly players: HTMLAudioElement[] = [];
  /** What each member is sent, by their copy of the microphone. */
  private readonly lines = new Map<MediaStream, AudioNode>();
  private readonly calls: readonly MixedCall[];
  private members: readonly Member[] = [];

  constructor(calls: readonly MixedCall[]) {
    this.calls = calls;
  }

  /** All members together, for the user. */
  get heard(): MediaStream {
    return this.ear.stream;
  }

  async start(): Promise<void> {
    const members = (this.members = this.calls.map((call) => call.member()));
    const speakers = members.map((member) => this.listenTo(member));
    const switches = members.map(({ connection, voice }, own) => {
      const line = this.sound.createMediaStreamDestination();
      const others = speakers.filter((_, index) => index !== own);
      for (const source of others) source.connect(line);
      this.lines.set(voice, line);
      this.addVoice(voice);
      return send(connection, line.stream);
    });
    await Promise.all(switches);
  }

  /** Called again when the voice has another track: a source keeps to the one that it began with. */
  addVoice(voice: MediaStream): void {
    const line = this.lines.get(voice);
    if (line) this.sound.createMediaStreamSource(voice).connect(line);
  }

  /** Ends the conference, as one of its calls is held or ends. The others are plain calls again. */
  async end(): Promise<void> {
    for (const call of this.calls) call.mix = undefined;
    for (const player of this.players) player.srcObject = null;
    void this.sound.close();
    // The connection of a call that has ended is closed, and takes no track.
    await Promise.allSettled(this.members.map(({ connection, voice }) => send(connection, voice)));
    for (const call of this.calls) if (!call.isOver) call.onMixed();
  }

  private listenTo({ connection }: Member): AudioNode {
    const stream = soundOf(connection);
    const player = Object.assign(new Audio(), { srcObject: stream, muted: true });
    player.play().catch(() => {});
    this.players.push(player);
    const source = this.sound.createMediaStreamSource(stream);
    source.connect(this.ear);
    return source;
  }
}

/** The sound that arrives on a line. */
export function soundOf(connection: RTCPeerConnection): MediaStream {
  const tracks = connection.getReceivers().map(({ track }) => track);
  return new MediaStream(tracks.filter(({ kind }) => kind === 'audio'));
}

async function send(connection: RTCPeerConnection, stream: MediaStream): Promise<void> {
  const sender = connection.getSenders().find(({ track }) => track?.kind === 'audio');
  await sender?.replaceTrack(stream.getAudioTracks()[0]!);
}
