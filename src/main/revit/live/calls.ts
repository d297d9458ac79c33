import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { RevitCallAnswer } from '../../../shared/cad/revit/link';
import { isRecord } from '../../../shared/isRecord';
import { expandUserPath } from '../../agent/paths/expandUserPath';
import { NOT_OPEN_IN_REVIT, RevitBridgeError, revitRequest, withRevitLock } from '../bridge';
import { revitCacheFile } from '../cache';
import type { RevitEditorCalls, RevitFacts, RevitHolder } from '../parts';
import { revitOpIds } from './batches';
import { createRevitEdits, type EditParts } from './edits';

const CAPTURE_MS = 120_000;
const UI_MS = 30_000;
/** Revit loads a view before it shows it. */
const ACTIVATE_MS = 90_000;

/** All that pages may ask of Revit by its own names. */
const REVIT_READ_ROUTES: ReadonlyMap<string, 'GET' | 'POST'> = new Map([
  ['status', 'GET'],
  ['revision', 'GET'],
  ['documents', 'GET'],
  ['levels', 'GET'],
  ['views', 'GET'],
  ['categories', 'GET'],
  ['types', 'GET'],
  ['inventory', 'GET'],
  ['elements', 'GET'],
  ['transforms', 'GET'],
  ['elements/details', 'POST'],
  ['elements/query', 'POST'],
  ['capture', 'POST'],
  ['snapshot/plan', 'POST'],
]);
const REVIT_UI_ROUTES: readonly unknown[] = ['activate_view', 'select'];
/** Somebody waits for these with something selected, or in a menu. */
const URGENT_READS = ['elements/details', 'types'];

type Fields = Readonly<Record<string, unknown>>;

const refusal = (code: string, status: number, message: string): RevitCallAnswer => ({
  ok: false,
  code,
  status,
  message,
});
const BAD_REQUEST = refusal('bad_request', 400, 'path and route are required');
const OFFLINE = refusal('offline', 0, NOT_OPEN_IN_REVIT);

export function createRevitEditorCalls(
  facts: Pick<RevitFacts, 'home' | 'env'>,
  parts: EditParts,
): RevitEditorCalls {
  const { home, env } = facts;
  const { bridge } = parts;

  /** Where the picture goes that nobody named a file for. */
  const captureFile = async (path: string, view: unknown) => {
    const name = String(view ?? 'active').replace(/[^\p{L}\p{N}_-]+/gu, '_');
    const folder = revitCacheFile(path, home, 'views');
    await mkdir(folder, { recursive: true });
    return join(folder, `${name}.png`);
  };

  return {
    revitOpIds,
    ...createRevitEdits(facts, parts),

    async revitReadCall(request) {
      if (!isRecord(request) || typeof request.path !== 'string' || typeof request.route !== 'string') {
        return BAD_REQUEST;
      }
      const route = request.route
        .replace(/^\/+/, '')
        .replace(/^dolva\//, '')
        .replace(/\?.*$/s, '');
      const method = REVIT_READ_ROUTES.get(route);
      if (!method) {
        return refusal('forbidden', 403, `${route} is not a read route; writes go through revit.ops`);
      }
      const asked = recordOf(request.body);
      if (route === 'snapshot/plan' && !Array.isArray(asked.ids)) {
        const message =
          'snapshot/plan is only callable for specific ids; whole levels come through preparePlan';
        return refusal('forbidden', 403, message);
      }
      const path = expandUserPath(request.path, home, env);
      const holder = await bridge.findRevitHolder(path);
      if (!holder) return OFFLINE;

      const { port } = holder;
      const timeoutMs = typeof request.timeoutMs === 'number' ? request.timeoutMs : undefined;
      const query = recordOf(request.query);
      const body = { ...asked, document: asked.document ?? { path } };
      const ask = async () => {
        if (method === 'GET') {
          const named = { ...query, document: query.document ?? path };
          return revitRequest(port, method, route, { query: named, timeoutMs });
        }
        if (route !== 'capture') return revitRequest(port, method, route, { query, body, timeoutMs });
        const hasFile = typeof asked.path === 'string' || typeof asked.output === 'string';
        const output = hasFile ? asked.output : await captureFile(path, asked.view);
        return bridge.revitPost(port, route, { ...body, output }, timeoutMs ?? CAPTURE_MS);
      };
      const priority = URGENT_READS.includes(route) ? 'high' : 'normal';
      return answerOf(port, () => withRevitLock(port, ask, priority));
    },

    async revitUiCall(given, request) {
      if (typeof given !== 'string' || !isRecord(request) || typeof request.route !== 'string') {
        return BAD_REQUEST;
      }
      const { route } = request;
      if (!REVIT_UI_ROUTES.includes(route)) {
        return refusal('forbidden', 403, `${route} is not a UI route`);
      }
      const path = expandUserPath(given, home, env);
      const holder = await bridge.findRevitHolder(path);
      if (!holder) return OFFLINE;

      const { port, document } = holder;
      const asked = recordOf(request.body);
      const body = { ...asked, document: asked.document ?? { path } };
      const activates = route === 'activate_view' && asked.activate_document === true;
      const show = async () => {
        if (!activates && document.active === false) {
          await bridge.revitPost(port, 'open', { path, activate: true }, ACTIVATE_MS);
        }
        return bridge.revitPost(port, route, body, activates ? ACTIVATE_MS : UI_MS);
      };
      return answerOf(port, () => withRevitLock(port, show, 'high'), document);
    },
  };
}

/** `shown` is the document that Revit has to have in front for it. */
async function answerOf(
  port: number,
  ask: () => Promise<Fields>,
  shown?: RevitHolder['document'],
): Promise<RevitCallAnswer> {
  try {
    return { ok: true, port, data: await ask() };
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    if (!(error instanceof RevitBridgeError)) return refusal('failed', 0, message);
    const { code, status } = error;
    if (!shown || code !== 'document_not_active') return refusal(code, status, message);
    const title = shown.title || basename(shown.path.replaceAll('\\', '/'));
    const advice = `Bring ${title} to the front in Revit, then try again.`;
    return refusal(code, status, `Revit is showing another document. ${advice}`);
  }
}

const recordOf = (value: unknown): Fields => (isRecord(value) ? value : {});
