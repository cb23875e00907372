/**
 * Whether the error means that the device has no audio output. Firefox only says so in the message, and plays on
 * in silence.
 */
export function lacksSpeaker(error: MediaError | null | undefined): boolean {
  return Boolean(error?.message.includes('MediaSinkAudio'));
}
