import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { RevitCallAnswer, RevitCallRequest, RevitUiRequest } from '../../shared/cad/revit/link';
import { isRecord } from '../../shared/isRecord';
import { fieldsOf } from '../../shared/read';
import { viewPictureName } from '../cad/documents';
import { BridgeError } from '../cad/requests/bridgeRequest';
import { type RevitBridge, type RevitHolder, revitRequest } from './bridge';
import { revitCacheFile } from './cache';
import type { RevitFacts } from './facts';

const CAPTURE_MS = 120_000;
const UI_MS = 30_000;
/** Longer than for other requests, because Revit loads a view before it shows it. */
const ACTIVATE_MS = 90_000;

/** Routes that pages may call under the bridge's own names. */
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
/** Routes with high priority: the user waits for their response with a selection or an open menu. */
const URGENT_READS = ['elements/details', 'types'];

type Fields = Readonly<Record<string, unknown>>;

const refusal = (code: string, status: number, message: string): RevitCallAnswer => ({
  ok: false,
  code,
  status,
  message,
});
const BAD_REQUEST = refusal('bad_request', 400, 'path and route are required');

/** Requests of pages that read a document, or show something in Revit. None of them changes the document. */
export interface RevitCalls {
  revitReadCall(request: RevitCallRequest): Promise<RevitCallAnswer>;
  revitUiCall(path: string, request: RevitUiRequest): Promise<RevitCallAnswer>;
}

export function createRevitCalls({ home }: Pick<RevitFacts, 'home'>, bridge: RevitBridge): RevitCalls {
  /** Returns the file for a captured view when the request names none. */
  const captureFile = async (path: string, view: unknown) => {
    const folder = revitCacheFile(path, home, 'views');
    await mkdir(folder, { recursive: true });
    return join(folder, viewPictureName(String(view ?? 'active')));
  };

  return {
    async revitReadCall(request) {
      if (!isRecord(request) || !request.path || typeof request.route !== 'string') {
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
      const requestBody = fieldsOf(request.body);
      if (route === 'snapshot/plan' && !Array.isArray(requestBody.ids)) {
        const message =
          'snapshot/plan is only callable for specific ids; whole levels come through preparePlan';
        return refusal('forbidden', 403, message);
      }
      const { path } = request;
      const timeoutMs = typeof request.timeoutMs === 'number' ? request.timeoutMs : undefined;
      const query = fieldsOf(request.query);
      const body = { ...requestBody, document: requestBody.document ?? { path } };
      const ask = async ({ port }: RevitHolder) => {
        if (method === 'GET') {
          const named = { ...query, document: query.document ?? path };
          return revitRequest(port, method, route, { query: named, timeoutMs });
        }
        if (route !== 'capture') return revitRequest(port, method, route, { query, body, timeoutMs });
        const hasFile = typeof requestBody.path === 'string' || typeof requestBody.output === 'string';
        const output = hasFile ? requestBody.output : await captureFile(path, requestBody.view);
        return bridge.revitPost(port, route, { ...body, output }, timeoutMs ?? CAPTURE_MS);
      };
      const priority = URGENT_READS.includes(route) ? 'high' : 'normal';
      return resultOf(path, (task) => bridge.inRevit(path, task, priority, 'reading the model'), ask);
    },

    async revitUiCall(path, request) {
      if (path === '' || !isRecord(request) || typeof request.route !== 'string') {
        return BAD_REQUEST;
      }
      const { route } = request;
      if (!REVIT_UI_ROUTES.includes(route)) {
        return refusal('forbidden', 403, `${route} is not a UI route`);
      }
      const requestBody = fieldsOf(request.body);
      const body = { ...requestBody, document: requestBody.document ?? { path } };
      const activates = route === 'activate_view' && requestBody.activate_document === true;
      const show = async ({ port, document }: RevitHolder) => {
        if (!activates && document.active === false) {
          await bridge.revitPost(port, 'open', { path, activate: true }, ACTIVATE_MS);
        }
        return bridge.revitPost(port, route, body, activates ? ACTIVATE_MS : UI_MS);
      };
      return resultOf(path, (task) => bridge.inRevit(path, task, 'high', 'showing something'), show);
    },
  };
}

async function resultOf(
  path: string,
  inRevit: (task: (holder: RevitHolder) => Promise<RevitCallAnswer>) => Promise<RevitCallAnswer>,
  ask: (holder: RevitHolder) => Promise<Fields>,
): Promise<RevitCallAnswer> {
  try {
    return await inRevit(async (holder) => ({ ok: true, port: holder.port, data: await ask(holder) }));
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    if (!(error instanceof BridgeError)) return refusal('failed', 0, message);
    const { code, status } = error;
    if (code !== 'document_not_active') return refusal(code, status, message);
    const title = basename(path.replaceAll('\\', '/')).replace(/\.rvt$/i, '');
    const advice = `Bring ${title} to the front in Revit, then try again.`;
    return refusal(code, status, `Revit is showing another document. ${advice}`);
  }
}
