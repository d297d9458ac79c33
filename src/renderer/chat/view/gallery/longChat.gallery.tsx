import { useState } from 'react';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { ChatView } from '../thread/ChatView';
import { showChat } from './sampleChats';
import { says } from './sampleSteps';

const CODE = Array.from(
  { length: 80 },
  (_, line) => `walls[${line}].height = storeys[${line % 4}].height - slab  # metres`,
);
const TABLE = Array.from(
  { length: 30 },
  (_, row) => `| ${row} | Corridor | T30 | **T90** | Fire concept, section ${row} |`,
);

/** Each turn has two messages. */
showChat(
  'long',
  Array.from({ length: 250 }, (_, turn) => ({
    asked: `Check the doors of storey ${turn}.`,
    run: { duration_ms: 4200, steps: [says('I read the schedule first.')] },
    answer:
      turn % 2 === 0
        ? `\`\`\`python\n${CODE.join('\n')}\n\`\`\``
        : `| No. | Room | Now | Needed | Reason |\n| --- | --- | --- | --- | --- |\n${TABLE.join('\n')}`,
  })),
);

/** Opened by a click, because rendering all messages keeps the page busy for seconds. */
function LongChat() {
  const [isOpen, setOpen] = useState(false);
  return isOpen ? (
    <div className="h-215 w-190 border">
      <ChatView chatId="long" projectId="lindenhof" active />
    </div>
  ) : (
    <GlassButton onClick={() => setOpen(true)}>Open the chat</GlassButton>
  );
}

export default { 'A chat of 500 messages': () => <LongChat /> };
