import type { Theme } from '../shared/records/app';
import type { ShellPage, ShellWindow } from '../shell/shell';

export interface MainWindows {
  /** The live main windows, in the order in which they were opened. */
  mainWindows(): readonly ShellWindow[];
  currentMainWindow(): ShellWindow | null;
  /** The main window that shows this page, else the current one. */
  windowOfSender(page: ShellPage): ShellWindow | null;
  createMainWindow(options?: { intro?: boolean }): ShellWindow;
  applyTheme(theme: Theme): void;
}
