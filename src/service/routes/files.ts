import { randomUUID } from 'node:crypto';
import type { UploadAnswer } from '../../shared/protocol/rest';
import { invalid, ServiceFailure, unavailable } from '../failure';
import { type Route, route } from '../http/route';

export const fileRoutes: readonly Route[] = [
  route('POST', '/uploads', async ({ service, caller, form }) => {
    const fields = await form();
    const file = fields.get('file');
    if (!(file instanceof File)) throw invalid('The form has no file.');
    const projectId = fields.get('project_id');
    if (typeof projectId === 'string') service.projects.get(caller.user, projectId);
    // The agent reads the file where the user has it, so a copy would only outlive the chat.
    const mime = file.type || 'application/octet-stream';
    return { file_id: randomUUID(), size: file.size, mime } satisfies UploadAnswer;
  }),
  route('POST', '/chats/:chat/files/upload-urls', () => {
    // The files are on this machine already, and copying a laser scan would take gigabytes.
    throw new ServiceFailure(503, 'file_sync_disabled', 'The local service keeps no copies of files.');
  }),
  route('POST', '/transcriptions', () => {
    throw unavailable('Voice input is');
  }),
];
