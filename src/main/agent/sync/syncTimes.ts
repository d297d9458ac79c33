/** Times of the upload, in ms. */
export interface SyncTimes {
  /** Time without further changes after which changes are uploaded. */
  readonly quiet: number;
  /** Maximum time between the first change and its upload. */
  readonly latest: number;
  /** Time for which a chat's folders are still tracked after its last run. */
  readonly linger: number;
  /** Time before a failed request is repeated. */
  readonly retry: number;
  /** Time before interrupted uploads are resumed. It doubles after each failure, up to `longestResume`. */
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
