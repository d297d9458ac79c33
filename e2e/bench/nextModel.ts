import { Gallery } from '../driver/Gallery';
import { alternate, type Figure } from './figure';

export const nextModel: Figure = {
  name: 'Merging a 3D model of 50,000 elements in a page that has shown another one',
  baseline: 'the library merging the same boxes into one mesh',
  atMost: 0.7,
  async measure() {
    const gallery = await Gallery.start();
    const { person } = gallery;
    await gallery.show('models/testing/nextModel');
    let merged = 0;
    const merge = async (way: string) => {
      await person.press(`Merge ${way}`);
      merged += 1;
      const all = await person.page.waitForFunction(
        (count) => {
          const shown = document.querySelector('output')?.textContent ?? '';
          return shown !== '' && shown.split(' ').length === count ? shown : null;
        },
        {},
        merged,
      );
      return Number((await all.jsonValue())?.split(' ').at(-1));
    };
    const ours = () => merge('by element');
    const plain = () => merge('plainly');
    await ours();
    await plain();
    const result = await alternate(5, ours, plain);
    await gallery.end();
    return result;
  },
};
