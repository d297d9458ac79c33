import type { TerminalOpenAnswer, TerminalOptions } from '../../shared/records/tools';
import type { ShellWindow } from '../../shell/shell';

/** Interactive shells on a pseudo-terminal. A terminal that is gone is ignored. */
export interface TerminalServices {
  openTerminal(options: TerminalOptions, window: ShellWindow): Promise<TerminalOpenAnswer>;
  writeTerminal(id: string, data: string): void;
  resizeTerminal(id: string, cols: number, rows: number): void;
  closeTerminal(id: string): void;
  killAllTerminals(): void;
}
