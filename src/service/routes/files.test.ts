import { afterEach, expect, test } from 'vitest';
import { TestService } from '../testing/TestService';

let service: TestService;
afterEach(() => service.end());

test('refuses copies of a chat’s files', async () => {
  service = await TestService.start();
  const anna = await service.signIn();
  const chat = await service.createChat(anna);
  const files = [{ area: 'project', path: 'scan.e57', size: 1 }];
  const asked = { machine_id: 'm', files };
  const answer = await service.call('POST', `/api/v1/chats/${chat.id}/files/upload-urls`, asked, anna);
  expect(answer).toMatchObject({ status: 503, body: { error: { code: 'file_sync_disabled' } } });
});
