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
  /** By default 0, which takes a free port. */
  port?: number;
  /**
   * Whether to use the production addresses over TLS, for a browser that finds all hosts here. Otherwise plain
   * http.
   */
  secure?: boolean;
  /** The platform whose start script the page gets. */
  platform?: Platform;
  /** Whether the page gets the stand-in for the native parts. */
  shell?: boolean;
  /** Where the page stores its data. By default in the object store. */
  store?: 'idb' | 'sql';
  /** Whether colleagues act by themselves. */
  life?: boolean;
  /** Whether the cloud has streams with every kind of message, and a bot. */
  showcase?: boolean;
  /** Whether Ann has conversations on the cloud, one of them very long. */
  conversations?: boolean;
  /** Whether Farid has a customer with an assist service. There are then also streams with many members and files. */
  helpDesk?: boolean;
  /** Whether the company has team channels. Ann is in four. */
  channels?: boolean;
  /** Whether the company can use ad-hoc conferences. Bob has then invited Ann to one. */
  conferences?: boolean;
  /**
   * Whether a stream, a channel, a meet and a category of Ann's are called after Bob, so that a search finds him
   * everywhere.
   */
  namesakes?: boolean;
  /** How many more conversations Ann has. There are then also a fifth as many streams. */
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

/** A company with everything, for somebody who sees the app for the first time. */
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
  /** The data of all servers. Changes affect their next answers. */
  company: Company;
  arrivals: Arrivals;
  troubles: Troubles;
  actions: Actions;
  port: number;
  /** Breaks all connections and accepts no new ones until `listen` is called. */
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
    // Cleared, as each person's page has another host and uses only that.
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
