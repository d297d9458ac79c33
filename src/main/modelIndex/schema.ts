/**
 * Schema of an index file, which belongs to a single model. `entities` has a row for each element, type,
 * level, layer and so on, and the tables below refer to its `eid`. References between entities use native
 * ids, the program's own ids. Ids of elements have no colon; ids of catalogue entries have a prefix and a
 * colon. There are no foreign keys or triggers, so the code that writes must keep all tables consistent.
 */
const VERSION_1 = `
CREATE TABLE meta (key TEXT PRIMARY KEY, value TEXT) WITHOUT ROWID;

CREATE TABLE entities (
  eid INTEGER PRIMARY KEY,
  native_id TEXT NOT NULL UNIQUE,
  unique_id TEXT,
  ifc_guid TEXT,
  kind TEXT NOT NULL,
  category TEXT,
  class TEXT,
  name TEXT,
  type_ref TEXT,
  level_ref TEXT,
  parent_ref TEXT,
  owner_view_ref TEXT,
  group_ref TEXT,
  phase_created_ref TEXT,
  phase_demolished_ref TEXT,
  workset_ref TEXT,
  design_option_ref TEXT,
  flags INTEGER NOT NULL DEFAULT 0,
  extra TEXT,
  version TEXT,
  domain TEXT NOT NULL,
  seq INTEGER NOT NULL
);
CREATE INDEX entities_kind ON entities (kind, category);
CREATE INDEX entities_category ON entities (category);
CREATE INDEX entities_type ON entities (type_ref);
CREATE INDEX entities_level ON entities (level_ref);
CREATE INDEX entities_parent ON entities (parent_ref);
CREATE INDEX entities_owner_view ON entities (owner_view_ref);
CREATE INDEX entities_unique ON entities (unique_id);
CREATE INDEX entities_ifc ON entities (ifc_guid);
CREATE INDEX entities_seq ON entities (seq);

CREATE TABLE prop_keys (
  kid INTEGER PRIMARY KEY,
  key TEXT NOT NULL UNIQUE,
  name TEXT,
  grp TEXT,
  spec TEXT,
  unit TEXT,
  storage TEXT,
  shared INTEGER NOT NULL DEFAULT 0,
  project INTEGER NOT NULL DEFAULT 0,
  extra TEXT
);
CREATE INDEX prop_keys_name ON prop_keys (name);

CREATE TABLE props (
  eid INTEGER NOT NULL,
  kid INTEGER NOT NULL,
  num REAL,
  text TEXT,
  ref TEXT,
  ro INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (eid, kid)
) WITHOUT ROWID;
CREATE INDEX props_num ON props (kid, num);
CREATE INDEX props_text ON props (kid, text);
CREATE INDEX props_ref ON props (ref) WHERE ref IS NOT NULL;

CREATE TABLE geometry (
  eid INTEGER PRIMARY KEY,
  minx REAL, miny REAL, minz REAL, maxx REAL, maxy REAL, maxz REAL,
  loc_kind TEXT,
  loc TEXT,
  rotation REAL,
  length REAL,
  area REAL,
  volume REAL,
  elevation REAL
);
CREATE VIRTUAL TABLE bbox_rtree USING rtree (eid, minx, maxx, miny, maxy, minz, maxz);

CREATE TABLE shapes (
  eid INTEGER NOT NULL,
  domain TEXT NOT NULL,
  role TEXT NOT NULL,
  loop INTEGER NOT NULL,
  points TEXT NOT NULL,
  edges TEXT,
  PRIMARY KEY (eid, domain, role, loop)
) WITHOUT ROWID;

CREATE TABLE ports (
  eid INTEGER NOT NULL,
  port TEXT NOT NULL,
  domain TEXT,
  shape TEXT,
  w REAL, h REAL, d REAL,
  ox REAL, oy REAL, oz REAL,
  dx REAL, dy REAL, dz REAL,
  flow TEXT,
  system TEXT,
  connected INTEGER,
  extra TEXT,
  PRIMARY KEY (eid, port)
) WITHOUT ROWID;
CREATE INDEX ports_open ON ports (connected, domain);

CREATE TABLE port_links (
  eid INTEGER NOT NULL,
  port TEXT NOT NULL,
  other_ref TEXT NOT NULL,
  other_port TEXT NOT NULL,
  PRIMARY KEY (eid, port, other_ref, other_port)
) WITHOUT ROWID;
CREATE INDEX port_links_other ON port_links (other_ref);

CREATE TABLE relations (
  from_eid INTEGER NOT NULL,
  rel TEXT NOT NULL,
  to_ref TEXT NOT NULL,
  domain TEXT NOT NULL,
  data TEXT
);
CREATE INDEX relations_from ON relations (from_eid, rel);
CREATE INDEX relations_to ON relations (to_ref, rel);

CREATE TABLE materials (
  eid INTEGER NOT NULL,
  material_ref TEXT NOT NULL,
  area REAL,
  volume REAL,
  PRIMARY KEY (eid, material_ref)
) WITHOUT ROWID;
CREATE INDEX materials_material ON materials (material_ref);

CREATE TABLE layers (
  eid INTEGER NOT NULL,
  idx INTEGER NOT NULL,
  function TEXT,
  material_ref TEXT,
  width REAL,
  PRIMARY KEY (eid, idx)
) WITHOUT ROWID;

CREATE TABLE cells (
  eid INTEGER NOT NULL,
  section TEXT NOT NULL,
  row INTEGER NOT NULL,
  col INTEGER NOT NULL,
  text TEXT NOT NULL,
  PRIMARY KEY (eid, section, row, col)
) WITHOUT ROWID;

CREATE TABLE issues (
  iid INTEGER PRIMARY KEY,
  domain TEXT NOT NULL,
  key TEXT NOT NULL,
  severity TEXT,
  text TEXT NOT NULL
);
CREATE INDEX issues_key ON issues (key);

CREATE TABLE issue_refs (
  iid INTEGER NOT NULL,
  ref TEXT NOT NULL,
  extra INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (iid, ref)
) WITHOUT ROWID;
CREATE INDEX issue_refs_ref ON issue_refs (ref);

CREATE TABLE changes (
  seq INTEGER PRIMARY KEY,
  revision TEXT,
  at TEXT NOT NULL,
  source TEXT NOT NULL,
  added INTEGER NOT NULL DEFAULT 0,
  modified INTEGER NOT NULL DEFAULT 0,
  deleted INTEGER NOT NULL DEFAULT 0,
  ids TEXT
);

CREATE VIRTUAL TABLE search USING fts5 (name, body, tokenize = "unicode61 remove_diacritics 2");
`;

/** Empties the index, so that the model is read again. */
const EMPTY = [
  'meta',
  'entities',
  'prop_keys',
  'props',
  'geometry',
  'bbox_rtree',
  'shapes',
  'ports',
  'port_links',
  'relations',
  'materials',
  'layers',
  'cells',
  'issues',
  'issue_refs',
  'changes',
  'search',
]
  .map((table) => `DELETE FROM ${table};`)
  .join('\n');

/** Stored as SQLite's `user_version`. */
export const MODEL_INDEX_SCHEMA_VERSION = 4;

/**
 * Migrations to each version. The first one starts from an empty file. Version 2 added the materials of elements
 * with a single material, many properties, and the numbers in user texts. Version 3 added library parts and the
 * faces of walls. Version 4 corrected the faces of walls with complex profiles, and areas that are unknown.
 */
export const MIGRATIONS: readonly string[] = [VERSION_1, EMPTY, EMPTY, EMPTY];

if (MIGRATIONS.length !== MODEL_INDEX_SCHEMA_VERSION) {
  throw new Error('model index: MIGRATIONS and MODEL_INDEX_SCHEMA_VERSION disagree');
}

/** Keys of the `meta` table. All values are JSON. */
export const INDEX_META_KEYS = {
  schemaVersion: 'schema_version',
  app: 'app',
  adapterVersion: 'adapter_version',
  path: 'path',
  size: 'file_size',
  mtimeMs: 'file_mtime_ms',
  serial: 'document_serial',
  revision: 'revision',
  counter: 'revision_counter',
  session: 'revision_session',
  seq: 'seq',
  build: 'build',
  coverage: 'coverage',
  usable: 'usable',
  complete: 'complete',
  builtAt: 'built_at',
  units: 'units',
  docVersion: 'doc_version',
  dirty: 'dirty',
} as const;

/** Stages of a build, in order. Each owns some of the rows. */
export const INDEX_DOMAINS = [
  'document',
  'catalog',
  'types',
  'elements',
  'spatial',
  'mep',
  'relations',
  'views',
  'health',
  'links',
] as const;

export type IndexDomain = (typeof INDEX_DOMAINS)[number];

export type SubjectTable =
  'shapes' | 'ports' | 'port_links' | 'relations' | 'materials' | 'layers' | 'cells' | 'issues';

/** Tables in which a batch of a domain replaces the rows of its subjects. */
export const DOMAIN_TABLES: Readonly<Record<IndexDomain, readonly SubjectTable[]>> = {
  document: ['relations'],
  catalog: ['relations'],
  types: ['layers', 'materials'],
  elements: ['shapes', 'materials', 'relations'],
  spatial: ['shapes', 'relations'],
  mep: ['ports', 'port_links', 'relations'],
  relations: ['relations'],
  views: ['cells', 'relations'],
  health: ['issues'],
  links: ['relations'],
};

/** Programs whose models can be indexed. */
export type IndexApp = 'revit' | 'archicad' | 'rhino';

export const APP_LABELS: Readonly<Record<string, string>> = {
  revit: 'Revit',
  archicad: 'Archicad',
  civil3d: 'Civil 3D',
  navisworks: 'Navisworks',
  ifc: 'the IFC reader',
  rhino: 'Rhino',
};

export type IndexPlugin = 'archicad' | 'revit';

/** Plugins that programs need before their models can be read. */
export const APP_PLUGINS: Readonly<Partial<Record<IndexApp, IndexPlugin>>> = {
  archicad: 'archicad',
  revit: 'revit',
};
