import { execFile } from 'node:child_process';
import type { Target } from './connect';
import { isLoopback, proxyFor } from './proxyFor';

/** Time in ms for which settings are cached. It is short, because laptops move between networks. */
const CACHE_MS = 60_000;
const INTERNET_SETTINGS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';
const ASK_WINDOWS = '[Net.WebRequest]::GetSystemWebProxy().GetProxy($env:DOLVA_TARGET).AbsoluteUri';

export interface ProxyChoice {
  readonly proxy: URL | null;
  /** What the user can do if the server can't be reached this way. */
  readonly advice?: string;
  /** Finds the proxy if the server can't be reached directly. Returns null if there is none. */
  readonly detect?: () => Promise<URL | null>;
}

interface ProxySettings {
  /** Settings in the form of the environment variables `http_proxy`, `https_proxy` and `no_proxy`. */
  readonly variables: NodeJS.ProcessEnv;
  /** Address of the script that chooses a proxy for each request. */
  readonly script: string | null;
}

/** Runs a program and returns its output, or an empty string if it fails. */
export type Ask = (file: string, args: readonly string[], env?: NodeJS.ProcessEnv) => Promise<string>;

const ask: Ask = (file, args, env = {}) =>
  new Promise((resolve) => {
    const options = { windowsHide: true, timeout: 10_000, env: { ...process.env, ...env } };
    execFile(file, args, options, (error, stdout) => resolve(error ? '' : stdout)).stdin?.end();
  });

/**
 * Creates a function that finds the proxy for an address. Environment variables take precedence over the
 * system settings, which only exist on Windows and macOS.
 */
export function createProxyFinder(
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  run: Ask = ask,
): (target: Target) => Promise<ProxyChoice> {
  const isNamed = ['http_proxy', 'https_proxy', 'all_proxy'].some(
    (name) => env[name] || env[name.toUpperCase()],
  );
  const readers: Partial<Record<NodeJS.Platform, () => Promise<ProxySettings>>> = {
    win32: async () => windowsSettings(await run('reg', ['query', INTERNET_SETTINGS])),
    darwin: async () => macSettings(await run('scutil', ['--proxy'])),
  };
  const read = readers[platform];
  const settings = read && cached(read);
  const printedProxy = cached((origin: string) =>
    run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', ASK_WINDOWS], {
      DOLVA_TARGET: origin,
    }),
  );
  const askWindows = async ({ protocol, hostname, port }: Target): Promise<URL | null> => {
    const origin = `${protocol}//${hostname}${port ? `:${port}` : ''}/`;
    const address = (await printedProxy(origin)).trim();
    // Without a proxy, Windows returns the address itself.
    const isProxy = URL.canParse(address) && new URL(address).host !== new URL(origin).host;
    return isProxy ? new URL(address) : null;
  };
  /** Whether Windows has detected a proxy in the network. The settings don't contain its address. */
  let isDetected = false;
  return async (target) => {
    if (isNamed || !settings || isLoopback(target.hostname)) return { proxy: proxyFor(target, env) };
    const { variables, script } = await settings();
    const exceptions = [env.no_proxy || env.NO_PROXY, variables.no_proxy].filter(Boolean).join();
    const proxy = proxyFor(target, { ...variables, no_proxy: exceptions });
    if (proxy || (platform === 'darwin' && script === null)) return { proxy };
    if (platform === 'darwin') {
      return {
        proxy,
        advice: `This Mac uses the proxy script ${script}, which Dolva does not support. Set the address of the proxy in HTTPS_PROXY.`,
      };
    }
    if (script !== null || isDetected) return { proxy: await askWindows(target) };
    // Detection takes seconds, and most networks have no proxy.
    const detect = async () => {
      const detected = await askWindows(target);
      isDetected ||= detected !== null;
      return detected;
    };
    return { proxy, detect };
  };
}

/** Adds a cache to an asynchronous function. Concurrent callers with the same argument share a running call. */
function cached<Args extends readonly [] | readonly [string], Value>(
  find: (...args: Args) => Promise<Value>,
): (...args: Args) => Promise<Value> {
  const known = new Map<string | undefined, { readonly value: Promise<Value>; readonly at: number }>();
  return (...args) => {
    const [key] = args;
    const before = known.get(key);
    if (before && Date.now() - before.at < CACHE_MS) return before.value;
    const value = find(...args);
    known.set(key, { value, at: Date.now() });
    return value;
  };
}

/** Parses the output of `reg query`. */
function windowsSettings(printed: string): ProxySettings {
  const value = (name: string) =>
    new RegExp(`^\\s+${name}\\s+REG_\\w+\\s+(.*?)\\s*$`, 'm').exec(printed)?.[1] ?? '';
  const script = value('AutoConfigURL') || null;
  if (Number(value('ProxyEnable')) !== 1) return { variables: {}, script };
  const server = value('ProxyServer');
  // The value is a single proxy for all protocols, or a list such as "http=proxy:80;https=proxy:443".
  const serverOf = (protocol: string) =>
    server.includes('=') ? new RegExp(`(?:^|;)${protocol}=([^;]+)`).exec(server)?.[1] : server;
  return {
    variables: {
      http_proxy: serverOf('http'),
      https_proxy: serverOf('https'),
      no_proxy: value('ProxyOverride').replaceAll(';', ','),
    },
    script,
  };
}

/** Parses the output of `scutil --proxy`. */
function macSettings(printed: string): ProxySettings {
  const value = (name: string) => new RegExp(`^\\s+${name} : (.*)$`, 'm').exec(printed)?.[1];
  const proxy = (name: string) =>
    value(`${name}Enable`) === '1' ? `http://${value(`${name}Proxy`)}:${value(`${name}Port`)}` : undefined;
  const exceptions = [...printed.matchAll(/^\s+\d+ : (.*)$/gm)].map(([, exception]) => exception);
  if (value('ExcludeSimpleHostnames') === '1') exceptions.push('<local>');
  return {
    variables: { http_proxy: proxy('HTTP'), https_proxy: proxy('HTTPS'), no_proxy: exceptions.join() },
    script: value('ProxyAutoConfigEnable') === '1' ? (value('ProxyAutoConfigURLString') ?? null) : null,
  };
}
