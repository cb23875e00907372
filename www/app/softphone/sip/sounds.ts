import { SoundTypes, type PhoneConfig } from './types.ts';

/** Plays a sound of the configuration, if it has that one. The result stops it. */
export function play({ soundResources, useSpeaker }: PhoneConfig, type: string, loop = false): () => void {
  const file = soundResources[type];
  if (!file) return () => {};
  const sound = Object.assign(new Audio(file), { loop });
  useSpeaker?.(sound);
  // A call goes on without its tones.
  sound.play().catch(() => {});
  return () => sound.pause();
}

export function soundOfKey(key: string): string {
  if (key === '#') return SoundTypes.DTMF_Hash;
  return key === '*' ? SoundTypes.DTMF_Star : `DTMF_${key.toUpperCase()}`;
}
