import { IMAGE_TYPES } from '../../shared/imageTypes';

/** Keyed by extension, in lower case and without the dot. */
const MIME_TYPES: Readonly<Record<string, string>> = {
  ...Object.fromEntries(IMAGE_TYPES),
  svg: 'image/svg+xml',
  pdf: 'application/pdf',
  txt: 'text/plain',
  md: 'text/markdown',
  csv: 'text/csv',
  json: 'application/json',
  xml: 'application/xml',
  html: 'text/html',
  htm: 'text/html',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  ifc: 'application/x-step',
  dxf: 'image/vnd.dxf',
  dwg: 'image/vnd.dwg',
  py: 'text/x-python',
  js: 'text/javascript',
  ts: 'text/typescript',
  zip: 'application/zip',
};

export function mimeTypeOf(ext: string): string | null {
  return Object.hasOwn(MIME_TYPES, ext) ? (MIME_TYPES[ext] ?? null) : null;
}
