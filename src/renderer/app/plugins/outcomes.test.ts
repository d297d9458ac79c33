import { toast } from 'sonner';
import { expect, test } from 'vitest';
import type { ArchicadAddonStatus, RevitPluginStatus, RhinoPluginStatus } from '../../../shared/records/cad';
import {
  defaultArchicadPluginStatus,
  defaultRevitPluginStatus,
  defaultRhinoPluginStatus,
} from './defaultStatuses';
import { notifyArchicadPlugin, notifyRevitPlugin, notifyRhinoPlugin } from './outcomes';

const copies = [26, 27, 28].map((archicad) => ({
  archicad,
  libraryPath: '',
  addOnPath: '',
  listedIn: null,
  listWaiting: archicad !== 27,
}));
const archicad = (more: Partial<ArchicadAddonStatus>) => () =>
  notifyArchicadPlugin({ ...defaultArchicadPluginStatus, enabled: true, copies, ...more });
const revit = (more: Partial<RevitPluginStatus>) => () =>
  notifyRevitPlugin({ ...defaultRevitPluginStatus, enabled: true, restartRequired: true, ...more });
const rhino = (more: Partial<RhinoPluginStatus>) => () =>
  notifyRhinoPlugin({ ...defaultRhinoPluginStatus, enabled: true, restartRequired: true, ...more });

test.each([
  [archicad({ error: 'No room.', shapely: { version: null, error: 'No Shapely.' } }), ['No room.']],
  [archicad({ shapely: { version: null, error: 'No Shapely.' }, enabled: false }), ['No Shapely.']],
  [archicad({}), [/^Quit Archicad 26 and Archicad 28, then start it again/]],
  [revit({ error: 'Half done.' }), ['Half done.', /^Restart Revit/]],
  [revit({ enabled: false, error: 'No pyRevit.' }), ['No pyRevit.']],
  [rhino({ error: 'No Rhino.' }), ['No Rhino.']],
  [rhino({}), [/^Restart Rhino/]],
  [rhino({ enabled: false }), []],
])('shows what a plugin still needs after it was turned on or off (%#)', (tell, expected) => {
  const before = toast.getToasts().length;
  tell();
  const titles = toast
    .getToasts()
    .slice(before)
    .map((shown) => 'title' in shown && shown.title);
  expect(titles).toEqual(expected.map((text) => expect.stringMatching(text)));
});
