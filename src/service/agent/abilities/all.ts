import type { Ability } from './ability';
import { askModel } from './askModel';
import { askUser } from './askUser';
import { changeText } from './changeText';
import { findText } from './findText';
import { listFolder } from './listFolder';
import { lookAtModel } from './lookAtModel';
import { readFile } from './readFile';
import { runCommand } from './runCommand';
import { writeFile } from './writeFile';

/** Ordered by precedence: the first ability that understands a request carries it out. */
const working: readonly Ability[] = [
  askModel,
  lookAtModel,
  listFolder,
  findText,
  readFile,
  runCommand,
  writeFile,
  changeText,
];

export const abilities: readonly Ability[] = [...working, askUser(working)];
