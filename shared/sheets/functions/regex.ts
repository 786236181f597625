// Regular expressions that users write into formulas.
import { FormulaError } from '../values.ts'

const BAD = new FormulaError('#ERR', 'The pattern is not a regular expression.')
const known = new Map<string, RegExp>()

/** One expression for each pattern, since a column asks for the same thousands of times. */
export function compileRegex(pattern: string, flags = ''): RegExp {
  const key = `${flags}/${pattern}`
  let expression = known.get(key)
  if (!expression) {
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
