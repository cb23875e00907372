const headerLength = 44;

export const toPcm = (samples: Float32Array): Int16Array<ArrayBuffer> =>
  Int16Array.from(samples, (sample) => Math.round(Math.max(-1, Math.min(1, sample)) * 0x7fff));

/** A WAV file of 16 bits and one channel. */
export function wavOf(blocks: Int16Array<ArrayBuffer>[], sampleRate: number): Blob {
  const length = blocks.reduce((sum, block) => sum + block.byteLength, 0);
  const header = new TextEncoder().encode('RIFF....WAVEfmt '.padEnd(headerLength - 8) + 'data....');
  const fields = new DataView(header.buffer);
  fields.setUint32(4, headerLength - 8 + length, true);
  fields.setUint32(16, 16, true); // The length of the format.
  fields.setUint16(20, 1, true); // Uncompressed.
  fields.setUint16(22, 1, true); // Channels.
  fields.setUint32(24, sampleRate, true);
  fields.setUint32(28, sampleRate * 2, true); // Bytes a second.
  fields.setUint16(32, 2, true); // Bytes a sample.
  fields.setUint16(34, 16, true); // Bits a sample.
  fields.setUint32(40, length, true);
  return new Blob([header, ...blocks], { type: 'audio/wav' });
}
