import { toast } from 'sonner';
import { Notice } from '../../../../shared/lifecycle';
import { backendApi } from '../../../app/backend/api';
import { userErrorMessage } from '../../../app/backend/userErrorMessage';
import { openRecording, type Recording } from './openRecording';

export type VoiceState = 'idle' | 'recording' | 'transcribing';

type Transcribe = typeof backendApi.transcriptions.create;

/** Minimum length of a recording in ms. Shorter ones are accidental clicks. */
const MIN_RECORDING_MS = 400;

const MICROPHONE_FAILURES: ReadonlyMap<string, string> = new Map([
  [
    'NotAllowedError',
    'Dolva has no access to the microphone. Allow it in your system privacy settings and try again.',
  ],
  ['NotFoundError', 'No microphone was found.'],
]);

function microphoneFailure(error: unknown): string {
  const name = error instanceof DOMException ? error.name : '';
  return MICROPHONE_FAILURES.get(name) ?? 'The microphone could not be started.';
}

/** Returns a file name with the extension from which the service detects the format. */
function fileNameOf({ type }: Blob): string {
  return `voice.${['mp4', 'ogg'].find((ending) => type.includes(ending)) ?? 'webm'}`;
}

/** Records the user's speech and has the service transcribe it. */
export class VoiceInput {
  readonly changed = new Notice();
  /** Kept while the service transcribes it, because its levels are still shown. */
  #recording: Recording | null = null;
  /** The pending request for the microphone or for the transcript. */
  #waiting: AbortController | null = null;

  constructor(
    /** Called with the transcript, and with whether the user asked to send the message. */
    readonly onTranscript: (text: string, send: boolean) => void,
    readonly open: () => Promise<Recording> = openRecording,
    readonly transcribe: Transcribe = backendApi.transcriptions.create,
  ) {}

  get state(): VoiceState {
    if (!this.#recording) return 'idle';
    return this.#waiting ? 'transcribing' : 'recording';
  }

  get levels(): readonly number[] {
    return this.#recording?.levels ?? [];
  }

  async start(): Promise<void> {
    if (this.#recording || this.#waiting) return;
    const waiting = this.#wait();
    try {
      const recording = await this.open();
      if (waiting.signal.aborted) recording.end();
      else this.#recording = recording;
    } catch (error) {
      if (!waiting.signal.aborted) toast.error(microphoneFailure(error));
    }
    if (this.#waiting !== waiting) return;
    this.#waiting = null;
    this.changed.emit();
  }

  /** Ends the recording or transcription without changing the message. */
  cancel(): void {
    this.#waiting?.abort();
    this.#waiting = null;
    this.#recording?.end();
    this.#recording = null;
    this.changed.emit();
  }

  /**
   * Closes the microphone because the message box is no longer shown. What was said until then is still
   * transcribed.
   */
  leave(): void {
    if (this.#recording) void this.finish(false);
    else this.cancel();
  }

  async finish(send: boolean): Promise<void> {
    const recording = this.#recording;
    if (!recording || this.#waiting) return;
    if (Date.now() - recording.startedAt < MIN_RECORDING_MS) {
      this.cancel();
      return;
    }
    const waiting = this.#wait();
    try {
      const text = await this.#textOf(recording, waiting.signal);
      if (waiting.signal.aborted) return;
      if (text) this.onTranscript(text, send);
      else toast.message('No speech was heard in the recording.');
    } catch (error) {
      if (waiting.signal.aborted) return;
      toast.error(userErrorMessage(error, 'The recording could not be transcribed. Please try again.'));
    }
    this.cancel();
  }

  async #textOf(recording: Recording, signal: AbortSignal): Promise<string> {
    const sound = await recording.stop();
    signal.throwIfAborted();
    if (sound.size === 0) throw new Error();
    const { text } = await this.transcribe(sound, fileNameOf(sound), signal);
    return text.trim();
  }

  #wait(): AbortController {
    const waiting = new AbortController();
    this.#waiting = waiting;
    this.changed.emit();
    return waiting;
  }
}
