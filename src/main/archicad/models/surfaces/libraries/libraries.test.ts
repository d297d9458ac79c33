import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { SurfacesFile } from '../../../../../shared/cad/archicad/surfaces';
import { posixTest } from '../../../../../shell/testing/systems';
import { temporaryFolder } from '../../../../agent/testing/temporaryFolder';
import { runProcess } from '../../../../os/process';
import { testFacts } from '../../../testing/facts';
import type { ObjectPart } from '../objectTextures';
import { createArchicadSurfaces } from '../surfaces';
import type { Library } from './libraries';
import { partsInContainer } from './partsInContainer';

/**
 * Simulates Archicad's converter. The content of each container or part is in a folder next to it, so that
 * unpacking only copies files.
 */
const CONVERTER = `#!/bin/sh
echo "$1" >> "$0.log"
case "$1" in
  extract*) mkdir -p "$3" && cp -R "$2.files/." "$3" ;;
  libpart2xml) grep -q Script "$4" && cp "$4" "$5" && cp "$4.img/"* "$3" 2>/dev/null; test -e "$5" ;;
esac`;

function open() {
  const home = temporaryFolder();
  const write = (name: string, content: string | Buffer = name) => {
    const path = join(home, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
    return path;
  };
  const converter = write('LP_XMLConverter', CONVERTER);
  chmodSync(converter, 0o755);
  const heard: string[] = [];
  const link = createArchicadSurfaces(testFacts({ home, runProcess }));
  const library = (name: string, type = 'LocalLibrary'): Library => ({ name, type, path: join(home, name) });
  return {
    home,
    write,
    heard,
    library,
    /** Returns the commands that the converter has run since the last call. */
    runs: () => {
      const log = `${converter}.log`;
      const lines = existsSync(log) ? readFileSync(log, 'utf8').trim().split('\n') : [];
      rmSync(log, { force: true });
      return lines;
    },
    /** Writes the surfaces of a model that uses these textures and objects, and returns the result. */
    collect: async (
      libraries: readonly Library[],
      { textures = [], objects = [] }: { textures?: readonly string[]; objects?: readonly ObjectPart[] },
      program: string | null = converter,
    ) => {
      const model = join(home, 'model');
      const texture = {
        xSize: 1,
        ySize: 1,
        rotation: 0,
        mirrorX: false,
        mirrorY: false,
        alpha: 'none',
      } as const;
      const surfaces = textures.map((name, at) => ({
        name: `Surface ${at}`,
        color: [1, 1, 1] as const,
        transparency: 0,
        texture: { ...texture, name },
      }));
      const used = new Set(surfaces.map(({ name }) => name).slice(0, 5));
      const source = { surfaces, libraries, converter: program, used, objects, faces: [] };
      await link.writeSurfaces(model, source, (text) => heard.push(text));
      const file: SurfacesFile = JSON.parse(readFileSync(join(model, 'surfaces.json'), 'utf8'));
      const contentOf = (picture = '') => picture && readFileSync(join(model, picture), 'utf8');
      return {
        file,
        textures: file.surfaces.map((surface) => contentOf(surface.texture?.file)),
        objects: (file.objects ?? []).map(({ guid, material, texture }) => [
          guid,
          material,
          contentOf(texture.file),
        ]),
      };
    },
  };
}

posixTest(
  'takes images from the first library that has them, and unpacks containers only for new ones',
  async () => {
    const { home, write, heard, library, runs, collect } = open();
    write('Office/deep/Brick Wall.JPG');
    write('Office/slate.png');
    write('Embedded/Slate.png');
    write('Surfaces 28.LIBPACK');
    write('Surfaces 28.LIBPACK.files/a.lcf');
    write('Surfaces 28.LIBPACK.files/a.lcf.files/stone/Marble.png', 'marble');
    write('Surfaces 28.LIBPACK.files/a.lcf.files/stone/Granite.png', 'granite');
    write('Objects.lcf');
    const libraries = [
      library('Objects.lcf'),
      library('Surfaces 28.LIBPACK'),
      library('Office'),
      library('Embedded', 'EmbeddedLibrary'),
      library('gone'),
    ];
    const unpacking = ['extractpackage', 'extractcontainer'];
    const wanted = ['brick wall', ' Slate.tif', 'SLATE.PNG', 'marble.jpg', 'none', 'granite'];

    expect((await collect(libraries, { textures: wanted }, null)).textures).toEqual([
      'Office/deep/Brick Wall.JPG',
      '',
      'Embedded/Slate.png',
      '',
      '',
      '',
    ]);
    // The last surface is not used in the model.
    expect((await collect(libraries, { textures: wanted })).textures[3]).toBe('marble');
    expect(runs()).toEqual(unpacking);
    expect(heard).toEqual(['Unpacking textures from Surfaces 28.LIBPACK…']);
    expect((await collect(libraries, { textures: wanted }, null)).textures[3]).toBe('marble');
    expect((await collect(libraries, { textures: ['marble', 'none'] })).textures).toEqual(['marble', '']);
    expect(runs()).toEqual([]);
    expect((await collect(libraries, { textures: ['granite'] })).textures).toEqual(['granite']);
    expect(runs()).toEqual(unpacking);

    write('Surfaces 28.LIBPACK', 'a new version');
    write('Surfaces 28.LIBPACK.files/a.lcf.files/stone/Marble.png', 'new marble');
    expect((await collect(libraries, { textures: ['marble'] })).textures).toEqual(['new marble']);
    const left = readdirSync(join(home, 'model'));
    expect(left.sort()).toEqual(['surfaces.json', 'textures']);
  },
);

const part = (picture: string, master = '') => `<Symbol><Script_1D><![CDATA[${master}]]></Script_1D>
<Script_3D SectVersion="20">
<![CDATA[DEFINE TEXTURE "t" ${picture}, 0.5, 0, 5, 90
DEFINE MATERIAL "Fabric" 0, IND(TEXTURE, "t")]]></Script_3D></Symbol>`;

const nameInContainer = (name: string) => {
  const length = Buffer.alloc(4);
  length.writeUInt32BE(name.length);
  return Buffer.concat([length, Buffer.from(name, 'utf16le').swap16()]);
};

const objectOf = (libPart: string, color = 1, guid = libPart): ObjectPart => ({
  guid,
  libPart,
  materials: ['FABRIC', 'Other'],
  parameters: { color },
});

posixTest('materials of library parts get the images that their scripts select', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { write, heard, library, runs, collect } = open();
  write('Office/Chair.gsm', part('color'));
  write('Office/Chair.gsm.img/GDLPict_1.PNG', 'red');
  write('Office/Chair.gsm.img/GDLPict_12.png', 'blue');
  write('Office/Broken.gsm', '');
  write('Objects.lcf', Buffer.concat([Buffer.alloc(99), nameInContainer('Sofa.gsm')]));
  write('Objects.lcf.files/parts/sofa.gsm', part('file', 'file = "leather.jpg"'));
  write('Objects.lcf.files/pictures/Leather.jpg', 'leather');
  const libraries = [library('Objects.lcf'), library('Office')];
  const objects = [
    objectOf('Chair', 1, 'A'),
    objectOf('Chair', 12, 'B'),
    objectOf('Chair', 2, 'C'),
    objectOf('Broken'),
    objectOf('Sofa'),
    objectOf('gone'),
  ];

  const first = await collect(libraries, { objects });
  expect(first.objects).toEqual([
    ['A', 'FABRIC', 'red'],
    ['B', 'FABRIC', 'blue'],
    ['Sofa', 'FABRIC', 'leather'],
  ]);
  expect(first.file.objects?.[0]?.texture).toEqual({
    name: 'Chair 1',
    file: 'textures/Chair 1.png',
    xSize: 0.5,
    ySize: 1,
    rotation: Math.PI / 2,
    mirrorX: false,
    mirrorY: false,
    alpha: 'transparency',
    fromCorner: true,
  });
  expect(heard).toContain('Reading Sofa from Objects.lcf…');
  expect(warn.mock.calls.map(([text]) => text)).toEqual(['[archicad] could not read']);
  runs();
  expect((await collect(libraries, { objects: objects.slice(0, 5) }, null)).objects).toEqual(first.objects);
  expect((await collect(libraries, { objects: [objectOf('Chair')] })).objects).toEqual([
    ['Chair', 'FABRIC', 'red'],
  ]);
  expect(runs()).toEqual([]);
});

posixTest('distinguishes parts and images with the same name', async () => {
  const { write, library, collect } = open();
  const long = 'Very long name '.repeat(6);
  for (const [folder, picture] of [
    ['One', 'first'],
    ['Two', 'second'],
  ] as const) {
    write(`${folder}/${long}.gsm`, part('color'));
    write(`${folder}/${long}.gsm.img/GDLPict_1.png`, picture);
    write(`${folder}/${long}.gsm.img/GDLPict_2.png`, `${picture} again`);
  }
  const objects = [objectOf(long, 1, 'A'), objectOf(long, 2, 'B')];
  const picturesOf = async (name: string) =>
    (await collect([library(name)], { objects })).objects.map(([, , picture]) => picture);
  expect(await picturesOf('One')).toEqual(['first', 'first again']);
  expect(await picturesOf('Two')).toEqual(['second', 'second again']);
});

test('finds a part in a container wherever a block ends', async () => {
  const { write } = open();
  const filling = Buffer.alloc(64, '.gsm');
  for (let shift = 0; shift < 64; shift += 7) {
    const path = write(
      'a.lcf',
      Buffer.concat([filling.subarray(shift), nameInContainer('Oak Chair.gsm'), filling]),
    );
    expect([...(await partsInContainer(path, ['Chair', 'Oak Chair', 'oak chair'], 64))]).toEqual([
      'Oak Chair',
    ]);
  }
});
