import { Group } from 'three';
import { FBXLoader } from 'three/addons/loaders/FBXLoader.js';
import { throwIfAborted } from '../aborted';
import { setElementTag } from '../elementTags';
import type { ModelLoader } from '../preparedModel';
import { buildPreparedModel } from './buildPreparedModel';
import { isMesh } from './isMesh';
import { meshTags } from './meshTags';
import { scaleToMetres } from './scaleToMetres';

export const loadFbx: ModelLoader['load'] = async (bytes, { signal } = {}) => {
  const scene = new FBXLoader().parse(bytes.buffer, '');
  throwIfAborted(signal);
  const tagOf = meshTags();
  scene.traverse((object) => {
    if (isMesh(object)) setElementTag(object, tagOf(object.name));
  });
  const root = new Group().add(scene);
  scaleToMetres(root, 'cm');
  return buildPreparedModel(root, {
    describe: ({ name }, id) => ({ id, name: name || undefined, type: 'Mesh' }),
    signal,
  });
};
