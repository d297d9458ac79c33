import { escapeRegExp } from '../../shared/escapeRegExp';

/**
 * Returns the proxy for an address from the environment variables, by the same rules as browsers and
 * command-line tools.
 */
export function proxyFor(
  { protocol, hostname, port }: Pick<URL, 'protocol' | 'hostname' | 'port'>,
  env: NodeJS.ProcessEnv,
): URL | null {
  const variable = (name: string) => env[name] || env[name.toUpperCase()];
  const host = hostname.replace(/^\[|\]$/g, '').toLowerCase();
  if (isLoopback(host)) return null;
  const actualPort = port || (protocol === 'https:' ? '443' : '80');
  const exceptions = (variable('no_proxy') ?? '')
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean);
  if (exceptions.some((exception) => covers(exception, host, actualPort))) return null;
  const named = variable(protocol === 'https:' ? 'https_proxy' : 'http_proxy') || variable('all_proxy');
  if (!named) return null;
  const address = named.includes('://') ? named : `http://${named}`;
  return /^https?:/i.test(address) && URL.canParse(address) ? new URL(address) : null;
}

export function isLoopback(host: string): boolean {
  return /^(?:(?:.+\.)?localhost|127(?:\.\d+){3}|\[?::1\]?)$/i.test(host);
}

/**
 * Whether an exception from `no_proxy` matches a host. `example.com` and `.example.com` match the host and
 * all its subdomains, optionally only for one port. Windows also supports `10.*`, and `<local>` for names
 * without a dot.
 */
function covers(exception: string, host: string, port: string): boolean {
  if (exception === '*') return true;
  if (exception === '<local>') return !/[.:]/.test(host);
  const [, name = exception, itsPort] = /^([^:]+):(\d+)$/.exec(exception) ?? [];
  if (itsPort !== undefined && itsPort !== port) return false;
  const domain = name.replace(/^\*?\./, '');
  if (domain.includes('*')) {
    return new RegExp(`^${domain.split('*').map(escapeRegExp).join('.*')}$`).test(host);
  }
  return host === domain || host.endsWith(`.${domain}`);
}
