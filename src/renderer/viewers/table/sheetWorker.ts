import { readAs } from '../../app/files/readAs';
import { answerCalls } from '../kit/workerCalls';
import { Workbook } from './Workbook';

let workbook: Workbook;

const calls = {
  open: (bytes: Uint8Array) =>
    readAs('Excel', bytes, () => {
      workbook = new Workbook(bytes, navigator.language);
      const { sheetNames: names, chartCount, pictureCount } = workbook;
      return { names, chartCount, pictureCount };
    }),
  sheet: (index: number) => readAs('Excel', null, () => workbook.sheet(index)),
};

export type SheetCalls = typeof calls;

answerCalls(calls);
