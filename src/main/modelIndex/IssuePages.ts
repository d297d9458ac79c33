import type { IndexBatch, IndexIssue } from './batch';

/**
 * Collects issues over several pages. A batch with issues replaces all issues of its domain, so each page
 * must include those of the earlier pages.
 */
export class IssuePages {
  readonly #issues = new Map<string, IndexIssue>();

  withEarlier(batch: IndexBatch): IndexBatch {
    if (!batch.issues) return batch;
    // Some programs repeat the earlier issues themselves, so duplicates are removed.
    for (const issue of batch.issues) this.#issues.set(JSON.stringify(issue), issue);
    return { ...batch, issues: [...this.#issues.values()] };
  }
}
