import { ApprovalGate } from '../gates/ApprovalGate';
import { QuestionGate } from '../gates/QuestionGate';
import { SafetyCheckGate } from '../gates/SafetyCheckGate';
import { approvalStep, questionStep } from './sampleSteps';

const DELETE = 'rm -rf "/Users/mara/Projects/Lindenhof/Exchange/2024-11-01 old export"';
const LONG = `ls\n${'\n'.repeat(200)}${'# Lists the folder\n'.repeat(200)}rm -rf Lists`;
const FRAME = {
  question: 'Which frame should door 0.27 get?',
  options: [
    'Block frame, 24 cm wall',
    'Corner frame, keeps the plaster',
    'Leave it open until it is measured',
  ],
};
const SHEETS = {
  question: 'Which sheets belong to the tender?',
  options: ['A-101 Floor plan', 'A-201 Sections', 'A-301 Elevations'],
  multi_select: true,
};
const nothing = () => undefined;

function Column({ children }: { readonly children: React.ReactNode }) {
  return <div className="w-97 shrink-0">{children}</div>;
}

export default {
  Approvals: () => (
    <div className="flex items-start gap-6">
      <Column>
        <ApprovalGate step={approvalStep('destructive_shell', DELETE)} ended={false} onAnswer={nothing} />
        <ApprovalGate
          step={approvalStep('os_permission_screen', 'To see the window of Archicad.')}
          ended={false}
          onAnswer={nothing}
        />
        <ApprovalGate
          step={approvalStep('shell', LONG, { purpose: 'Rename 24 photos by their date' })}
          ended={false}
          onAnswer={nothing}
        />
      </Column>
      <Column>
        <ApprovalGate
          step={approvalStep('install', 'shapely 2.0', { resolved: true, auto: true })}
          ended
          onAnswer={nothing}
        />
        <ApprovalGate
          step={approvalStep('destructive_shell', DELETE, { resolved: false })}
          ended
          onAnswer={nothing}
        />
        <SafetyCheckGate
          step={{
            type: 'safety_check',
            id: 'check',
            checks: [{ id: '1', code: 'sensitive_domain', message: 'The page asks for a payment.' }],
          }}
          ended={false}
          onAnswer={nothing}
        />
      </Column>
    </div>
  ),
  Questions: () => (
    <div className="flex items-start gap-6">
      <Column>
        <QuestionGate step={questionStep([FRAME])} ended={false} onAnswer={nothing} onHold={nothing} />
        <QuestionGate
          step={questionStep([FRAME], { answers: [FRAME.options[1] ?? ''] })}
          ended
          onAnswer={nothing}
        />
      </Column>
      <Column>
        <QuestionGate step={questionStep([SHEETS], { held: true })} ended={false} onAnswer={nothing} />
        <QuestionGate
          step={questionStep([FRAME], { timedOut: true, windowMs: 120_000 })}
          ended
          onAnswer={nothing}
        />
      </Column>
      <Column>
        <QuestionGate
          step={questionStep([FRAME, SHEETS])}
          ended={false}
          onAnswer={nothing}
          onHold={nothing}
        />
      </Column>
    </div>
  ),
};
