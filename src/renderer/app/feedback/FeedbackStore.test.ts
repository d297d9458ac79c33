import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { deferredResponse, fakeService, refusal } from '../backend/fakeService';
import { FeedbackStore } from './FeedbackStore';

const feedback = FeedbackStore.getState;
const answer = { message_id: 'm1' };
let service: ReturnType<typeof fakeService>;
const sent = () => service.requests.filter(({ call }) => call === 'POST /feedback').map(({ body }) => body);

beforeEach(() => {
  vi.stubGlobal('dolva', fakeDolva().api);
  service = fakeService({ 'POST /feedback': () => null });
  vi.spyOn(toast, 'error');
});
afterEach(() => {
  feedback().reset();
  vi.unstubAllGlobals();
});

test('ratings of a response are sent in the order of the clicks, followed by the details', async () => {
  const first = deferredResponse<null>();
  service.answers['POST /feedback'] = first.answer;
  feedback().rate('c', answer, 'good');
  feedback().rate('c', answer, 'good');
  feedback().rate('c', answer, 'bad');
  const submitted = feedback().submit(['other'], '  ');
  await vi.waitFor(() => expect(sent()).toHaveLength(1));
  first.give(null);
  await submitted;
  expect(sent()).toMatchObject([
    { rating: 'good' },
    { rating: 'bad' },
    { rating: 'bad', categories: ['other'] },
  ]);
  expect(sent().at(-1)).not.toHaveProperty('details');
  expect(feedback()).toMatchObject({ target: null, ratings: { m1: 'bad' } });
});

test('a rating that can’t be saved is reverted, unless the user has changed it', async () => {
  service.answers['POST /feedback'] = () => refusal(500, 'broken');
  feedback().rate('c', answer, 'good');
  await vi.waitFor(() => expect(toast.error).toHaveBeenCalledWith('Could not save your rating'));
  expect(feedback().ratings).toEqual({});
  await expect(feedback().submit(['accurate'], '')).rejects.toThrow();
  expect(feedback().target).not.toBeNull();
});

test('stored ratings don’t replace those given in this page', async () => {
  service.answers['GET /chats/c/feedback'] = () => ({
    items: ['m1', 'm2'].map((message_id) => ({ message_id, rating: 'bad' })),
  });
  feedback().rate('c', answer, 'good');
  await feedback().loadChat('c');
  expect(feedback().ratings).toEqual({ m1: 'good', m2: 'bad' });
});

test('the app asks for a rating after five messages, even across a restart', async () => {
  for (let message = 0; message < 7; message++) feedback().countRequest();
  await vi.waitFor(() => expect(feedback().appRequests).toBe(5));
  FeedbackStore.setState({ appRequests: 0 });
  await feedback().hydrate();
  expect(feedback().appRequests).toBe(5);
  // After a bad rating, the user isn't asked how the app is doing.
  feedback().rate('c', answer, 'bad');
  expect(feedback().appRequests).toBe(0);
});
