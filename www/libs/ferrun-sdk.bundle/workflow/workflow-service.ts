import { topicClient } from '../runtime/client.ts';
import { common } from './workflow-service.g.ts';

/** Workflows, their runs, and the outside services that they use. */
export class WorkflowService extends topicClient('Workflow', 'platform-api-workflow', common) {}
