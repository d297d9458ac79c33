import type { AgentServices } from './agent';
import type { ExplorerServices } from './explorer';
import type { FileServices } from './files';

/** What the channel handlers call, gathered from the folders that do the work. */
export type CoreServices = AgentServices & ExplorerServices & FileServices;
