import { MessageSquareText } from 'lucide-react';
import { memo, useState } from 'react';
import type { PeerMessageStep } from '../../client/runTypes';
import { peerTitle } from '../model/subagentActivity';
import { Reveal } from '../Reveal';
import { LineRemark, RowLine } from './RowLine';

export interface PeerMessageRowProps {
  readonly step: PeerMessageStep;
  readonly defaultOpen?: boolean;
}

/** What one agent wrote to another. */
export const PeerMessageRow = memo(function PeerMessageRow({
  step,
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
        text={heading}
        title={heading}
        quiet
        open={open}
        onToggle={() => setOpen(!open)}
      >
        {!step.delivered && <LineRemark>· queued until it resumes</LineRemark>}
      </RowLine>
      <Reveal open={open}>
        <p className="selectable whitespace-pre-wrap pb-2 pl-6 text-base text-ink-2 [overflow-wrap:anywhere]">
          {text}
        </p>
      </Reveal>
    </div>
  );
});
