import { MqttClient } from './mqtt-client.ts';

// The page's other scripts find it on the window.
Object.assign(globalThis, { MqttClient });
