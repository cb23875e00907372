import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { newRequest, openXHR } from './open.ts';
import { urlAt } from './server.ts';
import { soapEnvelope } from './xml.ts';

/** Has the server send the user a link for a new password. Settles with the text of its reply. */
export async function passReset(login: string, host: string): Promise<string> {
  const url = urlAt(host, '/kvt/ws/service/password');
  const message = (name: string) =>
    soapEnvelope('ResetPassword', build.settings.soapNamespaces.password, { login: name, email: '' });
  LOG.d('comms', `passReset() ${url}: ${message(LOG.getPwLogHash(login))}`);
  const request = newRequest();
  await openXHR(request, 'POST', url);
  request.setRequestHeader('Content-Type', 'text/xml');
  return new Promise((resolve, reject) => {
    request.onloadend = () => (request.status === 200 ? resolve : reject)(request.responseText);
    request.send(message(login));
  });
}
