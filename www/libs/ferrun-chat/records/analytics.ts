export interface AnalyticEvent {
  eventName: string;
  attributes: Record<string, string>;
}

/** The detail of `onAnalyticEvent`. */
export const analyticEvent = (eventName: string, more: Record<string, string> = {}): AnalyticEvent => ({
  eventName,
  attributes: { AppFeature: 'chat', Location: 'chat', LocationComponent: 'chat', ...more },
});
