import { parsedJson } from '../../../shared/parsedJson';
import type { ScriptContents, ScriptSync } from '../../../shared/protocol/rest';
import { fieldsOf } from '../../../shared/read';
import { ToolError } from '../../os/toolError';
import type { AskForRun } from '../runRequests';

/** What the hosted service knows about the scripts of a run. Nothing has checked its answers yet. */
export interface ScriptServer {
  files(runId: string, paths: readonly string[]): Promise<Partial<ScriptContents>>;
  /** Takes the paths that are here; answers those that should be. */
  sync(runId: string, paths: readonly string[]): Promise<Partial<ScriptSync>>;
}

export function createScriptServer(askForRun: AskForRun): ScriptServer {
  const fetchScriptFiles = async (runId: string, kind: string, paths: readonly string[]): Promise<object> => {
    const response = await askForRun(runId, `runs/${encodeURIComponent(runId)}/${kind}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ paths }),
    });
    if (!response) throw failure('Not signed in, so scripts cannot be downloaded.');
    if (!response.ok) throw failure(`Downloading scripts failed with HTTP ${response.status}.`);
    return fieldsOf(parsedJson(response.content.toString()));
  };
  return {
    files: (runId, paths) => fetchScriptFiles(runId, 'script-files', paths),
    sync: (runId, paths) => fetchScriptFiles(runId, 'script-sync', paths),
  };
}

function failure(message: string): ToolError {
  return new ToolError('exec_failed', message);
}
