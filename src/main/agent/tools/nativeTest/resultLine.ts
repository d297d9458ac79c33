import { isRecord } from '../../../../shared/isRecord';

/** Result of a script: the last line of its output that contains a JSON object. */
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

/** Returns the end of a script's error output. */
export function errorTail(stderr: string): string {
  return stderr.trim().slice(-1200);
}

/** Shortens an error message, because programs may print very long ones. */
export function cutText(text: string, length = 600): string {
  return text.length > length ? `${text.slice(0, length - 1)}…` : text;
}

/** Returns an error as text. Scripts may report an error as an object. */
export function reportedText(value: unknown): string {
  return typeof value === 'string' ? value : JSON.stringify(value);
}
