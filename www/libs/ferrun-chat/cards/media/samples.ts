/** In Hz: enough for a picture of the loudness, in a sixth of the memory. */
const decodingRate = 8000;
/** In bytes: minutes of speech. */
const longestMp3 = 2 ** 20;

/** In bytes: within them a WAV file's samples begin. */
const headersLength = 2 ** 16;

/**
 * The samples from which a clip's waveform is drawn. Undefined for a clip that might hold far more than its size tells.
 */
export async function samplesOf(file: ArrayBuffer): Promise<ArrayLike<number> | undefined> {
  const samples = samplesIn(file);
  if (samples) return samples;
  // A decoded MP3 is up to 200 times as large as its file, other formats up to 100,000 times. The length in a header
  // can be wrong.
  if (!isMp3(new Uint8Array(file)) || file.byteLength > longestMp3) return undefined;
  const clip = await new OfflineAudioContext(1, 1, decodingRate).decodeAudioData(file);
  return clip.getChannelData(0);
}

/**
 * The samples of a WAV file of 8 or 16 bits, as voice notes are. A decoder would look for other kinds of sound in it.
 */
function samplesIn(file: ArrayBuffer): ArrayLike<number> | undefined {
  const view = new DataView(file);
  const nameAt = (at: number) => String.fromCharCode(...new Uint8Array(file, at, 4));
  if (file.byteLength < 12 || nameAt(0) !== 'RIFF' || nameAt(8) !== 'WAVE') return undefined;
  const end = Math.min(file.byteLength, headersLength);
  let bits = 0;
  for (let at = 12, length = 0; at + 8 <= end; at += 8 + length + (length % 2)) {
    length = view.getUint32(at + 4, true);
    const start = at + 8;
    const room = Math.min(length, file.byteLength - start);
    if (nameAt(at) === 'data') {
      if (bits === 16) return new Int16Array(file.slice(start, start + room - (room % 2)));
      // With 8 bits, silence is in the middle.
      return bits === 8
        ? Int8Array.from(new Uint8Array(file, start, room), (level) => level - 128)
        : undefined;
    }
    if (nameAt(at) === 'fmt ' && start + 16 <= file.byteLength && view.getUint16(start, true) === 1)
      bits = view.getUint16(start + 14, true);
  }
  return undefined;
}

/** Whether the clip is an MP3. Its first frame may stand behind a tag, whose length is written in sevens of bits. */
function isMp3(bytes: Uint8Array): boolean {
  const isTagged = bytes[0] === 0x49 && bytes[1] === 0x44 && bytes[2] === 0x33;
  const start = isTagged
    ? 10 + bytes.subarray(6, 10).reduce((size, part) => size * 128 + (part & 127), 0)
    : 0;
  return bytes[start] === 0xff && (bytes[start + 1]! & 0xe6) === 0xe2;
}
