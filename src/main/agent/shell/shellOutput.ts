import type { ShellCommandRecord } from '../../../shared/records/tools';
import type { PrintedText } from '../../os/PrintedText';

/** Cuts both texts so that together they keep the limit; each keeps a share as large as its part of the output. */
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
 * Writes every line break as a terminal needs it. A carriage return at the end of a piece is held back: the
 * line feed that belongs to it may come with the next piece.
 */
export class TerminalLines {
  #held = '';

  write(piece: string): string {
    const text = this.#held + piece;
    this.#held = text.endsWith('\r') ? '\r' : '';
    const whole = this.#held === '' ? text : text.slice(0, -1);
    // Programs print millions of lines, and searching for a pattern takes twice as long.
    return whole.includes('\r') ? whole.replace(/\r?\n/g, '\r\n') : whole.replaceAll('\n', '\r\n');
  }

  end(): string {
    const rest = this.#held;
    this.#held = '';
    return rest;
  }
}
