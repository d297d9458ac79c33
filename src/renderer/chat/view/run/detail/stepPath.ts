import type { ToolStep } from '../../../client/runTypes';
import { toolPhrase } from '../../model/toolPhrase';
import { isNativeTestStep } from '../../model/toolSteps';

/** The detail of these steps names a file or folder. */
export function detailIsPath(step: ToolStep): boolean {
  return (
    step.kind === 'apply_patch_call' ||
    (isNativeTestStep(step) && /[/\\]/.test(step.detail ?? '')) ||
    /^(Read|Reading|Listed|Listing)\b/.test(toolPhrase(step))
  );
}
