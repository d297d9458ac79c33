import { type ChildProcess, spawn } from 'node:child_process';
import { isRecord } from '../../../../shared/isRecord';
import type { Owner } from '../../../../shared/lifecycle';
import { HOST_SCRIPT } from './scripts';

export type HostAnswer =
  { readonly ok: true; readonly result: unknown } | { readonly ok: false; readonly error: string };

export interface WindowHost {
  /** Never rejects. */
  windowHostCall(
    op: 'list' | 'focus',
    args: Readonly<Record<string, unknown>>,
    timeoutMs: number,
  ): Promise<HostAnswer>;
}

interface WaitingRequest {
  readonly resolve: (answer: HostAnswer) => void;
  readonly limit: NodeJS.Timeout;
}

const READY = '{"ready":true}';
const START_MS = 15_000;
const COOL_DOWN_MS = 30_000;

const failed = (error: string): HostAnswer => ({ ok: false, error });

function startPowerShell(): ChildProcess {
  const script = Buffer.from(HOST_SCRIPT, 'utf16le').toString('base64');
  const options = ['-NoProfile', '-NonInteractive', '-NoLogo', '-ExecutionPolicy', 'Bypass'];
  return spawn('powershell.exe', [...options, '-EncodedCommand', script], { windowsHide: true });
}

/**
 * Keeps a PowerShell running, because starting one takes longer than handling a request. After a failure, no
 * request is accepted for 30 seconds, and callers run their scripts themselves.
 */
export function createWindowHost(
  platform: NodeJS.Platform,
  owner: Owner,
  startProgram: () => ChildProcess = startPowerShell,
): WindowHost {
  const requests = new Map<number, WaitingRequest>();
  let host: ChildProcess | null = null;
  let started: Promise<boolean> | null = null;
  let restsUntil = 0;
  let lastId = 0;

  const answer = (id: number, result: HostAnswer) => {
    const request = requests.get(id);
    requests.delete(id);
    clearTimeout(request?.limit);
    request?.resolve(result);
  };

  const failWindowHost = (reason: string) => {
    const old = host;
    host = null;
    started = null;
    restsUntil = Date.now() + COOL_DOWN_MS;
    for (const id of [...requests.keys()]) answer(id, failed(reason));
    old?.kill();
  };
  owner.own(() => failWindowHost('host ended'));

  const handleHostLine = (line: string) => {
    let reply: unknown;
    try {
      reply = JSON.parse(line);
    } catch {
      return;
    }
    if (!isRecord(reply)) return;
    const { id, ok, result, error } = reply;
    answer(Number(id), ok === true ? { ok, result } : failed(String(error ?? 'host error')));
  };

  const startWindowHost = () =>
    new Promise<boolean>((resolve) => {
      const child = startProgram();
      host = child;
      const finish = (isReady: boolean) => {
        clearTimeout(patience);
        resolve(isReady);
      };
      const fail = (reason: string) => {
        if (host === child) failWindowHost(reason);
        finish(false);
      };
      const patience = setTimeout(() => fail('host start timed out'), START_MS);
      child.on('error', ({ message }) => fail(message));
      child.on('exit', () => fail('host exited'));
      child.stdin?.on('error', () => {});
      child.stderr?.resume();
      let text = '';
      child.stdout?.setEncoding('utf8').on('data', (piece: string) => {
        // Lines are split here, because `readline` also splits at other characters that a title may contain.
        const lines = (text + piece).split('\n');
        text = lines.pop() ?? '';
        for (const line of lines) {
          if (line.trim() === READY) finish(true);
          else handleHostLine(line);
        }
      });
    });

  return {
    async windowHostCall(op, args, timeoutMs) {
      if (platform !== 'win32') return failed('not windows');
      if (Date.now() < restsUntil) return failed('host cooling down');
      started ??= startWindowHost().catch((error: Error) => {
        failWindowHost(error.message);
        return false;
      });
      if (!(await started)) return failed('host unavailable');
      const input = host?.stdin;
      if (!input?.writable) return failed('host stdin closed');
      lastId += 1;
      const id = lastId;
      return new Promise((resolve) => {
        const limit = setTimeout(() => {
          answer(id, failed(`host request timed out after ${timeoutMs} ms`));
          failWindowHost('request timed out');
        }, timeoutMs);
        requests.set(id, { resolve, limit });
        input.write(`${JSON.stringify({ ...args, id, op })}\n`, (error) => {
          if (error) answer(id, failed(error.message));
        });
      });
    },
  };
}
