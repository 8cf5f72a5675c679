import { listsOfBoard, textIn } from '../pcb/written-lists.ts'

/** Of a list, with the bracket before it. */
const LONGEST_NAME = 16

/**
 * Everything that a board's file holds, as it stands there. Revisions have most of it in common, and finding that out is much
 * less work than reading it. With `wanted`, only lists that begin like this are given: the text of the others is never made.
 */
export const boardLists = (data: Buffer, wanted?: RegExp): string[] =>
  listsOfBoard(data)
    .filter(({ start }) => !wanted || wanted.test(data.toString('latin1', start, start + LONGEST_NAME)))
    .map(textIn)
