import { type BridgeRequest, Refusal } from '../../frame/bridge';
import { numberOf, textOf, textsOf } from '../../frame/values';
import { pointOf } from '../operations/operation';
import type { Rhino } from '../Rhino';
import { catalogRecord, detailsRecord, drawingIn, objectRecord, panelData } from '../records';
import { closestPoint, snapPointsOf } from '../shapes';
import { documentIn, type Route, read } from './route';

function thingsNamed(rhino: Rhino, request: BridgeRequest) {
  const { state } = documentIn(rhino, request);
  const things = textsOf(request.body.ids).flatMap((id) => state.objects.get(id) ?? []);
  return { state, things };
}

export const documentRoutes: Readonly<Record<string, Route>> = {
  status: {
    method: 'GET',
    isAlwaysFree: true,
    answer: ({ protocol, version, command, documents }) => ({
      dolva: 1,
      protocol,
      version,
      command: command.active ? command : null,
      documents: documents.map(({ path, serial, session, revision, counter, isModified, saves }) => ({
        path,
        serial,
        session,
        revision,
        counter,
        modified: isModified,
        saves,
      })),
    }),
  },
  catalog: read((rhino, request) =>
    catalogRecord(documentIn(rhino, request), request.body.commands === true),
  ),
  objects: read((rhino, request) => {
    const { state } = documentIn(rhino, request);
    const offset = numberOf(request.body.offset);
    const limit = numberOf(request.body.limit, 2000);
    const page = [...state.objects.values()].slice(offset, offset + limit);
    return { total: state.objects.size, objects: page.map((thing) => objectRecord(state, thing)) };
  }),
  records: read((rhino, request) => {
    const { revision, counter } = documentIn(rhino, request);
    const { state, things } = thingsNamed(rhino, request);
    return { revision, counter, objects: things.map((thing) => objectRecord(state, thing)) };
  }),
  changes: {
    method: 'GET',
    answer: (rhino, request) => {
      const { sets, counter, revision, session } = documentIn(rhino, request);
      const since = Number(request.query.since ?? 0);
      const later = sets.filter((set) => set.counter > since);
      const complete = since === counter || later[0]?.counter === since + 1;
      return { complete, session, counter, revision, sets: later };
    },
  },
  panel: read((rhino, request) => {
    const name = textOf(request.body.panel);
    const data = panelData(rhino, documentIn(rhino, request), name);
    if (data === null) throw new Refusal(422, 'unsupported', `There is no panel ${name}.`);
    return { data };
  }),
  details: read((rhino, request) => {
    const { state, things } = thingsNamed(rhino, request);
    return { objects: things.map((thing) => detailsRecord(state, thing)) };
  }),
  snaps: read((rhino, request) => {
    const { state, things } = thingsNamed(rhino, request);
    return {
      objects: things.map((thing) => ({
        id: thing.id,
        points: snapPointsOf(thing.shape, drawingIn(state, thing)),
      })),
    };
  }),
  closest: read((rhino, request) => {
    const { state, things } = thingsNamed(rhino, request);
    const lines = things.flatMap((thing) => drawingIn(state, thing).lines);
    return { point: closestPoint(lines, pointOf(request.body, 'point')) };
  }),
  'events/subscribe': read((rhino, request) => {
    const { port, path, ttl_s } = request.body;
    if (numberOf(port) < 1) throw new Refusal(400, 'rejected', 'Events need a port.');
    const subscriber_id = rhino.subscribe({
      port: numberOf(port),
      path: textOf(path, '/'),
      document: documentIn(rhino, request),
      until: Date.now() + numberOf(ttl_s, 3600) * 1000,
    });
    return { subscriber_id };
  }),
  'events/unsubscribe': read((rhino, { body }) => {
    rhino.unsubscribe(textOf(body.subscriber_id));
    return { ok: true };
  }),
};
