import { setUp } from './setup.mjs';

const { env, platform } = process;
// Without a display, the app prints an address that users can open in any browser.
const hasDisplay = platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
const browser = await setUp({ needsBrowser: hasDisplay, isStart: true });
if (browser) env.DOLVA_BROWSER = browser;

// Runs in the same process, so that the app starts faster and receives signals directly.
await import('../dist/main/index.js');
