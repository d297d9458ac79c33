import { markPage, rememberedTheme } from './pageMarks';

// Runs as a blocking script before the first paint, so that a dark page doesn't flash white.
markPage(rememberedTheme() || 'system');
