import { setUp } from './setup.mjs';

const { env, platform } = process;
// Without a display the app prints an address, which any browser opens.
const hasDisplay = platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
const browser = setUp({ needsBrowser: hasDisplay });
if (browser) env.DOLVA_BROWSER = browser;

// In this very process: the app starts sooner, and signals reach it without a go-between.
await import('../dist/main/index.js');
