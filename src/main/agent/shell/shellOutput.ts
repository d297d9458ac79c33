import type { ShellCommandRecord } from '../../../shared/records/tools';
import type { PrintedText } from '../../os/PrintedText';

/** Cuts both texts so that they fit the limit together. Each keeps a share in proportion to its length. */
export function cutOutput(
  { stdout, stderr }: Readonly<Record<'stdout' | 'stderr', PrintedText>>,
  limit: number,
): Pick<ShellCommandRecord, 'stdout' | 'stderr'> {
  const total = stdout.length + stderr.length;
  if (total <= limit) return { stdout: stdout.cut(), stderr: stderr.cut() };
  const share = Math.floor((limit * stdout.length) / total);
  return { stdout: stdout.cut(share), stderr: stderr.cut(limit - share) };
}

/**
 * Converts line breaks to CRLF, as terminals need them. A carriage return at the end of a chunk is held back,
 * because its line feed may come with the next chunk.
 */
export class TerminalLines {
  #held = '';

  write(piece: string): string {
    const text = this.#held + piece;
    this.#held = text.endsWith('\r') ? '\r' : '';
    const whole = this.#held === '' ? text : text.slice(0, -1);
    // A regular expression takes twice as long, which matters for programs that print millions of lines.
    return whole.includes('\r') ? whole.replace(/\r?\n/g, '\r\n') : whole.replaceAll('\n', '\r\n');
  }

  end(): string {
    const rest = this.#held;
    this.#held = '';
    return rest;
  }
}
