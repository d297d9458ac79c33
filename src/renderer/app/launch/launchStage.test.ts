import { expect, test } from 'vitest';
import { LAUNCH_START, launchAfter } from './launchStage';

test('the launch follows the sign-in into the app, and leaves it with the sign-out', () => {
  let launch = LAUNCH_START;
  const stages = (
    [
      ['signed_out', null],
      ['verify', null],
      ['needs_profile', 'u1'],
      ['signed_in', null],
      ['signed_in', 'u1'],
      ['signed_out', null],
    ] as const
  ).map(([status, userId]) => {
    launch = launchAfter(launch, status, userId);
    expect(launchAfter(launch, status, userId)).toBe(launch);
    return launch.stage === 'app' ? 'app' : launch.screen;
  });
  expect(stages).toEqual(['login', 'verify', 'profile', null, 'app', 'login']);
});
