import type { ClientFrame } from '../../shared/protocol/frames';
import { invalid } from '../failure';
import { Fields } from '../http/Fields';

/** Frames with which a client replies to a call of the agent. */
export type ReplyFrame = Extract<ClientFrame, { readonly call_id: string }>;

/** Returns the fields as a frame. Throws if they aren't a valid one. */
export function clientFrameOf(fields: Fields): ClientFrame {
  check(fields);
  // `check` has validated every field that the service uses.
  return fields.all as unknown as ClientFrame;
}

function check(fields: Fields): void {
  const type = fields.text('type') as ClientFrame['type'];
  switch (type) {
    case 'ping':
      return;
    case 'run.start': {
      fields.text('client_run_id');
      fields.optionalText('last_run_id');
      fields.text('message');
      fields.texts('commands');
      fields.optionalText('model');
      fields.optionalText('reasoning_effort');
      for (const attachment of fields.records('attachments')) {
        attachment.text('name');
        attachment.text('local_path');
      }
      const workspace = Fields.of(fields.all.workspace);
      workspace.filledText('root');
      workspace.filledText('outputs');
      workspace.optionalText('project');
      if (fields.all.open_files !== undefined) fields.texts('open_files');
      return;
    }
    case 'run.cancel':
    case 'run.resume':
      fields.text('run_id');
      return;
    case 'approval.response':
    case 'computer.safety_check_response':
      fields.text('call_id');
      fields.flag('approved');
      return;
    case 'user.answer':
      fields.text('call_id');
      fields.texts('answers');
      return;
    case 'user.question_hold':
      fields.text('call_id');
      return;
    case 'tool.exec_result':
      fields.text('call_id');
      if (!fields.flag('ok')) Fields.of(fields.all.error).text('message');
      return;
    default:
      throw unknownFrame(type);
  }
}

function unknownFrame(type: never): Error {
  return invalid(`The local service does not know the frame “${type}”.`);
}
