import { concatByteArrays } from '../app/core/text/bytes.ts';

/** Keeps the newest part of a long text, up to a number of bytes. Adding a line is cheap. */
export class LogBuffer {
  private readonly capacity: number;
  private readonly blockSize: number;
  private readonly blocks: Uint8Array[] = [];
  private size = 0;
  /**
   * The newest lines as one text, which is cheap to extend until somebody reads it. It is turned into bytes block
   * by block.
   */
  private tail: string;

  constructor(capacity = 4 * 1024 * 1024, earlier = '') {
    this.capacity = capacity;
    this.blockSize = capacity / 64;
    this.tail = earlier;
  }

  /** Adds a line. One that is longer than a block is cut, as it would push out too many others. */
  add(line: string): void {
    this.tail += `${line.slice(0, this.blockSize)}\n`;
    if (this.tail.length >= this.blockSize) this.closeBlock();
  }

  clear(): void {
    this.blocks.length = 0;
    this.size = 0;
    this.tail = '';
  }

  /** The newest lines that fit into the limit. */
  bytes(limit = this.capacity): Uint8Array<ArrayBuffer> {
    this.closeBlock();
    const all = concatByteArrays(this.blocks);
    if (all.length <= limit) return all;
    const lineEnd = all.indexOf(10, all.length - limit - 1);
    return all.slice(lineEnd + 1);
  }

  private closeBlock(): void {
    if (!this.tail) return;
    const block = new TextEncoder().encode(this.tail);
    this.tail = '';
    this.blocks.push(block);
    this.size += block.length;
    while (this.size > this.capacity) this.size -= this.blocks.shift()!.length;
  }
}
