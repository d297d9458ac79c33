import { type RevitBridge, revitRequest } from '../bridge';

const PAGE_MS = 120_000;

type Fields = Readonly<Record<string, unknown>>;

interface Export {
  /** Path of the document. */
  readonly path: string;
  /** Folder for the files, and the beginning of their names. */
  readonly output: { readonly dir: string; readonly prefix: string };
  /** What to export. */
  readonly wanted: Fields;
  readonly signal?: AbortSignal;
  /** Name of the task, shown to users who wait for this Revit meanwhile. */
  readonly doing?: string;
}

/**
 * Lets Revit write geometry to files, and returns its response to each page. Revit does nothing else while it
 * exports a page, so pages are small and other requests run in between.
 */
export async function* exportPages(
  { inRevit }: Pick<RevitBridge, 'inRevit'>,
  { path, output, wanted, signal, doing }: Export,
): AsyncGenerator<Fields> {
  let cursor: unknown = null;
  do {
    const page = { document: { path }, detail: 'medium', cursor, limit: 150, budget_ms: 1500, output };
    const ask = async ({ port }: { readonly port: number }) => {
      signal?.throwIfAborted();
      const options = { body: { ...page, ...wanted }, timeoutMs: PAGE_MS };
      return revitRequest(port, 'POST', 'snapshot/3d', options);
    };
    const reply = await inRevit(path, ask, 'normal', doing);
    yield reply;
    cursor = reply.done === true ? null : (reply.next_cursor ?? null);
  } while (cursor !== null);
}
