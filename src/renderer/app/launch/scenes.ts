import { lazy } from 'react';

/** The film and the handoff are loaded on demand, because most starts don't need them. */
export const loadScenes = () => import('./LaunchScenes');
export const LaunchScenes = lazy(async () => ({ default: (await loadScenes()).LaunchScenes }));
