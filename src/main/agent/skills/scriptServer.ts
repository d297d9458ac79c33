import { parsedJson } from '../../../shared/parsedJson';
import type { ScriptContents, ScriptSync } from '../../../shared/protocol/rest';
import { fieldsOf } from '../../../shared/read';
import { ToolError } from '../../os/toolError';
import type { AskForRun } from '../runRequests';

/** Requests the scripts of a run from the hosted service. The responses have not been validated. */
export interface ScriptServer {
  files(runId: string, paths: readonly string[]): Promise<Partial<ScriptContents>>;
  /** Sends the paths of the installed scripts, and returns the scripts that should be installed. */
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
