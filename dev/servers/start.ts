import { buildSettings } from '../../www/start/settings.ts';
import { pageHandler, type Platform, type RecordChanges } from '../page-server.ts';
import { signInServer } from './cloud/sign-in.ts';
import { seedConversations, seedLists } from './company/cloud-conversations.ts';
import { foundCompany, type Company, type Founding } from './company/company.ts';
import { startLife } from './company/life.ts';
import { articlesServer } from './company/help-desk/articles.ts';
import { seedHelpDesk } from './company/help-desk/index.ts';
import { outsideWebhook } from './company/showcase/bot.ts';
import { seedShowcase } from './company/showcase/index.ts';
import { makeActions, type Actions } from './control/actions.ts';
import { controlServer, readyAccount } from './control/control.ts';
import { devicesServer } from './control/devices.ts';
import { configurationServer } from './deployment/configuration.ts';
import { redirectServers } from './deployment/redirect.ts';
import type { Arrivals } from './front/arrivals.ts';
import { openFront } from './front/front.ts';
import type { Troubles } from './front/trouble.ts';
import { serviceServer } from './service/service.ts';
import { loadMedia } from './sip/media.ts';
import { sipServer } from './sip/server.ts';
import { locationServers } from './location/index.ts';
import { collaborationServer } from './collaboration/server.ts';
import { seedChannels } from './company/channels-life.ts';
import { meetingsApp } from './meetings-app/server.ts';
import { mapsServer } from './maps/maps.ts';
import { startAlarms } from './service/alarms.ts';
import { seedConferences } from './company/meets.ts';
import { seedNamesakes } from './company/namesakes.ts';
import { conferencingServer } from './conferencing/server.ts';

export interface StartOptions extends Founding {
  /** 0, the default, takes a free port. */
  port?: number;
  /** Production addresses over TLS, for a browser that finds every host here. Else plain http. */
  secure?: boolean;
  /** Whose start script the page gets. */
  platform?: Platform;
  /** The page gets the stand-in of the native parts. */
  shell?: boolean;
  /** Where the page keeps its data: in the object store when left out. */
  store?: 'idb' | 'sql';
  /** Colleagues act by themselves. */
  life?: boolean;
  /** The cloud has streams with every kind of message, and a bot. */
  showcase?: boolean;
  /** Ann has conversations on the cloud, one of them very long. */
  conversations?: boolean;
  /** Farid has a customer and an assist service; and there are streams with many members and files. */
  helpDesk?: boolean;
  /** The company has team channels, and Ann is in four. */
  channels?: boolean;
  /** The company is licensed for ad-hoc conferences, and Bob has invited Ann to one. */
  conferences?: boolean;
  /** A stream, a channel, a meet and a category of Ann's carry Bob's name: a search finds him everywhere. */
  namesakes?: boolean;
  /** Ann has so many more conversations, and a fifth as many streams. */
  moreConversations?: number;
}

const chatRecord = ({ chat }: Company) => (chat === 'both' ? { chatMode: 'dual' as const } : {});

/**
 * Over plain http only a debug page keeps to its own host. It signs in there too, and finds the services of
 * the cloud platform below one address of that host: it could reach none at `https://<service>.<API domain>`.
 */
const plainRecord =
  (company: Company): RecordChanges =>
  (origin) => ({
    ...chatRecord(company),
    debug: true,
    readyAccount: { ...readyAccount(company, new URL(origin).hostname), softphone: company.softphones },
    settings: {
      ...buildSettings,
      networkHelper: {
        ...buildSettings.networkHelper,
        address: `${origin.replace('http', 'ws')}/VorlundNetworkHelper`,
        logs: `${origin}/VorlundNetworkHelper/log`,
        downloads: origin,
        learnMore: origin,
      },
      maps: {
        ...buildSettings.maps,
        tiles: `${origin}/maps/tiles/{z}/{x}/{y}.svg?key={key}`,
        places: `${origin}/maps/places/`,
      },
      meetingsApp: {
        ...buildSettings.meetingsApp,
        addresses: { live: `${origin}/meetings/`, dev: `${origin}/meetings/` },
      },
      storageDownloadBase: `${origin}/`,
      localCloud: `${origin}/cloud/`,
      authorizationServers: { live: `${origin}/signin/`, dev: `${origin}/signin/` },
    },
  });

/** A company that has everything, as a newcomer meets it. */
export const fullCompany: StartOptions = {
  showcase: true,
  softphones: true,
  selfDeployment: 'varied',
  callThrough: true,
  emergencyLocation: true,
  conversations: true,
  helpDesk: true,
  channels: true,
  conferences: true,
  namesakes: true,
};

export interface Running {
  /** What the servers know. Changing it changes what they answer. */
  company: Company;
  arrivals: Arrivals;
  troubles: Troubles;
  actions: Actions;
  port: number;
  /** Breaks every connection off and takes no new ones, until `listen` is called. */
  stop(): Promise<void>;
  listen(): Promise<void>;
  close(): Promise<void>;
}

/** Starts the company: all its servers and the app's page, behind one port on loopback. */
export async function startCompany({
  port = 0,
  secure = false,
  platform = 'browser',
  shell = false,
  store,
  life = false,
  showcase = false,
  conversations = false,
  helpDesk = false,
  channels = false,
  conferences = false,
  namesakes = false,
  moreConversations = 0,
  ...founding
}: StartOptions = {}): Promise<Running> {
  const company = foundCompany(founding);
  if (showcase) seedShowcase(company);
  if (conversations) seedConversations(company);
  if (conversations && company.chat !== 'server') seedLists(company, moreConversations);
  if (helpDesk) seedHelpDesk(company);
  if (channels) seedChannels(company);
  if (conferences) seedConferences(company);
  if (namesakes) seedNamesakes(company);
  const record: RecordChanges = (origin) => ({
    ...(secure ? chatRecord(company) : plainRecord(company)(origin)),
    ...(store === 'sql' && { useIndexedDB: false }),
  });
  // All servers share one record and one set of troubles.
  const { arrivals, troubles } = company.cloud;
  if (company.softphones) await loadMedia();
  const actions = makeActions(company, troubles);
  const front = await openFront({
    servers: [
      controlServer({ company, arrivals, troubles, actions }),
      devicesServer(company),
      meetingsApp(company),
      sipServer(company, arrivals, troubles),
      ...locationServers(company),
      serviceServer(company, arrivals, troubles),
      collaborationServer(company),
      conferencingServer(company),
      ...redirectServers(company),
      configurationServer(company),
      signInServer(company),
      outsideWebhook,
      articlesServer,
      mapsServer,
    ],
    neighbour: company.cloud,
    troubles,
    arrivals,
    otherwise: pageHandler(platform, record, [
      ...(shell ? ['shell.js'] : []),
      ...(store === 'sql' ? ['sql.js'] : []),
    ]),
    port,
    secure,
    log: company.log,
  });
  if (!secure) {
    // Each person's page has a host of its own, and keeps to it.
    company.whereabouts.origin = '';
    company.cloud.addressOf = (service, host = `localhost:${front.port}`) =>
      `http://${host}/cloud/${service}`;
  }
  const endAlarms = startAlarms(company);
  const endLife = life ? startLife(company) : () => {};
  return {
    company,
    arrivals,
    troubles,
    actions,
    port: front.port,
    stop: front.stop,
    listen: front.listen,
    async close() {
      endLife();
      endAlarms();
      troubles.end();
      await company.cloud.publisher.close();
      await front.stop();
    },
  };
}
