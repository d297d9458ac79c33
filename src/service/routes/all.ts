import { type Route, withBasePath } from '../http/route';
import { accountRoutes } from './account';
import { catalogueRoutes } from './catalogues';
import { chatRoutes } from './chats';
import { feedbackRoutes } from './feedback';
import { fileRoutes } from './files';
import { memberRoutes } from './members';
import { projectRoutes } from './projects';
import { renderRoutes } from './renders';
import { runRoutes } from './runs';
import { signInRoutes } from './signIn';

/** All routes of the service. The chat's WebSocket is handled separately. */
export const allRoutes: readonly Route[] = [
  ...withBasePath('/auth/v1', signInRoutes),
  ...withBasePath('/api/v1', [
    ...accountRoutes,
    ...catalogueRoutes,
    ...projectRoutes,
    ...memberRoutes,
    ...chatRoutes,
    ...runRoutes,
    ...fileRoutes,
    ...feedbackRoutes,
    ...renderRoutes,
  ]),
];
