import { request } from 'node:https';

/** A phone's push connection: its shell gets pushes also while no page of the app is open. */
export async function startPhone(port: number, token: string) {
  const pushes: { subject: string; content: { body: string } }[] = [];
  const line = request({
    port,
    path: `/cloud/notifications/push?device=${token}`,
    rejectUnauthorized: false,
  });
  await new Promise<void>((resolve, reject) => {
    line.on('error', reject);
    line.on('response', (response) => {
      let text = '';
      response.setEncoding('utf8').on('data', (part: string) => {
        const events = (text + part).split('\n\n');
        text = events.pop()!;
        for (const event of events) pushes.push(JSON.parse(event.replace(/^data: /, '')));
      });
      resolve();
    });
    line.end();
  });
  return { pushes, switchOff: () => line.destroy() };
}
