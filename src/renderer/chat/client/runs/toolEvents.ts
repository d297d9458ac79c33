import { AppInfoStore } from '../../../app/info/AppInfoStore';
import type { AgentRun, PictureSize, ToolStep } from '../runTypes';
import { computerActionPointer, computerActionText } from './computerActions';
import type { EventFrame, EventHandlers } from './handlers';
import { draftToNarration } from './narration';
import { finishReasoning } from './reasoning';
import { agentOf, findStep, moveStepToEnd, putStep, updateStep } from './stepList';
import { callDetail, functionName, plainSkillNames, toolStepDetail, toolStepLabel } from './toolLabels';
import { toolStepId, toolStepOfCall } from './toolSteps';

/** Kinds of calls whose labels contain the names of skills. */
const SKILL_KINDS: readonly string[] = ['read_skill', 'get_scripts'];

export const toolEvents = {
  'tool.call': (run, frame) => {
    const ready = beforeTool(run, frame);
    const old = findStep(ready.steps, 'tool', frame.call_id);
    const named = SKILL_KINDS.includes(frame.kind) ? plainSkillNames : (text: string) => text;
    const detail = callDetail(frame.detail);
    const step: ToolStep = {
      ...(old ?? newToolStep(frame.call_id)),
      kind: frame.kind,
      label: named(frame.label),
      detail: detail === null ? (old?.detail ?? null) : named(detail),
      seq: frame.seq ?? old?.seq,
      ...subagentOf(old, frame),
    };
    const steps = putStep(ready.steps, step);
    const resumed = frame.kind === 'message_subagent' ? frame.resume_subagent_id : undefined;
    return {
      ...ready,
      steps: resumed ? moveStepToEnd(steps, 'subagent', resumed, (subagent) => subagent) : steps,
      computer_active: frame.kind === 'computer_call',
    };
  },

  'tool.exec_request': (run, frame) => {
    const name = frame.kind === 'function' ? functionName(frame.payload) : undefined;
    if (name && AppInfoStore.getState().tools.get(name)?.upkeep) return run;
    const ready = beforeTool(run, frame);
    const isAction = frame.kind === 'computer_action';
    const id = isAction ? computerCallId(frame.call_id) : frame.call_id;
    const old = findStep(ready.steps, 'tool', id);
    const step: ToolStep = {
      ...(old ?? {
        ...newToolStep(id),
        kind: isAction ? 'computer_call' : frame.kind,
        label: toolStepLabel(frame),
        detail: toolStepDetail(frame),
        seq: frame.seq,
        ...subagentOf(undefined, frame),
      }),
      exec_kind: frame.kind,
      ...(name && { exec_name: name }),
      ...(isAction && actionFields(old, frame.payload.action)),
    };
    return { ...ready, steps: putStep(ready.steps, step), computer_active: isAction };
  },

  'tool.result': (run, frame) => {
    const old = toolStepOfCall(run, frame.call_id);
    const summary = plainSkillNames(frame.summary);
    const step: ToolStep = {
      ...(old ?? {
        ...newToolStep(frame.call_id),
        kind: 'function',
        label: summary,
        seq: frame.seq,
        ...subagentOf(undefined, frame),
      }),
      status: frame.ok ? 'ok' : 'error',
      summary,
      ...pictureFields(frame),
    };
    const ended = step.kind === 'computer_call' && !frame.call_id.includes('/');
    return {
      ...run,
      steps: putStep(run.steps, step),
      computer_active: run.computer_active && !ended,
    };
  },

  'tool.continued': (run, frame) => ({
    ...run,
    steps: updateStep(run.steps, 'tool', toolStepId(run, frame.call_id), (step) => ({
      ...step,
      status: 'running',
      summary: `Still running after ${frame.waited_s}s. Waiting for it to finish.`,
    })),
  }),
} satisfies EventHandlers<'tool'>;

/** Completes the text and the reasoning that came before a tool call. */
function beforeTool(
  run: AgentRun,
  frame: { readonly subagent_id?: string; readonly seq?: number },
): AgentRun {
  const agent = agentOf(frame);
  return finishReasoning(agent ? run : draftToNarration(run, frame.seq), agent);
}

function newToolStep(id: string): ToolStep {
  return { type: 'tool', id, kind: '', label: '', detail: null, status: 'running' };
}

function subagentOf(
  old: ToolStep | undefined,
  frame: { readonly subagent_id?: string },
): Pick<ToolStep, 'subagent_id'> {
  const id = old?.subagent_id ?? frame.subagent_id;
  return id ? { subagent_id: id } : {};
}

function computerCallId(callId: string): string {
  const slash = callId.lastIndexOf('/');
  return slash < 0 ? callId : callId.slice(0, slash);
}

function actionFields(old: ToolStep | undefined, value: unknown): Pick<ToolStep, 'actions' | 'pointer'> {
  const action = (value ?? {}) as Readonly<Record<string, unknown>>;
  return {
    actions: [...(old?.actions ?? []), computerActionText(action)],
    pointer: computerActionPointer(action) ?? old?.pointer,
  };
}

function pictureFields({ image, images }: EventFrame<'tool.result'>): Partial<ToolStep> {
  const paths = images?.flatMap((entry) => entry.path || []) ?? [];
  const size = pictureSize(image);
  return {
    ...(image?.path && { image_path: image.path }),
    ...(paths.length > 0 && { image_paths: paths }),
    ...(size && { screenshot_size: size }),
  };
}

/** Returns the size of an image as the service or a tool reports it, or undefined if it is not valid. */
export function pictureSize(value: unknown): PictureSize | undefined {
  const { width, height } = (value ?? {}) as Partial<PictureSize>;
  const usable = (length: unknown): length is number => Number.isFinite(length) && Number(length) > 0;
  return usable(width) && usable(height) ? { width, height } : undefined;
}
