import { usageOf } from '../../runs/newRun';
import type { AgentRun } from '../../runTypes';
import { updateComputerUse } from '../agent/computerUse';
import { type ChatClient, reportFailure } from '../ChatClient';

/**
 * Delays in ms between requests for the cost of a run. The service records it some time after the run's end,
 * sometimes in several parts.
 */
const COST_POLL_DELAYS_MS = [4_000, 15_000, 30_000, 60_000, 120_000];

/**
 * Ends what a run does on this computer. The commands of a completed run go on, because the agent may have started
 * a server for the user. The chat shows them, with a button that stops them.
 */
export function endToolCalls({ id, status }: AgentRun): void {
  dolva.tools.runEnded(id).catch(reportFailure);
  if (status !== 'completed') dolva.tools.cancelAll(id).catch(reportFailure);
}

/** Informs the core and the other stores that a run has ended. */
export function handleRunEnd(client: ChatClient, chatId: string, run: AgentRun): void {
  const { environment } = client;
  updateComputerUse(client);
  endToolCalls(run);
  if (run.status === 'completed') {
    pollRunCost(client, chatId, run.id);
    if (run.understood !== false && client.isOwnRun(chatId, run.id)) environment.countRequest();
  }
  environment.projects().touchChat(chatId);
  environment.announceRunEnded(chatId);
  dolva.sync.runEnded(chatId);
  client.idle.emit(chatId, run);
}

function pollRunCost(client: ChatClient, chatId: string, runId: string, attempt = 0): void {
  const delay = COST_POLL_DELAYS_MS[attempt];
  if (delay === undefined) return;
  setTimeout(async () => {
    const isSettled = await takeRunCost(client, chatId, runId).catch(() => false);
    if (!isSettled) pollRunCost(client, chatId, runId, attempt + 1);
  }, delay);
}

/** Updates the cost of a run. Returns whether it is known and no longer rises. */
async function takeRunCost(client: ChatClient, chatId: string, runId: string): Promise<boolean> {
  const record = await client.environment.service.runs.get(runId);
  const cost = record.cost_usd;
  const session = client.latest(chatId);
  const run = session?.runs[runId];
  if (!run || cost === null) return false;
  const rise = cost - (run.cost_booked_usd ?? 0);
  client.changeRun(chatId, runId, (latest) => ({
    ...latest,
    cost_usd: cost,
    cost_booked_usd: cost,
    usage: latest.usage ?? usageOf(record),
    langfuse_trace_id: record.langfuse_trace_id ?? latest.langfuse_trace_id,
  }));
  if (rise <= 0) return true;
  if (session.projectId) client.environment.projects().bumpProjectCost(session.projectId, rise);
  return false;
}
