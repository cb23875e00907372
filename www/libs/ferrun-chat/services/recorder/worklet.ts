// Runs on the audio thread, as a script of its own: hands the microphone's samples to the page.
declare const AudioWorkletProcessor: new () => { port: MessagePort };
declare function registerProcessor(name: string, processor: unknown): void;

/** A whole number of the thread's own blocks of 128. */
const blockLength = 2048;

class Tap extends AudioWorkletProcessor {
  #block = new Float32Array(blockLength);
  #filled = 0;

  process([channels]: Float32Array[][]): boolean {
    const samples = channels?.[0] ?? [];
    this.#block.set(samples, this.#filled);
    this.#filled = (this.#filled + samples.length) % blockLength;
    if (samples.length && !this.#filled) this.port.postMessage(this.#block);
    return true;
  }
}

registerProcessor('wz-chat-tap', Tap);
