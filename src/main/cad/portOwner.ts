import { readFile } from 'node:fs/promises';
import { userInfo } from 'node:os';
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
  readonly #own = new Map<number, number>();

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
        return isOwnOnLinux(await readFile('/proc/net/tcp', 'utf8'), port, process.getuid?.() ?? -1);
      case 'darwin':
        return this.#askMac(port);
      case 'win32':
        return this.#askWindows(port);
      default:
        return null;
    }
  }

  /** It lists the programs of its own user alone. */
  async #askMac(port: number): Promise<boolean | null> {
    const args = ['-nP', `-iTCP:${port}`, '-sTCP:LISTEN', '-t'];
    const { stdout, exit_code } = await this.#run('/usr/sbin/lsof', args);
    if (stdout.trim() !== '') return true;
    return exit_code === 1 ? false : null;
  }

  async #askWindows(port: number): Promise<boolean | null> {
    const { stdout: connections } = await this.#run('netstat', ['-ano', '-p', 'TCP']);
    const pid = listenerOnWindows(connections, port);
    if (pid === null) return null;
    const { USERDOMAIN: domain, USERNAME: name = userInfo().username } = this.system.env;
    const user = domain ? `${domain}\\${name}` : name;
    const filters = ['/FI', `PID eq ${pid}`, '/FI', `USERNAME eq ${user}`];
    const { stdout, exit_code } = await this.#run('tasklist', [...filters, '/NH', '/FO', 'CSV']);
    return exit_code === 0 ? stdout.includes(`"${pid}"`) : null;
  }

  #run(file: string, args: readonly string[]) {
    return this.system.runProcess({ file, args: [...args], timeoutMs: ASK_MS });
  }
}

const LISTENS = '0A';

/** From the system's own table, in which numbers are hexadecimal. Null when nobody listens there. */
export function isOwnOnLinux(table: string, port: number, uid: number): boolean | null {
  const address = `:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  const owners = table.split('\n').flatMap((line) => {
    const [, local = '', , state, , , , owner] = line.trim().split(/\s+/);
    return local.endsWith(address) && state === LISTENS ? [Number(owner)] : [];
  });
  return owners.length === 0 ? null : owners.every((owner) => owner === uid);
}

/** The words differ from language to language; whoever listens has no port on the other side. */
function listenerOnWindows(connections: string, port: number): string | null {
  for (const line of connections.split(/\r?\n/)) {
    const columns = line.trim().split(/\s+/);
    const [, local = '', remote = ''] = columns;
    if (local.endsWith(`:${port}`) && remote.endsWith(':0')) return columns.at(-1) ?? null;
  }
  return null;
}
