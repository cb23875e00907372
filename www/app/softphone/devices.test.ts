import { expect, test } from 'vitest';
import { Device } from '../server/settings/device.fixture.ts';

/** "mic1!" is the system's microphone for media, "out2!!" its speaker for calls. */
function deviceOf(word: string) {
  const [ID = '', marks = ''] = word.split(/(!+)/);
  const Direction = ID.startsWith('out') ? 'Render' : 'Capture';
  const Class = ['Other', 'Default', 'Communication'][marks.length];
  return { ID, Name: ID, Category: ID.startsWith('cam') ? 'Video' : 'Audio', Direction, Class };
}

const words = (text: string) => text.split(' ').filter(Boolean);

/** A Windows desktop after its start, with these devices and these saved as defaults. */
async function open(plugged: string, saved: string) {
  const device = await new Device().start('win10');
  const { AVDEVICEMODEL: model } = await import('./devices.ts');
  const { front } = await import('./front/state.ts');
  const { slots } = await import('../core/slots.ts');
  const { on } = await import('../core/bus.ts');
  const keys = { mic: 'defaultInputAudioId', out: 'defaultOutputAudioId', cam: 'defaultCameraId' } as const;
  for (const id of words(saved)) device.settings[keys[id.slice(0, 3) as keyof typeof keys]] = id;
  device.SETTINGS.save = async () => {};

  const told: string[] = [];
  let list = '';
  Object.assign(slots.PLATFORM_PLUGIN!, {
    getAVDevices: async () => list,
    selectAVDevice: (text: string) => told.push(JSON.parse(text).ID),
    stopPlayback: () => {},
    playback: (...values: unknown[]) => told.push(`ringback:${values.at(-1)}`),
  });
  on('inUseCameraUnplugged', ({ cameraToSelect: next }) =>
    told.push(`gone:${next?.ID}:${next?.updateDefaultCameraRequired}`),
  );
  const read = (text: string, isStart = false, fromButton = false) => {
    list = text;
    told.length = 0;
    return model.getDevicesFromNative(isStart, fromButton);
  };
  const listOf = (devices: string) => JSON.stringify(words(devices).map(deviceOf));
  await read(listOf(plugged), true);

  return {
    model,
    read,
    plug: (devices: string) => read(listOf(devices)),
    openMenu: () => read(list, false, true),
    pick(id: string, { inCall = false } = {}) {
      told.length = 0;
      front.lineFlags = inCall ? 16 : 0;
      model.selectDevice(id, true);
    },
    /** What is in use | what the shell was told last | the defaults. */
    state() {
      const inUse = Object.values(model.getDevices()).flatMap((kind) => kind.filter((one) => one.inUse));
      const defaults = Object.values(keys).flatMap((key) => device.settings[key] || []);
      return [inUse.map(({ ID }) => ID), told, defaults].map((ids) => ids.join(' ') || '-').join(' | ');
    },
  };
}

type Desktop = Awaited<ReturnType<typeof open>>;
type Rule = [name: string, plugged: string, saved: string, then: (desk: Desktop) => unknown, state: string];

const starts = () => {};

// prettier-ignore
const rules: Rule[] = [
  ['the last default is preferred', 'out1! out2! out3', '', starts, 'out2 | - | -'],
  ['one for calls goes before it', 'out1!! out2!', '', starts, 'out1 | - | -'],
  ['without either the first serves', 'mic1 mic2', '', starts, 'mic1 | - | -'],
  ['a saved one is selected', 'mic1! mic2 cam1 cam2', 'mic2 cam2', starts, 'mic2 cam2 | mic2 cam2 | mic2 cam2'],
  ['a missing microphone stays saved', 'mic1 mic2!', 'mic3', starts, 'mic2 | - | mic3'],
  ['a missing camera does not', 'cam1 cam2', 'cam3', starts, 'cam1 | cam1 | cam1'],
  ['the headset is unplugged', 'out1! out2', 'out2', (desk) => desk.plug('out1!'), 'out1 | out1 | out2'],
  ['the headset is back', 'out1!', 'out2', (desk) => desk.plug('out1! out2'), 'out2 | out2 | out2'],
  ['the system prefers another', 'mic1!', '', (desk) => desk.plug('mic1! mic2!!'), 'mic2 | mic2 | -'],
  ['some other device comes', 'mic1!', '', (desk) => desk.plug('mic2 mic1!'), 'mic1 | - | -'],
  ['the menu switches nothing', 'mic1! mic2 cam1', 'mic2', (desk) => desk.openMenu(), 'mic2 cam1 | - | mic2 cam1'],
  ['a list that is no JSON', 'mic1!', '', (desk) => desk.read('<'), 'mic1 | - | -'],
  ['an unknown id', 'mic1!', '', (desk) => desk.pick('mic9'), 'mic1 | - | -'],
  ['the saved camera goes', 'cam1 cam2', '', (desk) => desk.plug('cam2'), '- | gone:cam2:true | cam1'],
  ['the last camera goes', 'cam1', '', (desk) => desk.plug(''), '- | gone:undefined:undefined | cam1'],
  ['a microphone picked in a call is saved', 'mic1! mic2', '',
    (desk) => desk.pick('mic2', { inCall: true }), 'mic2 | mic2 | mic2'],
  ['a camera picked in a call is for that call', 'cam1 cam2', '', (desk) => {
    desk.pick('cam2', { inCall: true });
    desk.model.switchDevicesBackToDefaults();
  }, 'cam1 | cam2 cam1 | cam1'],
  ['that camera goes', 'cam1 cam2', '', (desk) => {
    desk.pick('cam2', { inCall: true });
    return desk.plug('cam1');
  }, '- | gone:cam1:false | cam1'],
  ['the ringback follows the speaker', 'out1! out2', '', (desk) => {
    desk.model.setRingBackToneStatus(true);
    desk.pick('out2');
  }, 'out2 | out2 ringback:out2 | out2'],
];

test.each(rules)('%s', async (_name, plugged, saved, then, state) => {
  const desk = await open(plugged, saved);
  await then(desk);
  expect(desk.state()).toBe(state);
});
