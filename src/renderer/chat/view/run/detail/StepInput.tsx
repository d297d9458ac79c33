import { openFileTab } from '../../../../app/tabs/documents';
import { middleEllipsis } from '../../../../kit/text/text';
import { CommandBlock } from './CommandBlock';
import { detailIsPath } from './stepPath';
import type { StepDetailProps } from './ToolStepDetail';

const PATH_CHARACTERS = 96;

/** Shows what the step was given: a command, code, a path or a short text. */
export function StepInput({ step, chatId }: StepDetailProps) {
  const { detail } = step;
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
      onClick={() => openFileTab(detail, { chatId, subagentId: step.subagent_id })}
    >
      {middleEllipsis(detail, PATH_CHARACTERS)}
    </button>
  );
}
