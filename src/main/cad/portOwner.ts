import { readFile } from 'node:fs/promises';
import { userInfo } from 'node:os';
import { escapeRegExp } from '../../shared/escapeRegExp';
import type { RunProcess } from '../os/process';

const ASK_MS = 5000;
/** Windows takes a good part of a second to say it. */
const KNOWN_MS = 10_000;

interface System {
  readonly platform: NodeJS.Platform;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
}

/**
 * Whether the program that listens on a port of this machine is the user's own: anybody may listen there before Revit
 * or Rhino does. True where the system can't say.
 */
export class PortOwners {
  /** When a port was found to be the user's own. */
  readonly #own = new Map<number, number>();
  /** On Windows, the id of the user's own process that listened on a port. */
  readonly #ownProcesses = new Map<number, string>();

  constructor(private readonly system: System) {}

  async isOwn(port: number): Promise<boolean> {
    if (Date.now() - (this.#own.get(port) ?? 0) < KNOWN_MS) return true;
    const isOwn = await this.#ask(port).catch(() => null);
    if (isOwn === true) this.#own.set(port, Date.now());
    return isOwn !== false;
  }

  /** Null when the system doesn't tell. */
  async #ask(port: number): Promise<boolean | null> {
    switch (this.system.platform) {
      case 'linux':
        return this.#askLinux(port);
      case 'darwin':
        return this.#askMac(port);
      case 'win32':
        return this.#askWindows(port);
      default:
        return null;
    }
  }

  async #askLinux(port: number): Promise<boolean | null> {
    const uid = process.getuid?.() ?? -1;
    const own = isOwnOnLinux(await readFile('/proc/net/tcp', 'utf8'), port, uid);
    // A program that listens on `::` alone gets requests to 127.0.0.1, too.
    return own ?? isOwnOnLinux(await readFile('/proc/net/tcp6', 'utf8').catch(() => ''), port, uid);
  }

  /** It lists the programs of its own user alone. */
  async #askMac(port: number): Promise<boolean | null> {
    const args = ['-nP', `-iTCP:${port}`, '-sTCP:LISTEN', '-t'];
    const { stdout, exit_code } = await this.#run('/usr/sbin/lsof', args);
    if (stdout.trim() !== '') return true;
    return exit_code === 1 ? false : null;
  }

  async #askWindows(port: number): Promise<boolean | null> {
    const { stdout: connections } = await this.#run('netstat', ['-ano']);
    const pid = listenerOnWindows(connections, port);
    // Windows itself listens in the place of programs that serve by its own HTTP service.
    if (pid === null || pid === WINDOWS_ITSELF) return null;
    // Naming the user takes Windows most of a second.
    if (this.#ownProcesses.get(port) === pid) return true;
    const { user, session } = await this.#task(pid);
    const { USERDOMAIN: domain, USERNAME: name = userInfo().username } = this.system.env;
    // Windows doesn't name the user of a program that runs as administrator, but says in whose session it runs.
    let isOwn: boolean | null = null;
    if (user) isOwn = user.test(domain ? `${domain}\\${name}` : name);
    else if (session) isOwn = session === (await this.#task(process.pid)).session;
    if (isOwn) this.#ownProcesses.set(port, pid);
    return isOwn;
  }

  async #task(pid: string | number) {
    const { stdout } = await this.#run('tasklist', ['/V', '/FI', `PID eq ${pid}`, '/NH', '/FO', 'CSV']);
    return taskIn(stdout);
  }

  #run(file: string, args: readonly string[]) {
    return this.system.runProcess({ file, args: [...args], timeoutMs: ASK_MS });
  }
}

const LISTENS = '0A';
/** 127.0.0.1 and the addresses that include it, as Linux writes them: 0.0.0.0, `::` and IPv4 inside IPv6. */
const REACHED_ON_LINUX = /^(?:0{24}|0{16}FFFF0{4})?(?:0{8}|0100007F)$/;

/**
 * Reads one of the system's own tables, in which numbers are hexadecimal. Returns null if no program there gets requests
 * to 127.0.0.1.
 */
export function isOwnOnLinux(table: string, port: number, uid: number): boolean | null {
  const wanted = port.toString(16).toUpperCase().padStart(4, '0');
  const owners = table.split('\n').flatMap((line) => {
    const [, local = '', , state, , , , owner] = line.trim().split(/\s+/);
    const [address = '', at] = local.split(':');
    return at === wanted && state === LISTENS && REACHED_ON_LINUX.test(address) ? [Number(owner)] : [];
  });
  return owners.length === 0 ? null : owners.every((owner) => owner === uid);
}

const WINDOWS_ITSELF = '4';

/**
 * Reads the line of a process, whose fourth value is its session and whose seventh is its user. Letters that the console
 * doesn't know arrive as "\uFFFD". Words such as "N/A", in any language, have no backslash.
 */
function taskIn(line: string) {
  const [, , , session, , , owner] = [...line.matchAll(/"([^"]*)"/g)].map(([, value]) => value);
  const pattern = owner?.split(/\uFFFD+/).map(escapeRegExp);
  const user = owner?.includes('\\') ? new RegExp(`^${pattern?.join('.{1,9}')}$`, 'i') : null;
  return { session, user };
}

/** 127.0.0.1 and the addresses that include it. Requests go to the first of them that a program listens on. */
const REACHED_ON_WINDOWS = ['127.0.0.1', '0.0.0.0', '[::]'];

/** Returns the id of the process that gets requests to 127.0.0.1. */
function listenerOnWindows(connections: string, port: number): string | null {
  const listeners = new Map<string, string>();
  for (const line of connections.split(/\r?\n/)) {
    const [protocol, local = '', remote = '', ...rest] = line.trim().split(/\s+/);
    // The words differ from language to language, but a listener has no port on the other side.
    if (protocol === 'TCP' && remote.endsWith(':0')) listeners.set(local, rest.at(-1) ?? '');
  }
  const found = REACHED_ON_WINDOWS.map((address) => listeners.get(`${address}:${port}`));
  return found.find((id) => id !== undefined) ?? null;
}
