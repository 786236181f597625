// What does not come along when content goes elsewhere, in the words that the user reads.
import { counted } from '../counted.ts'

/**
 * Code passes the keys around and only the sentences reach the forms, so a sentence can be
 * reworded here without touching a caller.
 */
const LOSSES = {
  formatting: 'Text formatting is not kept.',
  firstTableOnly: 'Only the first table comes across.',
  tableOnly: 'Only the table comes across, without the text around it.',
  mergedSplit: 'Merged cells come across split.',
  pictures: 'Pictures are left out.',
  shapes: 'Shapes and lines are left out.',
  embeds: 'Embedded items are left out.',
  stylesPlain: 'Styled text becomes plain text.',
  marksPlain: 'Bold and other styles within a line become plain text.',
  someStyles: 'Some styles are not kept.',
  linksPlain: 'Links become plain text.',
  formulasValues: 'Formulas come across as their current values.',
  cellFormatting: 'Some cell styles are not kept.',
  validation: 'Rules of the cells are not kept.',
  cellsCut: 'Some cell text is cut short in the picture.',
  tablesAsLines: 'Tables become lines of text.',
  tablePicture: 'The table comes in as a picture.',
  tablesAsParagraphs: 'Tables become paragraphs.',
  linkedFrames: 'Linked text frames are unlinked.',
  connectorsLines: 'Connectors become plain lines.',
  partsPictured: 'Some parts come across as pictures.',
  labelsOnly: 'Only the labels of the shapes came across.',
  eachParagraphNote: 'Each paragraph becomes a note of its own.',
} as const
/**
 * Taken from the table itself, so a misspelt key fails the type check and a new loss needs only
 * its entry above.
 */
export type Loss = keyof typeof LOSSES

/** Each once, in the order given; what is false did not happen. */
export const lossesOf = (losses: Iterable<Loss | false | undefined | null | ''>): string[] =>
  [...new Set(losses)].flatMap((loss) => (loss ? [LOSSES[loss]] : []))

/**
 * Takes finished sentences, not keys, so that those with a count in them can stand beside those
 * from the table. Equal sentences become one, at the place of the first; two that differ only in
 * their count both stay.
 */
export const joinLosses = (...lists: readonly (readonly string[])[]): string[] => [...new Set(lists.flat())]

export const pictureFrom = (app: string): string => `Picture from ${app}`
export const cameAsPicture = (app: string): string => `It comes in as a picture from ${app}.`
/**
 * The verb has to follow the count as well: 1 takes "refers", while 0 and 2 take "refer".
 */
export const outsideFormulas = (count: number): string =>
  `${counted(count, 'formula')} ${count === 1 ? 'refers' : 'refer'} to cells that were not copied.`
/**
 * Both numbers count the same thing, rows or columns, so a picture cut in both directions needs
 * two calls.
 */
export const partOfRows = (shown: number, total: number, what: 'rows' | 'columns'): string =>
  `Only ${shown} of ${total} ${what} are in the picture.`
export const linesLeftOut = (count: number): string => `${counted(count, 'further paragraph')} ${count === 1 ? 'was' : 'were'} left out.`
