// The function library: one table with name, hint and code of every function.
import { arrayFunctions } from './arrays.ts'
import { dateFunctions } from './dates.ts'
import { define, type SheetFunction } from './define.ts'
import { financeFunctions } from './finance.ts'
import { logicFunctions } from './logic.ts'
import { lookupFunctions } from './lookups.ts'
import { mathFunctions } from './math.ts'
import { statisticFunctions } from './statistics.ts'
import { textFunctions } from './text.ts'

export type { Arguments, SheetFunction } from './define.ts'

/** A formula that is one call of these may fill the cells around it. */
export const DYNAMIC_ARRAY_FUNCTIONS: ReadonlySet<string> = new Set(
  'LET MAP SCAN MAKEARRAY SEQUENCE TRANSPOSE UNIQUE SORT FILTER VSTACK HSTACK TOROW TOCOL TAKE DROP TEXTSPLIT'.split(' '),
)

// Names and their hints only: binding names is part of the language, and a sparkline is drawn, not written.
const language = {
  LET: define('name, value, …, result', 'Gives names to values for use in a result.', () => ''),
  LAMBDA: define('[name], …, result', 'A calculation of its own, for MAP, REDUCE and the like.', () => ''),
  SPARKLINE: define('range, …, ["line" or "bar"]', 'Draws values as a small chart in the cell.', () => ''),
}

export const FUNCTIONS: ReadonlyMap<string, SheetFunction> = new Map(
  Object.entries({
    ...mathFunctions,
    ...statisticFunctions,
    ...logicFunctions,
    ...textFunctions,
    ...dateFunctions,
    ...lookupFunctions,
    ...financeFunctions,
    ...arrayFunctions,
    ...language,
  }),
)
