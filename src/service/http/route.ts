import type { Service } from '../service';
import type { Caller } from '../storage/Accounts';
import type { Fields } from './Fields';

export type Method = 'GET' | 'POST' | 'PATCH' | 'PUT' | 'DELETE';

type NamesIn<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | NamesIn<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;

export interface OpenCall<Names extends string = string> {
  readonly service: Service;
  /** Parts of the address that the route's path marks with a colon. */
  readonly params: Readonly<Record<Names, string>>;
  readonly query: URLSearchParams;
  json(): Promise<Fields>;
}

export interface Call<Names extends string = string> extends OpenCall<Names> {
  readonly caller: Caller;
  form(): Promise<FormData>;
}

/**
 * Response of a route. Bytes are sent as they are, undefined as an empty response, and everything else as
 * JSON.
 */
type Answer = unknown;

export type Route = { readonly method: Method; readonly path: string } & (
  | { readonly open: false; handle(call: Call): Answer }
  | { readonly open: true; handle(call: OpenCall): Answer }
);

export function route<Path extends string>(
  method: Method,
  path: Path,
  handle: (call: Call<NamesIn<Path>>) => Answer,
): Route {
  return { method, path, open: false, handle };
}

/** Defines a route that needs no token, so that every program on the machine can call it. */
export function openRoute<Path extends string>(
  method: Method,
  path: Path,
  handle: (call: OpenCall<NamesIn<Path>>) => Answer,
): Route {
  return { method, path, open: true, handle };
}

export function withBasePath(base: string, routes: readonly Route[]): readonly Route[] {
  return routes.map((each) => ({ ...each, path: base + each.path }));
}
