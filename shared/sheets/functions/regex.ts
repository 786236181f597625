// Regular expressions that users write into formulas.
import { linearPattern } from '../../linearPattern.ts'
import { FormulaError } from '../values.ts'

const ENDLESS = new FormulaError(
  '#ERR',
  'The pattern could take forever. Leave out look-around and back-references, and repeat groups at most 16 times.',
)
const BAD = new FormulaError('#ERR', 'The pattern is not a regular expression.')
const known = new Map<string, RegExp>()

/** One expression for each pattern, since a column asks for the same thousands of times. */
export function compileRegex(pattern: string, flags: '' | 'g' = ''): RegExp {
  const key = `${flags}/${pattern}`
  let expression = known.get(key)
  if (!expression) {
    try {
      expression = new RegExp(pattern, flags)
    } catch {
      throw BAD
    }
    const linear = linearPattern(pattern)
    if (linear === null) throw ENDLESS
    if (linear !== pattern) expression = new RegExp(linear, flags)
    if (known.size > 500) known.clear()
    known.set(key, expression)
  }
  expression.lastIndex = 0
  return expression
}
