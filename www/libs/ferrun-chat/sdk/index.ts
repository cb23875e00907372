import { embeddedOnly as adminOperations } from '../../ferrun-sdk.bundle/admin/admin-service.g.ts';
import { AdminService as Admin } from '../../ferrun-sdk.bundle/admin/admin-service.ts';
import { embeddedOnly as authenticationOperations } from '../../ferrun-sdk.bundle/authentication/authentication-service.g.ts';
import { embeddedOnly as mediaOperations } from '../../ferrun-sdk.bundle/media/media-service.g.ts';
import { MediaService as Media } from '../../ferrun-sdk.bundle/media/media-service.ts';
import { embeddedOnly as notificationsOperations } from '../../ferrun-sdk.bundle/notifications/notifications-service.g.ts';
import { embeddedOnly as routerOperations } from '../../ferrun-sdk.bundle/router/router-service.g.ts';
import { RouterService as Router } from '../../ferrun-sdk.bundle/router/router-service.ts';
import { AuthenticationService as Authentication } from '../../ferrun-sdk.bundle/runtime/authentication.ts';
import { withOperations } from '../../ferrun-sdk.bundle/runtime/client.ts';
import { Config } from '../../ferrun-sdk.bundle/runtime/config.ts';
import { NotificationsService as Notifications } from '../../ferrun-sdk.bundle/runtime/notifications.ts';
import { notifyFactory } from '../../ferrun-sdk.bundle/runtime/notify.ts';
import { subscriptionFields } from '../../ferrun-sdk.bundle/runtime/subscription-params.ts';
import { embeddedOnly as workflowOperations } from '../../ferrun-sdk.bundle/workflow/workflow-service.g.ts';
import { WorkflowService as Workflow } from '../../ferrun-sdk.bundle/workflow/workflow-service.ts';

/*
 * The chat library's build of the SDK: the same runtime with the operations of a newer edition of the
 * services. The library imports it; it is on no window.
 */

export { CarrierService } from '../../ferrun-sdk.bundle/carrier/carrier-service.ts';
export { ChatService } from '../../ferrun-sdk.bundle/chat/chat-service.ts';
export { PresenceService } from '../../ferrun-sdk.bundle/presence/presence-service.ts';
export { AppInfo } from '../../ferrun-sdk.bundle/runtime/app-info.ts';
export { HttpService } from '../../ferrun-sdk.bundle/runtime/http-service.ts';
export { Http } from '../../ferrun-sdk.bundle/runtime/http.ts';
export { StorageService } from '../../ferrun-sdk.bundle/runtime/storage.ts';
export { RequiredError, Utils } from '../../ferrun-sdk.bundle/runtime/utils.ts';
export { TunnelService } from '../../ferrun-sdk.bundle/tunnel/tunnel-service.ts';
export { Config };

export const AdminService = withOperations(Admin, adminOperations);
export const AuthenticationService = withOperations(Authentication, authenticationOperations);
export const MediaService = withOperations(Media, mediaOperations);
export const NotificationsService = withOperations(Notifications, notificationsOperations);
export const createNotify = notifyFactory(NotificationsService);
export const RouterService = withOperations(Router, routerOperations);
export const WorkflowService = withOperations(Workflow, workflowOperations);

// The library sends through its host's transport, or not at all.
Config.makesHttpService = false;

// Its edition of the notifications service knows more of a subscription.
subscriptionFields.push('publicationTimeToLiveSeconds', 'batchReceive');
