/** Whether nothing is there to play it on. Firefox tells that only by these words, and plays on in silence. */
export function lacksSpeaker(error: MediaError | null | undefined): boolean {
  return Boolean(error?.message.includes('MediaSinkAudio'));
}
