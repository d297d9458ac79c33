import {
  CAMERA_PRESETS,
  LOOK_LIMITS,
  LOOK_SIDES,
  LOOK_STYLES,
  LOOK_VIEWS,
  type LookShot,
  type ShotSection,
} from './look';

type Schema = Readonly<Record<string, unknown>>;

/** Description of a tool for the language model. */
export interface ToolDescription {
  readonly description: string;
  readonly parameters: {
    readonly type: 'object';
    readonly properties: Readonly<Record<string, Schema>>;
    readonly required: readonly string[];
  };
}

export const text = (description: string): Schema => ({ type: 'string', description });
const whole = (description: string): Schema => ({ type: 'integer', description });
export const listed = (items: Schema, more: Schema = {}): Schema => ({ type: 'array', items, ...more });
const oneOf = (choices: readonly string[]): Schema => ({ type: 'string', enum: choices });

export function objectSchema<Name extends string>(
  properties: Readonly<Record<Name, Schema>>,
  ...required: readonly NoInfer<Name>[]
) {
  return { type: 'object', properties, required } as const;
}

const point = listed({ type: 'number' });

const model = text('Path of the model, its file name or a part of it; required if there are several models');

const shot = objectSchema({
  view: oneOf(LOOK_VIEWS),
  camera: {
    anyOf: [
      oneOf(Object.keys(CAMERA_PRESETS)),
      objectSchema({ position: point, look_at: point }, 'position', 'look_at'),
    ],
    description: 'A position lets you look around inside a room',
  },
  side: oneOf(LOOK_SIDES),
  level: text('Name or position of a storey'),
  cut_height: {
    type: 'number',
    description: `Height in metres above the floor at which a plan is cut, ${LOOK_LIMITS.defaultCutHeight} by default. High windows need more`,
  },
  drawing: text('Name or position of a drawing or page'),
  section: objectSchema({
    x: { type: 'number' },
    y: { type: 'number' },
    look: oneOf(LOOK_SIDES),
  } satisfies Partial<Record<keyof ShotSection, Schema>>),
  focus: listed(text('Id of an element to focus on')),
  show_only: listed(text('Id')),
  hide: listed(text('Id')),
  zoom: { type: 'number', description: 'Magnification, such as 4 for the title block of a sheet' },
  center: listed(
    { type: 'number' },
    {
      description:
        'x and y of the point to zoom to, in the units of the frame that is returned with each image. On PDF pages, these are fractions from the top left, such as [0.9, 0.9]',
    },
  ),
  style: oneOf(LOOK_STYLES),
  labels: { type: 'boolean', description: 'Numbered tags' },
} satisfies Partial<Record<keyof LookShot, Schema>>);

/**
 * Core tools that the local agent's language model may call without the user's consent, because they change
 * nothing. Only arguments that are worth their tokens are described. An argument for a file or folder must be
 * called `path` or `root`, because these are checked for secrets, which the model reads only if the user
 * agrees.
 */
export const LOOKING_TOOLS = {
  list_dir: {
    description:
      'List a folder, or find files by name, with the size and the date of the last change, newest first. Hidden files, links and folders such as node_modules are left out.',
    parameters: objectSchema(
      {
        path: text('Folder'),
        depth: whole('Levels, 1 to 10'),
        name: text('Lists only files whose names begin with this, from all levels'),
      },
      'path',
    ),
  },
  read_file: {
    description:
      'Read lines of a text file. It can’t read Word, Excel, PDF or CAD files; look_at_model shows PDFs.',
    parameters: objectSchema(
      {
        path: text('File'),
        offset: whole('Number of lines to skip'),
        limit: whole('Number of lines, 2000 by default'),
      },
      'path',
    ),
  },
  search_files: {
    description:
      'Find lines of text files by a regular expression, ignoring case. Word, Excel, PDF and CAD files can’t be searched: files_left_out counts them. What list_dir leaves out isn’t searched either. IFC files up to 5 MB are text: “= *IFCSPACE\\(” finds the rooms. files_in_cloud counts files that are not on this computer; tell the user. Files above 5 MB aren’t searched: files_too_large names them. Search them with a command, or tell the user.',
    parameters: objectSchema(
      { root: text('Folder'), pattern: text('Regular expression'), glob: text('Such as *.csv') },
      'root',
      'pattern',
    ),
  },
  view_image: {
    description: 'Look at an image.',
    parameters: objectSchema(
      {
        path: text('File'),
        page: whole('Page of a scanned TIFF'),
        region: listed(
          { type: 'number' },
          { description: 'x, y, width and height in pixels of the upright image, to read small texts' },
        ),
      },
      'path',
    ),
  },
  look_at_model: {
    description:
      'Look at images of a model or drawing (IFC, Archicad, Revit, Rhino, PDF…). Also counts the elements of each type; use this for IFC files.',
    parameters: objectSchema(
      { model: text('File'), shots: listed(shot, { maxItems: LOOK_LIMITS.maxShots }) },
      'model',
    ),
  },
  model_index_status: {
    description:
      'List the indexed CAD models and the tables for model_query. One name may stand for several keys: an Archicad window has three called “Height”. Choose by grp or key.',
    parameters: objectSchema({}),
  },
  model_query: {
    description: 'Query the index of a CAD model with one SQLite SELECT statement.',
    parameters: objectSchema(
      {
        model,
        sql: text('SELECT or WITH'),
        params: listed({}),
        limit: whole('Rows, 200 by default, at most 2000'),
      },
      'sql',
    ),
  },
  model_get: {
    description: 'Get everything that the index contains about some elements.',
    parameters: objectSchema({ model, ids: listed(text('native_id')) }, 'ids'),
  },
} satisfies Readonly<Record<string, ToolDescription>>;

export type LookingTool = keyof typeof LOOKING_TOOLS;

export type ToldArgument<Name extends LookingTool> =
  keyof (typeof LOOKING_TOOLS)[Name]['parameters']['properties'];
