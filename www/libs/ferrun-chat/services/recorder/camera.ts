/** The types of clips, by the ending of their files, the preferred first. For long, Safari wrote only the second. */
export const clipTypes = { webm: 'video/webm; codecs="opus,vp8"', mp4: 'video/mp4' };

/** In milliseconds: how often the recorder hands over what it has. */
const sliceTime = 250;
/** In bytes: recording ends this far below the limit, as the last slice is still to come. */
const reserve = 500_000;

/** Records a stream until it is stopped, ends, or nears the limit. */
export function recordCamera(stream: MediaStream, mostBytes: number) {
  const known = Object.values(clipTypes).find((type) => MediaRecorder.isTypeSupported(type));
  const mimeType = known ?? clipTypes.webm;
  const recorder = new MediaRecorder(stream, { mimeType, videoBitsPerSecond: 1_000_000 });
  const slices: Blob[] = [];
  let size = 0;
  let isFull = false;
  recorder.addEventListener('dataavailable', ({ data }) => {
    slices.push(data);
    size += data.size;
    isFull ||= size > mostBytes - reserve;
    if (isFull) recorder.stop();
  });
  const finished = new Promise<{ clip: Blob; isFull: boolean }>((resolve) =>
    recorder.addEventListener('stop', () =>
      resolve({ clip: new Blob(slices, { type: mimeType.split(';')[0] }), isFull }),
    ),
  );
  recorder.start(sliceTime);
  return { finished, stop: () => recorder.stop() };
}
