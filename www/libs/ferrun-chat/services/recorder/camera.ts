export const clipType = 'video/webm; codecs="opus,vp8"';

/** The recorder hands over what it has so often, in milliseconds. */
const sliceTime = 250;
/** Bytes: far more than the last slice can hold. */
const reserve = 500_000;

/** Records a stream until it is stopped, ends, or nears the limit. */
export function recordCamera(stream: MediaStream, mostBytes: number) {
  const recorder = new MediaRecorder(stream, { mimeType: clipType, videoBitsPerSecond: 1_000_000 });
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
      resolve({ clip: new Blob(slices, { type: 'video/webm' }), isFull }),
    ),
  );
  recorder.start(sliceTime);
  return { finished, stop: () => recorder.stop() };
}
