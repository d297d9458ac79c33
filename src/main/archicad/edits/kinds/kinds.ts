import { creation } from './creation';
import { definitions } from './definitions';
import { designOptions } from './designOptions';
import { geometry } from './geometry';
import { navigator } from './navigator';
import type { OperationKinds } from './operationKind';
import { project } from './project';
import { relations } from './relations';
import { settings } from './settings';
import { stories } from './stories';
import { transforms } from './transforms';
import { trims } from './trims';
import { worksheets } from './worksheets';

/** All operations that an edit can consist of. */
export const operationKinds: OperationKinds = {
  ...transforms,
  ...geometry,
  ...creation,
  ...settings,
  ...relations,
  ...trims,
  ...project,
  ...stories,
  ...definitions,
  ...designOptions,
  ...navigator,
  ...worksheets,
};
