import { MqttClient } from './mqtt-client.ts';

// For the page's other scripts, which look for it on the window.
Object.assign(globalThis, { MqttClient });
