import { isRecord } from '../../../../shared/isRecord';

/** What a delivered script reports in the last line of its output that holds a record. */
export type ResultLine = Readonly<Record<string, unknown>>;

export function resultLineOf(stdout: string): ResultLine | null {
  for (const line of stdout.split('\n').reverse()) {
    if (!/^\s*\{.*\}\s*$/.test(line)) continue;
    try {
      const result: unknown = JSON.parse(line);
      if (isRecord(result)) return result;
    } catch {}
  }
  return null;
}

/** The end of what a script complained about. */
export function errorTail(stderr: string): string {
  return stderr.trim().slice(-1200);
}

/** Errors come from programs that may say a lot. */
export function cutText(text: string, length = 600): string {
  return text.length > length ? `${text.slice(0, length - 1)}…` : text;
}

/** A script may report an error as a record. */
export function reportedText(value: unknown): string {
  return typeof value === 'string' ? value : JSON.stringify(value);
}
