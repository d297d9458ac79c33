import { bullets, code, count, fileLink } from '../markdown';
import { type Turn, Unable } from '../Turn';
import type { AskIndex, Found } from './askModel';
import { hasWordBeginning, namesFitting } from './namesFitting';

/** SQL condition on the entity `e`, with a question mark for each value. */
export interface Condition {
  readonly sql: string;
  readonly params: readonly unknown[];
}

interface Layer {
  readonly name: string;
  readonly objects: number;
}

export interface LayerAnswer {
  readonly head: string;
  readonly body: string;
  readonly found: Found;
}

interface LayerNames {
  /** Kind of thing in the singular, such as "wall". */
  readonly thing: string | undefined;
  readonly place: string | undefined;
}

/**
 * Counts the objects on layers that are named after a thing and a place. Rhino has no walls or doors, only objects
 * on layers.
 */
export async function countOnLayers(
  turn: Turn,
  model: string,
  { thing, place }: LayerNames,
  { sql: condition, params }: Condition,
  ask: AskIndex,
): Promise<LayerAnswer> {
  const link = fileLink(turn.workplace.fileNameOf(model), model);
  const sql = `
    SELECT e.category AS name, sum(CASE WHEN TRUE ${condition} THEN 1 ELSE 0 END) AS objects FROM entities e
    WHERE e.kind IN ('element', 'annotation') GROUP BY e.category ORDER BY e.category`;
  const found = await ask(turn, 'model_query', { model, sql, params, limit: 2000 }, 'layers');
  const layers = (found.rows ?? []).map(
    (row): Layer => ({ name: String(row.name ?? ''), objects: Number(row.objects) }),
  );
  const listOf = (listed: readonly Layer[]) =>
    bullets(listed.map((layer) => `${code(layer.name)}: ${count(layer.objects, 'object')}`));
  const ofThing = thing === undefined ? layers : layers.filter(({ name }) => hasWordBeginning(name, thing));
  // Each layer has the names of those above it in front of its own.
  const meant =
    place === undefined ? ofThing : namesFitting(ofThing, place, (layer) => layer.name.split('::'));
  if (meant.length === 0 && layers.length > 0) {
    const wanted = [thing, place].flatMap((word) => (word === undefined ? [] : [code(word)])).join(' and ');
    throw new Unable(
      `Rhino only sorts objects by layer, and ${link} has no layer with ${wanted} in its name. Its layers are:\n\n${listOf(layers)}`,
    );
  }
  const total = meant.reduce((sum, { objects }) => sum + objects, 0);
  const body = listOf(meant.filter(({ objects }) => objects > 0));
  return { head: `${link} has ${count(total, 'object')}`, body, found };
}
