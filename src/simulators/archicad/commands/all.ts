import { recordOf, textOf } from '../values';
import { attributeEdits, attributeReads, officialAttributeReads } from './attributes';
import { classificationCommands, officialClassificationReads } from './classifications';
import type { Commands } from './command';
import { creation } from './creation';
import { designOptionCommands } from './designOptions';
import { drawingReads } from './drawings';
import { elementReads, officialElementReads } from './elements';
import { favorites } from './favorites';
import { geometryEdits } from './geometry';
import { libraryCommands } from './library';
import { modelCommands } from './model';
import { navigator, officialNavigator } from './navigator';
import { neighbourReads } from './neighbours';
import { officialProjectCommands, projectCommands } from './project';
import { projectSettings } from './projectSettings';
import { officialPropertyReads, propertyCommands } from './properties';
import { relations } from './relations';
import { settings } from './settings';
import { tracking } from './tracking';
import { transforms } from './transforms';
import { viewCommands } from './views';
import { windowCommands } from './window';

/**
 * Combines the commands of all subjects. Throws if two commands have the same name, since one of them would
 * be lost.
 */
function joined(...subjects: readonly Commands[]): ReadonlyMap<string, Commands[string]> {
  const all = new Map<string, Commands[string]>();
  for (const [name, command] of subjects.flatMap((subject) => Object.entries(subject))) {
    if (all.has(name)) throw new Error(`two commands are called ${name}`);
    all.set(name, command);
  }
  return all;
}

/** Commands of the add-on. */
export const addOnCommands = joined(
  projectCommands,
  elementReads,
  drawingReads,
  attributeReads,
  windowCommands,
  tracking,
  transforms,
  geometryEdits,
  creation,
  settings,
  favorites,
  relations,
  neighbourReads,
  viewCommands,
  navigator,
  modelCommands,
  libraryCommands,
  attributeEdits,
  propertyCommands,
  classificationCommands,
  designOptionCommands,
  projectSettings,
);

/** Commands of Archicad itself. */
export const officialCommands = joined(
  officialProjectCommands,
  officialElementReads,
  officialAttributeReads,
  officialNavigator,
  officialPropertyReads,
  officialClassificationReads,
  {
    IsAddOnCommandAvailable: (_archicad, { addOnCommandId }) => ({
      available: addOnCommands.has(textOf(recordOf(addOnCommandId).commandName)),
    }),
  },
);
