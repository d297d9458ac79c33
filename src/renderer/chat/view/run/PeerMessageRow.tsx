import { MessageSquareText } from 'lucide-react';
import { memo, type SyntheticEvent, useState } from 'react';
import { openSubagentTab } from '../../../app/tabs/documents';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import type { PeerMessageStep } from '../../client/runTypes';
import { peerTitle } from '../model/subagentActivity';
import { Reveal } from '../Reveal';
import { LineRemark, RowLine } from './RowLine';
import type { StepContext } from './stepContext';

export interface PeerMessageRowProps {
  readonly step: PeerMessageStep;
  readonly ctx: StepContext;
  readonly defaultOpen?: boolean;
}

/** Shows a message from one agent to another. */
export const PeerMessageRow = memo(function PeerMessageRow({
  step,
  ctx,
  defaultOpen = false,
}: PeerMessageRowProps) {
  const [open, setOpen] = useState(defaultOpen);
  const text = step.text.trim();
  if (!text) return null;
  const heading = `Received message from ${peerTitle(step)}`;
  return (
    <div>
      <RowLine
        icon={<MessageSquareText className="size-3.5" />}
        text={
          <>
            Received message from <Sender step={step} ctx={ctx} />
          </>
        }
        title={heading}
        quiet
        open={open}
        onToggle={() => setOpen(!open)}
      >
        {!step.delivered && <LineRemark>· queued until it resumes</LineRemark>}
      </RowLine>
      <Reveal open={open}>
        <p
          {...contentLanguage}
          className="selectable whitespace-pre-wrap pb-2 pl-6 text-base text-ink-2 [overflow-wrap:anywhere]"
        >
          {text}
        </p>
      </Reveal>
    </div>
  );
});

/** Shows the name of an agent, which opens its steps. */
function Sender({ step, ctx }: Pick<PeerMessageRowProps, 'step' | 'ctx'>) {
  const title = peerTitle(step);
  const { from_subagent_id: subagentId } = step;
  if (!subagentId) return title;
  const open = (event: SyntheticEvent) => {
    // The line around it is a button that shows the message.
    event.preventDefault();
    event.stopPropagation();
    openSubagentTab({ ...ctx, subagentId, title });
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a link can't be inside the line's button.
    <span
      role="link"
      tabIndex={0}
      title={`Open ${title}`}
      className="rounded-xs hover:text-ink hover:underline"
      onClick={open}
      onKeyDown={(event) => (event.key === 'Enter' || event.key === ' ') && open(event)}
    >
      {title}
    </span>
  );
}
