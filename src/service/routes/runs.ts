import type { RunRecord } from '../../shared/protocol/rest';
import { invalid } from '../failure';
import { type Call, type Route, route } from '../http/route';

export const runRoutes: readonly Route[] = [
  route('GET', '/runs/:run', runOf),
  route('GET', '/runs/:run/events', (call) => {
    const run = runOf(call);
    const toolCalls = countIn(call.query, 'tool_calls') ?? 300;
    const before = countIn(call.query, 'before_seq') ?? Number.MAX_SAFE_INTEGER;
    return call.service.runs.eventsPage(run.id, toolCalls, before);
  }),
  route('POST', '/runs/:run/script-files', async (call) => {
    runOf(call);
    return call.service.scripts.contents((await call.json()).texts('paths'));
  }),
  route('POST', '/runs/:run/script-sync', async (call) => {
    runOf(call);
    return call.service.scripts.sync((await call.json()).texts('paths'));
  }),
];

function runOf({ service, caller, params }: Call<'run'>): RunRecord {
  const run = service.runs.get(params.run);
  service.chatFor(caller.user, run.chat_id);
  return run;
}

function countIn(query: URLSearchParams, name: string): number | null {
  const text = query.get(name);
  if (text === null) return null;
  const value = Number(text);
  if (!Number.isSafeInteger(value) || value < 1) throw invalid(`“${name}” must be a number from 1.`);
  return value;
}
