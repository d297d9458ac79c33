import { expect, test } from 'vitest';
import {
  ARCHICAD_PLUGIN_FEATURES,
  type ArchicadPluginFeature,
  addonProblemText,
  archicadPluginSupports,
  classifyArchicadPlugin,
  compareAddOnVersions,
} from './plugin';

const FEATURES = Object.keys(ARCHICAD_PLUGIN_FEATURES) as ArchicadPluginFeature[];

test.each([
  ['1.7.4-dolva.2', 0],
  [' 1.7.4-dolva.3 ', 3],
  ['1.7.4-dolva.10', 9],
  ['1.7.5-dolva.1', 9],
  ['1.9.0', 0],
  ['v1.7.4-dolva.8', 0],
  ['', 0],
])('the add-on version "%s" supports %i features', (version, count) => {
  expect(FEATURES.filter((feature) => archicadPluginSupports(version, feature))).toHaveLength(count);
});

test('versions are ordered by their numbers, then by their build', () => {
  const ordered = ['1.7', '1.7.4', '1.7.4-dolva.0', '1.7.4-dolva.12', '1.10.0', '2.0.0-dolva.1'];
  expect([...ordered].reverse().sort(compareAddOnVersions)).toEqual(ordered);
  expect(compareAddOnVersions('1.7', 'v1')).toBe(0);
});

test.each([
  ['1.7.3', 'tapir', /^This Archicad runs a different Archicad plugin \(1\.7\.3\)\. Live editing/],
  ['unknown', 'tapir', /different Archicad plugin/],
  [
    '1.7.4-dolva.7',
    'dolva',
    /^This Archicad runs Dolva's Archicad plugin 1\.7\.4-dolva\.7; 1\.7\.4-dolva\.8 is/,
  ],
  ['1.7.4-dolva.8', 'dolva', null],
  ['1.8.0-dolva.1', 'dolva', null],
])('classifies the add-on version %s and explains its problem', (version, kind, problem) => {
  const addon = classifyArchicadPlugin(version);
  expect(addon).toEqual({ version, kind, ok: problem === null });
  if (problem) expect(addonProblemText(addon)).toMatch(problem);
  else expect(addonProblemText(addon)).toBeNull();
});
