import { basename } from 'node:path';
import type { Archicad } from '../Archicad';
import { saveProjectFile } from '../projectFile';
import { seedProject } from '../seed';
import { textOf } from '../values';
import { type Commands, done, requiredText } from './command';

export function save(archicad: Archicad, path?: string): void {
  const { project } = archicad;
  const file = path ?? project.path;
  if (file) saveProjectFile(file, archicad.version);
  project.path = file;
  project.isModified = false;
  archicad.tellOfEvent('Save');
}

export function openProject(archicad: Archicad, path: string | null): void {
  const name = path ? basename(path).replace(/\.[^.]+$/, '') : 'Untitled';
  archicad.open = seedProject(path, name);
  archicad.tellOfEvent(path ? 'Open' : 'New');
}

export function closeProject(archicad: Archicad): void {
  archicad.open = null;
  archicad.tellOfEvent('Close');
}

/** Commands for the program, the project and its file. */
export const projectCommands: Commands = {
  GetAddOnVersion: ({ addOnVersion }) => ({ version: addOnVersion }),
  GetProjectInfo: ({ project: { path, name, isTeamwork } }) => ({
    isUntitled: path === null,
    isTeamwork,
    ...(path && { projectLocation: path, projectPath: path }),
    projectName: name,
  }),
  GetStories: ({ project: { stories, activeStory } }) => ({
    firstStory: stories[0]?.index ?? 0,
    lastStory: stories.at(-1)?.index ?? 0,
    actStory: activeStory,
    skipNullFloor: false,
    stories: stories.map((story) => ({ ...story, floorId: story.index + 1 })),
  }),
  SaveProject: (archicad, { projectPath }) => {
    save(archicad, textOf(projectPath) || undefined);
    return done;
  },
  NewProject: (archicad) => {
    openProject(archicad, null);
    return done;
  },
  OpenProject: (archicad, { projectFilePath }) => {
    openProject(archicad, requiredText(projectFilePath, 'projectFilePath'));
    return done;
  },
  CloseProject: (archicad) => {
    closeProject(archicad);
    return done;
  },
  QuitArchicad: (archicad) => {
    archicad.tellOfEvent('Quit');
    archicad.quit();
    return done;
  },
};

export const officialProjectCommands: Commands = {
  GetProductInfo: ({ version }) => ({ version, buildNumber: 3001, languageCode: 'INT' }),
};
