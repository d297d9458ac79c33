import { ToolError } from '../../os/toolError';

export function notAvailableYet(tool: string): ToolError {
  return new ToolError(
    'exec_failed',
    `not_supported: ${tool} is not available in this version of Dolva yet.`,
  );
}
