import http from 'node:http';
import https from 'node:https';
import net from 'node:net';
import type { Duplex } from 'node:stream';
import tls from 'node:tls';
import { decodedPart } from '../../shared/decodedPart';
import { systemCertificates } from './systemCertificates';
import { createProxyFinder } from './systemProxy';

export interface Target {
  readonly protocol: string;
  readonly hostname: string;
  readonly port: string;
}

export type Connect = (target: Target) => Promise<Duplex>;

const CONNECT_MS = 10_000;

/**
 * Creates a function that connects like the browser does: through the configured proxy, and with the
 * certificates that the system trusts.
 */
export function createConnect(
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  findProxy = createProxyFinder(platform, env),
): Connect {
  let trust: Promise<tls.SecureContext> | undefined;
  const trusted = async () => {
    const own = await systemCertificates(platform, env);
    return tls.createSecureContext({ ca: [...tls.rootCertificates, ...own] });
  };
  const encrypt = async (socket: Duplex | null, host: string, port: number): Promise<Duplex> => {
    trust ??= trusted();
    const secureContext = await trust;
    const servername = net.isIP(host) ? '' : host;
    const options = { secureContext, servername, ALPNProtocols: ['http/1.1'] };
    return arrives(
      tls.connect(socket ? { ...options, socket } : { ...options, host, port }),
      'secureConnect',
    );
  };

  return async ({ protocol, hostname, port }) => {
    const host = hostname.replace(/^\[|\]$/g, '');
    const isSecure = protocol === 'https:';
    const actualPort = Number(port) || (isSecure ? 443 : 80);
    const connectThrough = async (proxy: URL) => {
      const socket = await tunnel(proxy, `${host.includes(':') ? `[${host}]` : host}:${actualPort}`);
      return isSecure ? encrypt(socket, host, actualPort) : socket;
    };
    const { proxy, advice, detect } = await findProxy({ protocol, hostname, port });
    if (proxy) return connectThrough(proxy);
    try {
      return await (isSecure
        ? encrypt(null, host, actualPort)
        : arrives(net.connect({ host, port: actualPort }), 'connect'));
    } catch (error) {
      const detected = await detect?.();
      if (detected) return connectThrough(detected);
      throw advice === undefined ? error : new Error(advice, { cause: error });
    }
  };
}

async function arrives<Socket extends net.Socket>(socket: Socket, event: string): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const patience = setTimeout(() => socket.destroy(new Error('The server can’t be reached.')), CONNECT_MS);
    const settle = (work: () => void) => () => {
      clearTimeout(patience);
      work();
    };
    socket.once('error', (error) => settle(() => reject(error))());
    socket.once(
      event,
      settle(() => resolve(socket)),
    );
  });
}

function refusal(proxy: string, host: string, status: number | undefined, methods = ''): string {
  if (status !== 407) {
    return `The proxy ${proxy} refuses connections to ${host} (status ${status}). If this address needs no proxy, add it to NO_PROXY. Otherwise, ask your administrator to allow it.`;
  }
  if (/basic/i.test(methods)) {
    return `The proxy ${proxy} requires a name and a password. Set them in HTTPS_PROXY, in the form http://name:password@${proxy}.`;
  }
  return `The proxy ${proxy} requires a sign-in with a Windows account, which Dolva does not support. Ask your administrator for an exception.`;
}

/** Returns the error for a proxy that doesn't work, with what the user can do. */
function proxyFailure(problem: string, host: string, cause?: Error): Error {
  const advice = `Check its address in HTTP_PROXY and HTTPS_PROXY, or in the network settings of your system. If ${host} needs no proxy, add it to NO_PROXY.`;
  return new Error(`${problem} ${advice}`, { cause });
}

/** Opens a tunnel through the proxy, which forwards all data unchanged. */
function tunnel(proxy: URL, host: string): Promise<Duplex> {
  const { username, password } = proxy;
  const name = `${decodedPart(username)}:${decodedPart(password)}`;
  const credentials = username
    ? { 'proxy-authorization': `Basic ${Buffer.from(name).toString('base64')}` }
    : {};
  return new Promise((resolve, reject) => {
    const request = (proxy.protocol === 'https:' ? https : http).request({
      host: proxy.hostname.replace(/^\[|\]$/g, ''),
      port: proxy.port || (proxy.protocol === 'https:' ? 443 : 80),
      method: 'CONNECT',
      path: host,
      headers: { host, ...credentials },
      agent: false,
      timeout: CONNECT_MS,
    });
    request.once('connect', ({ statusCode, headers }, socket) => {
      if (statusCode === 200) {
        socket.setTimeout(0);
        resolve(socket);
        return;
      }
      socket.destroy();
      reject(new Error(refusal(proxy.host, host, statusCode, headers['proxy-authenticate'])));
    });
    request.once('timeout', () => {
      reject(proxyFailure(`The proxy ${proxy.host} doesn’t answer.`, host));
      request.destroy();
    });
    request.once('error', (error: NodeJS.ErrnoException) => {
      const reason = error.code ?? error.message;
      reject(proxyFailure(`The proxy ${proxy.host} can’t be reached (${reason}).`, host, error));
    });
    request.end();
  });
}
