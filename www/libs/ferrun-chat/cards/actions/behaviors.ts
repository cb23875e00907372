import { fieldsOf, textOf } from '../../message-item/content/bodies.ts';

interface Response {
  action: 'post-message' | 'post-reaction';
  payload: string;
}

/**
 * The reaction that a button's author wants when its action has succeeded or failed. A behaviour without `success` is
 * itself the reaction to a success.
 */
export function responseOf(behavior: unknown, succeeded: boolean): Response | undefined {
  const { success, failure } = fieldsOf(behavior);
  const { action, payload } = fieldsOf(succeeded ? (success ?? behavior) : failure);
  if (action !== 'post-message' && action !== 'post-reaction') return undefined;
  return textOf(payload) ? { action, payload: textOf(payload) } : undefined;
}
