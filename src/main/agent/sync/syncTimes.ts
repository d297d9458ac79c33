/** All in milliseconds. */
export interface SyncTimes {
  /** Changes are uploaded once there have been no more for so long. */
  readonly quiet: number;
  /** And at the latest so long after the first. */
  readonly latest: number;
  /** How long the folders of a chat are followed after its last run. */
  readonly linger: number;
  /** Before a failed request is sent again. */
  readonly retry: number;
  /** Before uploads that broke off go on. Doubles each time, up to the longest. */
  readonly resume: number;
  readonly longestResume: number;
}

export const SYNC_TIMES: SyncTimes = {
  quiet: 2000,
  latest: 10_000,
  linger: 120_000,
  retry: 1000,
  resume: 30_000,
  longestResume: 600_000,
};
