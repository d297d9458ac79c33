import { decodeText } from '../../../shared/fileText';
import { answerCalls } from '../kit/workerCalls';
import { CsvText } from './CsvText';
import { COLUMN_LIMIT } from './rows';

let csv: CsvText;

const calls = {
  open(bytes: Uint8Array, delimiter: string | undefined, language: string) {
    csv = new CsvText(decodeText(bytes, { language }).text, delimiter);
    const { header, rowCount } = csv;
    return { header: header.slice(0, COLUMN_LIMIT), rowCount };
  },
  page: (index: number) => csv.page(index),
  wholeTable: () => csv.wholeTable(),
};

export type CsvCalls = typeof calls;

answerCalls(calls);
