// Regular expressions that users write into formulas.
import { FormulaError } from '../values.ts'

// The engine goes over to a linear search when one runs away, but not with look-around or back-references: with a group
// repeated inside them, thirty letters may take minutes.
const BACKTRACKS = /\\[1-9]|\\k<|\(\?<?[=!]/
const REPEATED_GROUP = /\)(?:[*+]|\{\d+,)/
const ENDLESS = new FormulaError('#ERR', 'The pattern could take forever: a repeated group with look-around or a back-reference.')

const BAD = new FormulaError('#ERR', 'The pattern is not a regular expression.')
const known = new Map<string, RegExp>()

/** One expression for each pattern, since a column asks for the same thousands of times. */
export function compileRegex(pattern: string, flags = ''): RegExp {
  const key = `${flags}/${pattern}`
  let expression = known.get(key)
  if (!expression) {
    if (BACKTRACKS.test(pattern) && REPEATED_GROUP.test(pattern)) throw ENDLESS
    try {
      expression = new RegExp(pattern, flags)
    } catch {
      throw BAD
    }
    if (known.size > 500) known.clear()
    known.set(key, expression)
  }
  expression.lastIndex = 0
  return expression
}
