import { Owner, type Stop } from '../../../../shared/lifecycle';
import { followLevels } from './followLevels';

export interface Recording {
  readonly startedAt: number;
  /** Levels from 0 to 1, the latest last. The array grows until the recording stops. */
  readonly levels: readonly number[];
  /** Closes the microphone and returns the recorded audio. */
  stop(): Promise<Blob>;
  /** Closes the microphone and discards the recording. */
  readonly end: Stop;
}

const FORMATS = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4'];

export async function openRecording(): Promise<Recording> {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: { echoCancellation: true, noiseSuppression: true },
  });
  const owner = new Owner('voice recording');
  owner.own(() => {
    for (const track of stream.getTracks()) track.stop();
  });
  try {
    return record(stream, owner);
  } catch (error) {
    owner.end();
    throw error;
  }
}

function record(stream: MediaStream, owner: Owner): Recording {
  const chunks: Blob[] = [];
  const recorder = new MediaRecorder(stream, {
    mimeType: FORMATS.find((format) => MediaRecorder.isTypeSupported(format)),
  });
  recorder.ondataavailable = ({ data }) => chunks.push(data);
  const meter = followLevels(stream);
  owner.own(meter.end);
  recorder.start();
  return {
    startedAt: Date.now(),
    levels: meter.levels,
    async stop() {
      meter.end();
      // The recorder has already stopped if the microphone was unplugged.
      if (recorder.state !== 'inactive') {
        await new Promise((stopped) => {
          recorder.onstop = stopped;
          recorder.stop();
        });
      }
      owner.end();
      const [type = ''] = recorder.mimeType.split(';');
      return new Blob(chunks, { type: type || 'audio/webm' });
    },
    end: owner.end,
  };
}
