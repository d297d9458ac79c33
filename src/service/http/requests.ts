import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { decodedPart } from '../../shared/decodedPart';
import type { ServiceError } from '../../shared/protocol/rest';
import { asFailure, ServiceFailure, unauthorized } from '../failure';
import type { Service } from '../service';
import type { Caller } from '../storage/Accounts';
import { addressOf } from './address';
import { readForm, readJson } from './body';
import { isFromHere, takeKey } from './origin';
import type { Route } from './route';

const MAX_MIB = 100;
/** Maximum size in MB of a request without a session. */
const MAX_OPEN_MIB = 1;

/**
 * Headers that allow requests from the app's pages, which have another origin. Pages authenticate with a
 * token, never with a cookie.
 */
const CROSS_ORIGIN = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'authorization, content-type, x-client-info',
  'Access-Control-Allow-Methods': 'GET, POST, PATCH, PUT, DELETE',
  'Access-Control-Expose-Headers': 'Retry-After',
  'Access-Control-Max-Age': '600',
};

export function requestListener(service: Service, routes: readonly Route[], key: string): RequestListener {
  return async (request, response) => {
    if (!isFromHere(request) || !takeKey(request, key)) {
      response.writeHead(403).end();
      return;
    }
    for (const [name, value] of Object.entries(CROSS_ORIGIN)) response.setHeader(name, value);
    if (request.method === 'OPTIONS') {
      response.writeHead(204).end();
      return;
    }
    try {
      const answer = await answerTo(request, service, routes);
      if (answer === undefined) response.writeHead(204).end();
      else if (answer instanceof Uint8Array) sendBytes(response, answer);
      else sendJson(response, 200, answer);
    } catch (error) {
      sendFailure(response, error);
    }
  };
}

async function answerTo(
  request: IncomingMessage,
  service: Service,
  routes: readonly Route[],
): Promise<unknown> {
  const { path, query } = addressOf(request);
  const parts = path.split('/');
  const matching = routes.flatMap((route) => {
    const params = match(route.path.split('/'), parts);
    return params ? [{ route, params }] : [];
  });
  const found = matching.find(({ route }) => route.method === request.method);
  if (!found) {
    throw matching.length > 0
      ? new ServiceFailure(405, 'method_not_allowed', 'This address does not support this type of request.')
      : new ServiceFailure(404, 'not_found', 'The local service does not know this address.');
  }
  const { route, params } = found;
  const call = { service, params, query };
  if (route.open) return route.handle({ ...call, json: () => readJson(request, MAX_OPEN_MIB) });
  return route.handle({
    ...call,
    caller: callerOf(request, service),
    json: () => readJson(request, MAX_MIB),
    form: () => readForm(request, MAX_MIB),
  });
}

function callerOf(request: IncomingMessage, service: Service): Caller {
  const [, token] = /^Bearer (.+)$/i.exec(request.headers.authorization ?? '') ?? [];
  const caller = token === undefined ? null : service.accounts.callerOf(token);
  if (!caller) throw unauthorized();
  return caller;
}

function match(pattern: readonly string[], parts: readonly string[]): Record<string, string> | null {
  if (pattern.length !== parts.length) return null;
  const params: Record<string, string> = {};
  for (const [index, expected] of pattern.entries()) {
    const part = parts[index] ?? '';
    if (expected.startsWith(':')) params[expected.slice(1)] = decodedPart(part);
    else if (expected !== part) return null;
  }
  return params;
}

function sendFailure(response: ServerResponse, error: unknown): void {
  const failure = asFailure(error);
  if (failure.retryAfter !== undefined) response.setHeader('Retry-After', failure.retryAfter);
  const body: ServiceError = { error: { code: failure.code, message: failure.message } };
  sendJson(response, failure.status, body);
}

function sendBytes(response: ServerResponse, bytes: Uint8Array): void {
  response.writeHead(200, { 'Content-Type': 'application/octet-stream', 'Content-Length': bytes.length });
  response.end(bytes);
}

function sendJson(response: ServerResponse, status: number, value: unknown): void {
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(value));
}
