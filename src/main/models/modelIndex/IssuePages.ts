import type { IndexBatch, IndexIssue } from './batch';

/** A batch with issues replaces all of its domain, so each page takes along those before it. */
export class IssuePages {
  readonly #issues = new Map<string, IndexIssue>();

  withEarlier(batch: IndexBatch): IndexBatch {
    if (!batch.issues) return batch;
    // Some programs repeat the earlier ones themselves.
    for (const issue of batch.issues) this.#issues.set(JSON.stringify(issue), issue);
    return { ...batch, issues: [...this.#issues.values()] };
  }
}
