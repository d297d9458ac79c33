import { userInfo } from 'node:os';
import { escapeRegExp } from '../../../shared/escapeRegExp';
import type { RunProcess } from '../../os/process';

const ASK_MS = 5000;
/** Time in ms for which a result is reused, because Windows takes almost a second to look up the owner. */
const KNOWN_MS = 10_000;

interface System {
  readonly platform: NodeJS.Platform;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
}

/**
 * Checks whether the program that listens on a local port belongs to the user. Programs of other users could
 * listen there before Revit or Rhino does. Ports count as the user's own if the system can't tell.
 */
export class PortOwners {
  /** Time in ms at which each port was last found to belong to the user. */
  readonly #own = new Map<number, number>();
  /** On Windows: id of the user's process that listened on each port. */
  readonly #ownProcesses = new Map<number, string>();

  constructor(private readonly system: System) {}

  async isOwn(port: number): Promise<boolean> {
    if (Date.now() - (this.#own.get(port) ?? 0) < KNOWN_MS) return true;
    const isOwn = await this.#ask(port).catch(() => null);
    if (isOwn === true) this.#own.set(port, Date.now());
    return isOwn !== false;
  }

  /** Returns null if the system can't tell. */
  async #ask(port: number): Promise<boolean | null> {
    switch (this.system.platform) {
      case 'darwin':
        return this.#askMac(port);
      case 'win32':
        return this.#askWindows(port);
      default:
        return null;
    }
  }

  /** `lsof` only lists programs of the user who runs it. */
  async #askMac(port: number): Promise<boolean | null> {
    const args = ['-nP', `-iTCP:${port}`, '-sTCP:LISTEN', '-t'];
    const { stdout, exit_code } = await this.#run('/usr/sbin/lsof', args);
    if (stdout.trim() !== '') return true;
    return exit_code === 1 ? false : null;
  }

  async #askWindows(port: number): Promise<boolean | null> {
    const { stdout: connections } = await this.#run('netstat', ['-ano']);
    const pid = listenerOnWindows(connections, port);
    // Windows itself listens on behalf of programs that use its HTTP service.
    if (pid === null || pid === WINDOWS_ITSELF) return null;
    // The known process is checked first, because Windows takes almost a second to look up the user of a
    // process.
    if (this.#ownProcesses.get(port) === pid) return true;
    const { user, session } = await this.#task(pid);
    const { USERDOMAIN: domain, USERNAME: name = userInfo().username } = this.system.env;
    // Windows doesn't name the user of a program that runs as administrator, but it reports the program's
    // session.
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

const WINDOWS_ITSELF = '4';

/**
 * Parses the line of a process, whose fourth value is its session and whose seventh is its user. Letters that
 * the console can't show arrive as "\uFFFD". Placeholders such as "N/A", in any language, have no backslash.
 */
function taskIn(line: string) {
  const [, , , session, , , owner] = [...line.matchAll(/"([^"]*)"/g)].map(([, value]) => value);
  const pattern = owner?.split(/\uFFFD+/).map(escapeRegExp);
  const user = owner?.includes('\\') ? new RegExp(`^${pattern?.join('.{1,9}')}$`, 'i') : null;
  return { session, user };
}

/**
 * 127.0.0.1 and the addresses that include it. Requests reach the first of them that a program listens on.
 */
const REACHED_ON_WINDOWS = ['127.0.0.1', '0.0.0.0', '[::]'];

/** Returns the id of the process that receives requests to 127.0.0.1, or null. */
function listenerOnWindows(connections: string, port: number): string | null {
  const listeners = new Map<string, string>();
  for (const line of connections.split(/\r?\n/)) {
    const [protocol, local = '', remote = '', ...rest] = line.trim().split(/\s+/);
    // The name of the state is localized, but only a listener has the remote port 0.
    if (protocol === 'TCP' && remote.endsWith(':0')) listeners.set(local, rest.at(-1) ?? '');
  }
  const found = REACHED_ON_WINDOWS.map((address) => listeners.get(`${address}:${port}`));
  return found.find((id) => id !== undefined) ?? null;
}
