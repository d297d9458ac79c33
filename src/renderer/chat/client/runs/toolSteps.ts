import type { AgentRun, PictureSize, ToolStep } from '../runTypes';
import { findStep, type StepOf, updateStep } from './stepList';

/**
 * Returns the id of the tool step that a call belongs to. The actions of a computer call share its step, and
 * their ids are that of the call with a suffix.
 */
export function toolStepId(run: AgentRun, callId: string): string {
  const slash = callId.lastIndexOf('/');
  return slash < 0 || findStep(run.steps, 'tool', callId) ? callId : callId.slice(0, slash);
}

export function toolStepOfCall(run: AgentRun, callId: string): StepOf<'tool'> | undefined {
  return findStep(run.steps, 'tool', toolStepId(run, callId));
}

export function setStepScreenshot(
  run: AgentRun,
  callId: string,
  address: string,
  size?: PictureSize,
): AgentRun {
  return changePictures(run, callId, { screenshot: address, ...(size && { screenshot_size: size }) });
}

export function setStepShots(run: AgentRun, callId: string, shots: NonNullable<ToolStep['shots']>): AgentRun {
  const [first] = shots;
  const { width, height } = first ?? {};
  return changePictures(run, callId, {
    shots,
    screenshot: first?.url,
    ...(width !== undefined && height !== undefined && { screenshot_size: { width, height } }),
  });
}

type Pictures = Pick<ToolStep, 'screenshot' | 'screenshot_size' | 'shots'>;

function changePictures(run: AgentRun, callId: string, pictures: Pictures): AgentRun {
  const id = toolStepId(run, callId);
  return { ...run, steps: updateStep(run.steps, 'tool', id, (step) => ({ ...step, ...pictures })) };
}
