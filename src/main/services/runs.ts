/** What the core asks of the record of running agents, which live in the pages. */
export interface RunServices {
  /** True while a quit waits for pages to stop their runs: it comes again, so nothing may be taken down yet. */
  quitHeld(): boolean;
  anyRunsActive(): boolean;
  /** Ends when every page has stopped its runs or had its time to; never fails. */
  stopAllRuns(): Promise<void>;
}
