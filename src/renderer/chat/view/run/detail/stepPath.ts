import type { ToolStep } from '../../../client/runTypes';
import { isNativeTestStep, toolWords } from '../../model/toolSteps';

/** Whether the detail of a step is the path of a file or folder. */
export function detailIsPath(step: ToolStep): boolean {
  if (step.kind === 'apply_patch_call' || step.kind === 'read_skill') return true;
  if (isNativeTestStep(step)) return /[/\\]/.test(step.detail ?? '');
  const subject = toolWords(step)?.about?.[0];
  return subject === 'path' || subject === 'file';
}
