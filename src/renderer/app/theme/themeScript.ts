import { markPage, rememberedTheme } from './pageMarks';

// Runs as a plain script before the page's styles paint, so that a dark page never flashes white.
markPage(rememberedTheme() || 'system');
