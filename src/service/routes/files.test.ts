import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { TestService } from '../testing/TestService';

let service: TestService;
afterEach(() => service.end());

test('refuses copies of a chat’s files, and deletes those of earlier versions', async () => {
  service = await TestService.start();
  const anna = await service.signIn();
  const chat = await service.createChat(anna);
  const files = [{ area: 'project', path: 'scan.e57', size: 1 }];
  const asked = { machine_id: 'm', files };
  const answer = await service.call('POST', `/api/v1/chats/${chat.id}/files/upload-urls`, asked, anna);
  expect(answer).toMatchObject({ status: 503, body: { error: { code: 'file_sync_disabled' } } });

  const copies = join(service.folder, 'copies');
  mkdirSync(join(copies, 'project'), { recursive: true });
  await service.restart();
  await vi.waitFor(() => expect(existsSync(copies)).toBe(false));
});
