import { openFileTab } from '../../../../app/tabs/documents';
import { middleEllipsis } from '../../../../kit/text/text';
import type { ToolStep } from '../../../client/runTypes';
import { useOpenFileOfRun } from '../../markdown/useOpenFileOfRun';
import { isNativeTestStep, toolWords } from '../../model/toolSteps';
import type { StepDetailProps } from './ToolStepDetail';

const PATH_CHARACTERS = 96;

/** Shows what the step was given: a command, code, a path or a short text. */
export function StepInput({ step, chatId }: StepDetailProps) {
  const openFileOfRun = useOpenFileOfRun();
  const { detail, subagent_id: subagentId } = step;
  if (!detail) return null;
  if (step.kind === 'shell_call') return <CommandBlock label="Command" text={detail} />;
  if (step.kind === 'code_interpreter') return <CommandBlock label="Code" text={detail} />;
  if (!detailIsPath(step)) {
    return (
      <p className="selectable" title={detail}>
        {detail}
      </p>
    );
  }
  return (
    <button
      type="button"
      title={detail}
      className="w-fit rounded-xs text-left font-mono text-sm hover:text-ink hover:underline"
      onClick={() => openFileOfRun(detail, () => openFileTab(detail, { chatId, subagentId }))}
    >
      {middleEllipsis(detail, PATH_CHARACTERS)}
    </button>
  );
}

interface CommandBlockProps {
  readonly label: string;
  readonly text: string;
}

function CommandBlock({ label, text }: CommandBlockProps) {
  return (
    <div>
      <div className="mb-1 text-2xs text-ink-3 uppercase tracking-wider">{label}</div>
      <pre className="selectable max-h-40 overflow-y-auto whitespace-pre-wrap rounded-md bg-sunken px-2.5 py-2 font-mono text-ink text-sm leading-[18px] [overflow-wrap:anywhere]">
        {text}
      </pre>
    </div>
  );
}

/** Whether the detail of a step is the path of a file or folder. */
function detailIsPath(step: ToolStep): boolean {
  if (step.kind === 'apply_patch_call' || step.kind === 'read_skill') return true;
  if (isNativeTestStep(step)) return /[/\\]/.test(step.detail ?? '');
  const subject = toolWords(step)?.about?.[0];
  return subject === 'path' || subject === 'file';
}
