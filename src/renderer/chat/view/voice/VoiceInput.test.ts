import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Recording } from './openRecording';
import { VoiceInput } from './VoiceInput';

const audio = new Blob(['sound'], { type: 'audio/mp4' });
const end = vi.fn();
const recording = (age: number, sound = audio): Recording => ({
  startedAt: Date.now() - age,
  levels: [],
  stop: async () => sound,
  end,
});
const onTranscript = vi.fn();
beforeEach(() => {
  vi.clearAllMocks();
  vi.spyOn(toast, 'error');
  vi.spyOn(toast, 'message');
});

test('the transcript is trimmed, and the file name has the right extension', async () => {
  const transcribe = vi.fn(async () => ({ text: ' Two doors. ' }));
  const voice = new VoiceInput(onTranscript, async () => recording(1000), transcribe);
  await voice.start();
  expect(voice.state).toBe('recording');
  const finished = voice.finish(true);
  expect(voice.state).toBe('transcribing');
  await finished;
  expect(transcribe).toHaveBeenCalledWith(audio, 'voice.mp4', expect.anything());
  expect(onTranscript).toHaveBeenCalledWith('Two doors.', true);
  expect(voice.state).toBe('idle');
});

test('a very short recording is discarded', async () => {
  const transcribe = vi.fn();
  const voice = new VoiceInput(onTranscript, async () => recording(300), transcribe);
  await voice.start();
  await voice.finish(false);
  expect([voice.state, transcribe.mock.calls, end.mock.calls.length]).toEqual(['idle', [], 1]);
});

test('a cancelled recording has no effect', async () => {
  let answer: ((text: { text: string }) => void) | undefined;
  const transcribe = () => new Promise<{ text: string }>((resolve) => (answer = resolve));
  const voice = new VoiceInput(onTranscript, async () => recording(1000), transcribe);
  await voice.start();
  const finished = voice.finish(false);
  await vi.waitFor(() => expect(answer).toBeDefined());
  voice.cancel();
  answer?.({ text: 'Late.' });
  await finished;
  expect(onTranscript).not.toHaveBeenCalled();
  expect(toast.error).not.toHaveBeenCalled();
});

test('a microphone that opens too late is closed, and a second click opens no other', async () => {
  const open = vi.fn(async () => recording(0));
  const voice = new VoiceInput(onTranscript, open);
  const starting = voice.start();
  await voice.start();
  voice.cancel();
  await starting;
  expect([open.mock.calls.length, end.mock.calls.length, voice.state]).toEqual([1, 1, 'idle']);
});

test.each([
  ['no permission', new DOMException('', 'NotAllowedError'), /privacy settings/],
  ['no microphone', new DOMException('', 'NotFoundError'), /No microphone/],
  ['anything else', new Error('boom'), /could not be started/],
])("shows an error if the microphone can't be used: %s", async (_name, failure, words) => {
  const voice = new VoiceInput(onTranscript, () => Promise.reject(failure));
  await voice.start();
  expect(toast.error).toHaveBeenCalledWith(expect.stringMatching(words));
  expect(voice.state).toBe('idle');
});

test.each([
  ['silence', recording(1000), ' ', 'message'],
  ['an empty recording', recording(1000, new Blob()), 'x', 'error'],
] as const)('%s changes nothing in the message', async (_name, made, text, kind) => {
  const voice = new VoiceInput(
    onTranscript,
    async () => made,
    async () => ({ text }),
  );
  await voice.start();
  await voice.finish(false);
  expect(toast[kind]).toHaveBeenCalledOnce();
  expect(onTranscript).not.toHaveBeenCalled();
});
