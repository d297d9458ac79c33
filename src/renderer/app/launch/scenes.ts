import { lazy } from 'react';

/** The film and the hand-off, which most starts never need. */
export const loadScenes = () => import('./LaunchScenes');
export const LaunchScenes = lazy(async () => ({ default: (await loadScenes()).LaunchScenes }));
