import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

const WINDOWS_GUI = 2;
/** Language and character encoding of the texts in the program. */
const TEXTS = { lang: 1033, codepage: 1200 };

/**
 * Returns Node's Windows executable with Dolva's icon and names. The task manager, virus scanners and
 * administrator prompts show these. Removes Node's signature, because it is no longer valid. `packages` is
 * the folder of the npm package that edits executables.
 */
export async function dressForWindows(program, icon, version, packages) {
  const editor = pathToFileURL(join(packages, 'resedit/dist/index.js'));
  const { Data, NtExecutable, NtExecutableResource, Resource } = await import(editor);
  const executable = NtExecutable.from(program, { ignoreCert: true });
  // Marks it as a program with a user interface. Otherwise Windows would open a terminal for it.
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
