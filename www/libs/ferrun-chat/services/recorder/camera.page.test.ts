import { expect, onTestFinished, test, vi } from 'vitest';
import { recordCamera } from './camera.ts';

test.each([
  ['webm', 'webm'],
  ['mp4', 'ftyp'],
])('a browser that writes only %s records that', async (kind, mark) => {
  const asked = vi.spyOn(MediaRecorder, 'isTypeSupported');
  onTestFinished(() => asked.mockRestore());
  asked.mockImplementation((type) => type.includes(kind));
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d')!;
  const painting = setInterval(() => pen.fillRect(0, 0, Math.random() * 100, 100), 20);
  onTestFinished(() => clearInterval(painting));

  // The limit is so near that it ends by itself.
  const { clip } = await recordCamera(canvas.captureStream(), 500_001).finished;
  expect(clip.type).toBe(`video/${kind}`);
  expect(await clip.slice(0, 64).text()).toContain(mark);
});
