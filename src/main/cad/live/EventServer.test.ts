import { afterEach, expect, test } from 'vitest';
import { requestPort } from '../requests/portRequest';
import { EventServer } from './EventServer';

const events: unknown[] = [];
const server = new EventServer('/element_notification', (event) => events.push(event));
afterEach(() => server.stop());

test('accepts events only from the program itself', async () => {
  await server.start();
  const post = (path: string, headers: Record<string, string> = {}, body: unknown = { newElements: [] }) =>
    requestPort(server.port, { path, headers, body, timeoutMs: 5000 });
  const statuses = await Promise.all([
    post('/element_notification'),
    post('/other'),
    post('/element_notification', { Origin: 'https://example.com' }),
    post('/element_notification', { Host: 'example.com' }),
    post('/element_notification', {}, 'x'.repeat(4_200_000)),
  ]);
  expect(statuses.map(({ status }) => status)).toEqual([200, 404, 404, 404, 200]);
  expect(events).toEqual([{ newElements: [] }]);
});
