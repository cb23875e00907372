/** In percent of the size at which the picture just fits. */
export const zoom = { min: 20, max: 300, step: 20, fitting: 100 };

/** Pixels by which two fingers part or close for one more step. */
const pinchStep = 50;

export const zoomedBy = (level: number, steps: number): number =>
  Math.min(zoom.max, Math.max(zoom.min, level + steps * zoom.step));

/** The level after a pinch. The first step comes as soon as the fingers' distance changes. */
export const pinched = (level: number, change: number): number =>
  zoomedBy(level, Math.sign(change) * Math.ceil(Math.abs(change) / pinchStep));
