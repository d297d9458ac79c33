import { realpathSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isRecord } from '../../shared/isRecord';

const SECONDS_BELOW = 1e12;

/**
 * Whether a run of the agent works in a CAD document. Its scripts say so in a file of their chat; one that
 * was left behind stops counting after `maxAgeMs`.
 */
export async function readBusyStates(
  documentPath: string,
  stateFileName: string,
  home: string,
  maxAgeMs = Number.POSITIVE_INFINITY,
): Promise<boolean> {
  const chats = join(home, 'Dolva', 'chats');
  for (const chat of await readdir(chats).catch(() => [])) {
    const state = await readState(join(chats, chat, 'intermediate', stateFileName));
    if (!state?.busy) continue;
    if (![state.document_path, state.project].some((path) => sameDocumentPath(path, documentPath))) continue;
    const time = parseStateTime(state.time);
    if (time === null || Math.abs(Date.now() - time) <= maxAgeMs) return true;
  }
  return false;
}

async function readState(path: string): Promise<Readonly<Record<string, unknown>> | null> {
  try {
    const state: unknown = JSON.parse(await readFile(path, 'utf8'));
    return isRecord(state) ? state : null;
  } catch {
    return null;
  }
}

/** The scripts write seconds, milliseconds or a date. */
export function parseStateTime(value: unknown): number | null {
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) return null;
    return value < SECONDS_BELOW ? value * 1000 : value;
  }
  if (typeof value !== 'string' || value.trim() === '') return null;
  const date = Date.parse(value);
  return Number.isNaN(date) ? parseStateTime(Number(value)) : date;
}

export function sameDocumentPath(a: unknown, b: string): boolean {
  return typeof a === 'string' && a !== '' && comparable(a) === comparable(b);
}

function comparable(path: string): string {
  return realPathOf(resolve(path)).replace(/\/+$/, '').normalize('NFC').toLowerCase();
}

function realPathOf(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return path;
  }
}
