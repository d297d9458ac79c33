import { bar, DURATION, LANDING } from './beats';

const RATE = 48_000;
const FADE_IN_S = 2;
const FADE_OUT_S = 1.5;
const LOUDNESS = 1.4;
const LOW_D_HZ = 73.416;

/**
 * Chords in semitones above the low D, with the bass first. There is one for each bar, and the last one
 * accompanies the finished logo.
 */
const CHORDS: readonly (readonly [number, ...number[]])[] = [
  [0, 12, 19, 26, 28],
  [0, 12, 19, 24, 28],
  [-3, 9, 16, 24, 31],
  [-7, 12, 21, 28, 31],
  [-5, 7, 14, 24, 26],
  [0, 12, 19, 24, 28],
  [-3, 9, 16, 24, 31],
  [-7, 12, 21, 28, 31],
  [2, 9, 17, 24, 28],
  [-7, 12, 21, 24, 28],
  [-3, 9, 16, 24, 28],
  [-7, 12, 21, 28, 31],
  [-5, 7, 14, 24, 26],
  [0, 12, 19, 28, 31],
];
/** Notes for the landing legs: one for each frame of the hall, and the last one for the logo. */
const LANDINGS = [19, 21, 24, 26, 28, 31, 33, 36, 40];

/** Strength of each overtone, for three instruments. */
const FELT = [0, 1, 0.42, 0.2, 0.09, 0.05, 0.02];
const STRINGS = [0, 1, 0.3, 0.16, 0.08, 0.06, 0.04, 0.02];
const WOOD = [0, 1, 0, 0, 0.22, 0, 0, 0, 0, 0.05];

interface Note {
  readonly at: number;
  readonly tone: number;
  readonly loud: number;
  readonly voice: readonly number[];
  /** Time in seconds until the note reaches its full volume, and then until it has decayed to a third. */
  readonly rise: number;
  readonly fall: number;
  /** Time at which the note is released. */
  readonly until?: number;
}

function pads(): Note[] {
  return CHORDS.flatMap(([bass, ...upper], i) => {
    const at = i === 0 ? 0 : bar(i) - 0.25;
    const until = i === CHORDS.length - 1 ? DURATION : bar(i + 1);
    const swell = 0.5 + 0.5 * Math.sin((Math.PI * i) / (CHORDS.length - 1));
    const chord = upper.flatMap((tone) =>
      [-0.06, 0.05].map(
        (off): Note => ({
          at,
          tone: tone + off,
          loud: 0.028 * swell,
          voice: STRINGS,
          rise: 1.1,
          fall: 9,
          until,
        }),
      ),
    );
    const low = { at, tone: bass, loud: i < 4 ? 0.05 : 0.12, voice: [0, 1, 0.25], rise: 0.5, fall: 5, until };
    return [...chord, low];
  });
}

/**
 * Returns the piano notes: few while the plan is drawn, twice as many while the hall is built, and none
 * during the last chords.
 */
function piano(): Note[] {
  return CHORDS.slice(0, 12).flatMap(([, ...upper], i) => {
    const perBar = i >= 4 && i < 9 ? 8 : 4;
    return Array.from({ length: perBar }, (_, step): Note => {
      const beat = (step * 4) / perBar;
      const pick = [0, 2, 1, 3, 2, 1, 3, 2][(step * 8) / perBar] ?? 0;
      const loud = (step === 0 ? 0.13 : 0.075) + ((step * 5 + i * 3) % 4) * 0.009;
      return { at: bar(i, beat), tone: (upper[pick] ?? 0) + 12, loud, voice: FELT, rise: 0.006, fall: 0.9 };
    });
  });
}

function landings(): Note[] {
  const wood = { voice: WOOD, rise: 0.002, fall: 0.22 };
  return [
    ...LANDINGS.map((tone, i) => ({ at: bar(5, i), tone: tone + 12, loud: 0.16, ...wood })),
    ...[0, 12, 31, 36, 40].map(
      (tone, i): Note => ({
        at: LANDING + i * 0.012,
        tone,
        loud: 0.16 - i * 0.02,
        voice: FELT,
        rise: 0.005,
        fall: 1.6,
      }),
    ),
    { at: LANDING, tone: 24, loud: 0.2, ...wood },
  ];
}

/** Generates the music of the film. The result is always identical. */
export function renderScore(): Promise<AudioBuffer> {
  const studio = new OfflineAudioContext(2, Math.round(DURATION * RATE), RATE);
  const master = studio.createGain();
  master.gain.setValueAtTime(0, 0);
  master.gain.linearRampToValueAtTime(LOUDNESS, FADE_IN_S);
  master.gain.setValueAtTime(LOUDNESS, DURATION - FADE_OUT_S);
  master.gain.linearRampToValueAtTime(0, DURATION);
  master.connect(studio.destination);

  const room = studio.createConvolver();
  room.buffer = echoOf(studio, 3.4);
  const wet = studio.createGain();
  wet.gain.value = 0.5;
  room.connect(wet).connect(master);

  for (const note of [...pads(), ...piano(), ...landings()]) {
    const { at, tone, loud, voice, rise, fall, until } = note;
    const source = studio.createOscillator();
    source.setPeriodicWave(waveOf(studio, voice));
    source.frequency.value = LOW_D_HZ * 2 ** (tone / 12);
    const strength = studio.createGain();
    strength.gain.setValueAtTime(0, at);
    strength.gain.linearRampToValueAtTime(loud, at + rise);
    strength.gain.setTargetAtTime(0, at + rise, fall);
    if (until !== undefined) strength.gain.setTargetAtTime(0, until, 0.5);
    const place = studio.createStereoPanner();
    place.pan.value = Math.max(-0.6, Math.min(0.6, (tone - 24) / 40));
    // A piano with felt hammers only sounds bright for a moment.
    const felt = studio.createBiquadFilter();
    felt.frequency.setValueAtTime(voice === FELT ? 3600 : 2200, at);
    if (voice === FELT) felt.frequency.setTargetAtTime(700, at, 0.35);
    source.connect(felt).connect(strength).connect(place);
    place.connect(master);
    place.connect(room);
    source.start(at);
    source.stop(Math.min(DURATION, (until ?? at) + fall * 7));
  }
  return studio.startRendering();
}

const waveOf = (studio: BaseAudioContext, overtones: readonly number[]) =>
  studio.createPeriodicWave(new Float32Array(overtones.length), Float32Array.from(overtones));

/** Returns the reverberation of a hall: noise that fades out and becomes duller. */
function echoOf(studio: BaseAudioContext, seconds: number): AudioBuffer {
  const echo = studio.createBuffer(2, seconds * RATE, RATE);
  let seed = 7;
  for (const channel of [0, 1]) {
    const samples = echo.getChannelData(channel);
    let dull = 0;
    for (let i = 0; i < samples.length; i += 1) {
      seed = (seed * 1_103_515_245 + 12_345) % 2_147_483_648;
      const part = i / samples.length;
      dull += (seed / 1_073_741_824 - 1 - dull) * (0.5 - 0.42 * part);
      samples[i] = dull * (1 - part) * Math.exp(-4.5 * part);
    }
  }
  return echo;
}
