import type { Fields } from '../../frame/program';
import { textOf } from '../../frame/values';
import type { Document } from '../Document';
import { Refusal, type Rhino } from '../Rhino';

export interface Asked {
  /** Of a query all values are texts. */
  readonly query: Fields;
  readonly body: Fields;
}

export interface Route {
  readonly method: 'GET' | 'POST';
  /** Changes something, so it has to show the token. */
  readonly isWrite?: boolean;
  /** Answers while Rhino is busy, too. */
  readonly isAlwaysFree?: boolean;
  readonly answer: (rhino: Rhino, asked: Asked) => object | Promise<object>;
}

/** By its path or its serial. */
export function documentIn(rhino: Rhino, { query, body }: Asked): Document {
  const wanted = query.document ?? body.document;
  const found = rhino.documents.find(
    ({ serial, path }) =>
      String(serial) === String(wanted) || path.toLowerCase() === textOf(wanted).toLowerCase(),
  );
  if (!found) throw new Refusal(404, 'not_found', `Rhino doesn't have ${String(wanted)} open.`);
  return found;
}

export const read = (answer: Route['answer']): Route => ({ method: 'POST', answer });
export const write = (answer: Route['answer']): Route => ({ method: 'POST', isWrite: true, answer });
