import { expect, test } from 'vitest';
import type { AuthStatus } from '../auth/AuthStore';
import {
  holdsFilm,
  LAUNCH_START,
  type Launch,
  type LaunchEvent,
  launchAfter,
  shellStageOf,
} from './launchStage';

type SignIn = Extract<LaunchEvent, { kind: 'sign-in' }>;

const signIn = (status: AuthStatus, conditions: Partial<SignIn> = {}): SignIn => ({
  kind: 'sign-in',
  status,
  userId: status === 'signed_in' || status === 'needs_profile' ? 'u1' : null,
  film: 'offered',
  reducedMotion: false,
  ...conditions,
});

const EVENTS = {
  loading: signIn('loading'),
  'signed out': signIn('signed_out'),
  'code asked': signIn('verify'),
  'name asked': signIn('needs_profile'),
  'signed in': signIn('signed_in'),
  'signed in, no film': signIn('signed_in', { film: 'off' }),
  'signed in, broken film': signIn('signed_in', { film: 'broken' }),
  'signed in, reduced motion': signIn('signed_in', { reducedMotion: true }),
  left: { kind: 'left' },
  'film ended': { kind: 'film-finished', reason: 'ended' },
  'film skipped': { kind: 'film-finished', reason: 'skipped' },
  covered: { kind: 'covered' },
  landed: { kind: 'landed' },
  done: { kind: 'done' },
} as const satisfies Record<string, LaunchEvent>;

function shownBy(launch: Launch): string {
  const film = holdsFilm(launch) ? ' with film' : '';
  switch (launch.stage) {
    case 'auth':
      return `auth ${launch.screen}`;
    case 'leaving':
      return `leaving by ${launch.by}${film}`;
    case 'handoff':
      return `handoff${film}, shell ${shellStageOf(launch)}`;
    default:
      return launch.stage;
  }
}

/** Events, each with what the window shows after it. */
type Steps = readonly (readonly [keyof typeof EVENTS, string])[];

test.each<[string, Steps]>([
  [
    'signing in with a code leads through the film to the start page',
    [
      ['loading', 'auth null'],
      ['signed out', 'auth login'],
      ['code asked', 'auth verify'],
      ['signed in', 'leaving by slide with film'],
      ['signed in', 'leaving by slide with film'],
      ['left', 'film'],
      ['film ended', 'handoff with film, shell entering'],
      ['covered', 'handoff, shell entering'],
      ['landed', 'handoff, shell reveal'],
      ['done', 'app'],
      ['signed out', 'auth login'],
    ],
  ],
  [
    'an existing session with a skipped film',
    [
      ['signed in', 'leaving by veil with film'],
      ['left', 'film'],
      ['film skipped', 'handoff, shell entering'],
    ],
  ],
  [
    'a film that is skipped while the form still slides up',
    [
      ['name asked', 'auth profile'],
      ['signed in', 'leaving by slide with film'],
      ['film skipped', 'leaving by slide with film'],
      ['left', 'handoff, shell entering'],
    ],
  ],
  [
    'reduced motion',
    [
      ['name asked', 'auth profile'],
      ['signed in, reduced motion', 'leaving by veil'],
      ['left', 'handoff, shell entering'],
    ],
  ],
  ['a window without the film', [['signed in, no film', 'app']]],
  ['an existing session with a film that can’t be played', [['signed in, broken film', 'app']]],
  [
    'a sign-in with a film that can’t be played',
    [
      ['code asked', 'auth verify'],
      ['signed in, broken film', 'leaving by slide with film'],
    ],
  ],
  [
    'a sign-out during the film, after which late events are ignored',
    [
      ['signed in', 'leaving by veil with film'],
      ['left', 'film'],
      ['signed out', 'auth login'],
      ['film ended', 'auth login'],
      ['landed', 'auth login'],
      ['done', 'auth login'],
    ],
  ],
])('%s', (_name, steps) => {
  let launch = LAUNCH_START;
  const shown = steps.map(([event]) => {
    launch = launchAfter(launch, EVENTS[event]);
    return shownBy(launch);
  });
  expect(shown).toEqual(steps.map(([, expected]) => expected));
});
