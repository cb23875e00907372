/** In ms: how often the position is reported. */
const TICK = 200;

let context: AudioContext | undefined;

/**
 * Plays like an audio element, with the same events, from decoded data. Safari's own element can't seek in what
 * an object address holds.
 */
export class BufferAudio extends EventTarget {
  autoplay = false;
  private readonly context = (context ??= new AudioContext());
  private data: Blob | undefined;
  private decoded: AudioBuffer | undefined;
  /** Set while it plays. */
  private source: AudioBufferSourceNode | undefined;
  private ticks: ReturnType<typeof setInterval> | undefined;
  /**
   * In seconds: `offset` is where it stands. While it plays, `began` is when its beginning was, by the context's clock.
   */
  private offset = 0;
  private began = 0;

  /** Loads a sound. Without data it only lets go of what it has. */
  async load(data?: Blob): Promise<void> {
    this.pause();
    [this.data, this.decoded, this.offset] = [data, undefined, 0];
    if (!data) return;
    this.tell('loadstart');
    const decoded = await this.context.decodeAudioData(await data.arrayBuffer()).catch(() => undefined);
    if (data !== this.data) return;
    if (!decoded) return this.tell('error');
    this.decoded = decoded;
    this.tell('canplay');
    this.tell('canplaythrough');
    if (this.autoplay) this.play();
  }

  get duration(): number {
    return this.decoded?.duration ?? 0;
  }

  get currentTime(): number {
    return this.source ? Math.min(this.duration, this.context.currentTime - this.began) : this.offset;
  }
  set currentTime(seconds: number) {
    if (!this.decoded) return;
    const wasPlaying = Boolean(this.source);
    this.stop();
    this.offset = seconds;
    if (wasPlaying) this.start();
    this.tell('timeupdate');
  }

  play(): void {
    if (this.source || !this.decoded) return;
    if (this.offset >= this.duration) this.offset = 0;
    // A new context is suspended until the user presses something.
    void this.context.resume();
    this.start();
    this.tell('play');
  }

  pause(): void {
    if (!this.source) return;
    this.stop();
    this.tell('pause');
  }

  /** Plays from the current position, with a new source each time, as a source plays only once. */
  private start(): void {
    const source = new AudioBufferSourceNode(this.context, { buffer: this.decoded! });
    source.connect(this.context.destination);
    source.onended = () => {
      this.stop();
      this.offset = this.duration;
      this.tell('timeupdate');
      this.tell('ended');
    };
    source.start(0, this.offset);
    this.source = source;
    this.began = this.context.currentTime - this.offset;
    this.ticks = setInterval(() => this.tell('timeupdate'), TICK);
  }

  private stop(): void {
    const { source } = this;
    if (!source) return;
    this.offset = this.currentTime;
    this.source = undefined;
    clearInterval(this.ticks);
    source.onended = null;
    source.stop();
    source.disconnect();
  }

  private tell(type: string): void {
    this.dispatchEvent(new Event(type));
  }
}
