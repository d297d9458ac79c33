import type { ProcessResult } from '../process';
import { ToolError } from '../toolError';

export const SCRIPT_MS = 10_000;

export function parseScriptJson(tool: string, { stdout }: ProcessResult): unknown {
  const text = stdout.trim();
  if (text === '') return [];
  try {
    return JSON.parse(text);
  } catch {
    throw new ToolError('exec_failed', `${tool} returned unparsable output: ${text.slice(0, 200)}`);
  }
}
