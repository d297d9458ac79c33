import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

const WINDOWS_GUI = 2;
/** Language and character set of the texts in the program. */
const TEXTS = { lang: 1033, codepage: 1200 };

/**
 * Returns Node's program for Windows with Dolva's icon and names, which the task manager, virus scanners and the
 * question for an administrator's consent show. Node's signature is left out, because it no longer fits. `packages` is
 * the folder with the npm package that edits such programs.
 */
export async function dressForWindows(program, icon, version, packages) {
  const editor = pathToFileURL(join(packages, 'resedit/dist/index.js'));
  const { Data, NtExecutable, NtExecutableResource, Resource } = await import(editor);
  const executable = NtExecutable.from(program, { ignoreCert: true });
  // Windows would open a terminal beside a program that is made for one.
  executable.newHeader.optionalHeader.subsystem = WINDOWS_GUI;

  const resources = NtExecutableResource.from(executable);
  const { icons } = Data.IconFile.from(icon);
  const pictures = icons.map(({ data }) => data);
  Resource.IconGroupEntry.replaceIconsForResource(resources.entries, 1, TEXTS.lang, pictures);
  const [about] = Resource.VersionInfo.fromEntries(resources.entries);
  about.setFileVersion(version, TEXTS.lang);
  about.setProductVersion(version, TEXTS.lang);
  about.removeStringValue(TEXTS, 'CompanyName');
  const names = { ProductName: 'Dolva', FileDescription: 'Dolva', InternalName: 'Dolva' };
  about.setStringValues(TEXTS, { ...names, OriginalFilename: 'Dolva.exe' });
  about.outputToResourceEntries(resources.entries);
  resources.outputResource(executable);
  return Buffer.from(executable.generate());
}
