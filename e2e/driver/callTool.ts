import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { ModelSummary, ShotResult } from '../../src/shared/records/look';
import type { App } from './App';

interface ToolOutput {
  readonly rows?: readonly Readonly<Record<string, string | number>>[];
  readonly model?: ModelSummary;
  readonly shots?: readonly ShotResult[];
}

/** Id of the chat for which tools are called. Its folder has the images that they make. */
export const CALLING_CHAT = 'chat';

/** Calls a tool as the agent does, and returns its output. */
export async function callTool(app: App, name: string, args: object): Promise<ToolOutput> {
  const projects = join(app.machine.home, 'Dolva', 'projects');
  const [project_id = null] = existsSync(projects) ? readdirSync(projects) : [];
  const request = {
    call_id: randomUUID(),
    kind: 'function' as const,
    payload: { name, arguments: args },
    ctx: { project_id, roots: [app.machine.home], run_id: 'run', chat_id: CALLING_CHAT },
  };
  const answer = await app.person.page.evaluate((call) => dolva.tools.exec(call), request);
  if (!answer.ok) throw new Error(answer.error.message);
  return (answer.result as { readonly output: ToolOutput }).output;
}
