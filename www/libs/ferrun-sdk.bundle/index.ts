/*
 * Gathers the service clients and the runtime's helpers under one namespace, which `host.ts` puts
 * on the window. The names exported here are therefore what the page's other scripts see, and
 * renaming one breaks them. Most exports pass through unchanged, but the media, router and
 * workflow clients are first combined with their `hostOnly` tables.
 */
import { hostOnly as mediaOperations } from './media/media-service.g.ts';
import { MediaService as Media } from './media/media-service.ts';
import { hostOnly as routerOperations } from './router/router-service.g.ts';
import { RouterService as Router } from './router/router-service.ts';
import { withOperations } from './runtime/client.ts';
import { hostOnly as workflowOperations } from './workflow/workflow-service.g.ts';
import { WorkflowService as Workflow } from './workflow/workflow-service.ts';

/* The app's build of the SDK: what its page finds as `ferrun`. */

export { AdminService } from './admin/admin-service.ts';
export { CarrierService } from './carrier/carrier-service.ts';
export { ChatService } from './chat/chat-service.ts';
export { PresenceService } from './presence/presence-service.ts';
export { AppInfo } from './runtime/app-info.ts';
export { AuthenticationService } from './runtime/authentication.ts';
export { Config } from './runtime/config.ts';
export { HttpService } from './runtime/http-service.ts';
export { Http } from './runtime/http.ts';
export { NotificationsService } from './runtime/notifications.ts';
export { createNotify } from './runtime/notify.ts';
export { StorageService } from './runtime/storage.ts';
export { RequiredError, Utils } from './runtime/utils.ts';
export { TunnelService } from './tunnel/tunnel-service.ts';

/**
 * The classes are imported under short names so that these constants can carry the full ones. A
 * constant exports a value and no type: where an instance's type is needed, write
 * InstanceType<typeof MediaService>.
 */
export const MediaService = withOperations(Media, mediaOperations);
export const RouterService = withOperations(Router, routerOperations);
export const WorkflowService = withOperations(Workflow, workflowOperations);
