import type { ToolCategory, ToolWords } from '../../../../shared/records/tools';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import type { SubagentStep, ToolStep } from '../../client/runTypes';
import { CALL_KINDS } from './callKinds';

export function toolCategory(step: ToolStep | SubagentStep): ToolCategory {
  if (step.type === 'subagent') return 'agent';
  return CALL_KINDS.get(step.kind)?.category ?? toolWords(step)?.category ?? 'tool';
}

/**
 * Returns the core's texts for the function that a step calls. The service reports some functions as kinds of
 * their own.
 */
export function toolWords(step: ToolStep): ToolWords | undefined {
  return AppInfoStore.getState().tools.get(step.kind === 'function' ? (execName(step) ?? '') : step.kind);
}

/** Returns the name of the function that a step calls, or null if it is unknown. */
export function execName(step: ToolStep): string | null {
  if (step.exec_name) return step.exec_name;
  const called = /^Calling\s+([\w.-]+)/.exec(step.label)?.[1];
  if (called) return called;
  return step.exec_kind === 'function' && /^[\w.-]+$/.test(step.label) ? step.label : null;
}

function isStepOf(step: ToolStep, tool: string): boolean {
  return step.kind === tool || (step.kind === 'function' && execName(step) === tool);
}

export const isLookAtModelStep = (step: ToolStep): boolean => isStepOf(step, 'look_at_model');
export const isViewImageStep = (step: ToolStep): boolean => isStepOf(step, 'view_image');
export const isNativeTestStep = (step: ToolStep): boolean => isStepOf(step, 'native_test');
