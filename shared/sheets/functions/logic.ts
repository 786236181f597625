// Choices, truth values, and questions about what a cell holds.
import { ArrayBlock, type Block, buildBlock } from '../engine/blocks.ts'
import { lookupKey } from '../engine/lookup.ts'
import type { Operand, Run } from '../engine/run.ts'
import { type Content, contentValue, FormulaError, fail, toBoolean, toNumber, toText, type Value } from '../values.ts'
import { isFigure } from './amounts.ts'
import { type Arguments, content, define, defineArray, type FunctionTable, isMany, truth } from './define.ts'

/** Only the branch that is taken is computed, so that the other may be an error or a loop. */
function choice(
  args: string,
  about: string,
  choose: (args: Arguments, run: Run) => Operand | Value,
  chooseMany?: (args: Arguments, run: Run) => Block | undefined,
) {
  return defineArray(
    args,
    about,
    (given, run) => {
      const many = chooseMany?.(given, run)
      if (many) return many
      const chosen = choose(given, run)
      return typeof chosen === 'object' ? chosen.block(run) : new ArrayBlock([[chosen]])
    },
    (given, run) => {
      const chosen = choose(given, run)
      return typeof chosen === 'object' ? chosen.value(run) : chosen
    },
  )
}

/** Among the arguments of others a condition over many cells chooses cell by cell: =MAX(IF(A1:A9="Rent", B1:B9)). */
function chooseEach(args: Arguments, run: Run): Block | undefined {
  const asked = args[0]?.many ? args[0].block(run) : undefined
  if (!asked || asked.height * asked.width === 1) return undefined
  run.spend(asked.height * asked.width)
  const known: (Block | undefined)[] = []
  /** A single row, column or value goes along the others. */
  const from = (which: 1 | 2, r: number, c: number): Content => {
    const operand = args[which]
    if (!operand) return which === 1
    known[which] ??= operand.many ? operand.block(run) : new ArrayBlock([[operand.content(run)]])
    const { height, width } = known[which]
    return known[which].at(height === 1 ? 0 : r, width === 1 ? 0 : c) ?? null
  }
  return buildBlock(asked.height, asked.width, (r, c) => {
    const holds = asked.at(r, c) ?? null
    return holds instanceof FormulaError ? holds : from(toBoolean(contentValue(holds)) ? 1 : 2, r, c)
  })
}

function switchTo(args: Arguments, run: Run): Operand | Value {
  const wanted = args[0]?.value(run) ?? ''
  const key = lookupKey(wanted)
  for (let at = 1; at + 1 < args.length; at += 2) {
    const value = args[at]?.value(run) ?? ''
    if (lookupKey(value) === key) return args[at + 1] ?? ''
  }
  return (args.length % 2 ? undefined : args.at(-1)) ?? fail('#N/A')
}

function firstTrue(args: Arguments, run: Run): Operand {
  for (let at = 0; at < args.length; at += 2) {
    if (!truth(args, run, at)) continue
    return args[at + 1] ?? fail('#N/A')
  }
  return fail('#N/A')
}

/** The value, or the second argument in place of the errors that are meant. */
function instead(about: string, isMeant: (error: FormulaError) => boolean) {
  const replaces = (found: Content) => found instanceof FormulaError && isMeant(found)
  return defineArray(
    'value, instead',
    about,
    (args, run): Block => {
      const [first, second] = args
      if (!first || !second) return fail('#VALUE!')
      const found = attemptBlock(first, run)
      if (found instanceof FormulaError) {
        if (isMeant(found)) return second.block(run)
        throw found
      }
      return found.flat().some(replaces)
        ? buildBlock(found.height, found.width, (r, c) => {
            const element = found.at(r, c) ?? null
            return replaces(element) ? second.content(run) : element
          })
        : found
    },
    (args, run) => {
      const found = content(args, run, 0)
      if (!(found instanceof FormulaError)) return found ?? ''
      if (!isMeant(found)) throw found
      return args[1]?.value(run) ?? ''
    },
  )
}

function attemptBlock(operand: Operand, run: Run): Block | FormulaError {
  const { scope } = run
  try {
    return operand.block(run)
  } catch (fault) {
    if (!(fault instanceof FormulaError) || fault.final) throw fault
    run.scope = scope
    return fault
  }
}

/** The truth values of all arguments; in ranges texts and blank cells are passed over. */
function truths(args: Arguments, run: Run): boolean[] {
  const all: boolean[] = []
  for (const operand of args) {
    if (!isMany(operand, run)) all.push(toBoolean(operand.value(run)))
    else
      operand.block(run).each((element) => {
        if (element instanceof FormulaError) throw element
        if (typeof element === 'boolean' || typeof element === 'number') all.push(toBoolean(element))
      })
  }
  return all.length ? all : fail('#VALUE!')
}

const asks = (about: string, holds: (found: Content) => boolean) => define('value', about, (args, run) => holds(content(args, run, 0)))
const isError = (found: Content) => found instanceof FormulaError

export const logicFunctions: FunctionTable = {
  IF: choice(
    'condition, then, [else]',
    'One value when a condition holds, else another.',
    (args, run) => (truth(args, run, 0) ? (args[1] ?? true) : (args[2] ?? false)),
    chooseEach,
  ),
  IFS: choice('condition1, value1, …', 'The value of the first condition that holds.', firstTrue),
  SWITCH: choice(
    'value, case1, result1, …',
    'The result of the case that equals the value; a last argument alone is for all others.',
    switchTo,
  ),
  IFERROR: instead('A value, or another one in place of an error.', () => true),
  IFNA: instead('A value, or another one in place of #N/A.', (error) => error.code === '#N/A'),
  AND: define('condition1, [condition2], …', 'Whether all conditions hold.', (args, run) => truths(args, run).every(Boolean)),
  OR: define('condition1, [condition2], …', 'Whether any condition holds.', (args, run) => truths(args, run).some(Boolean)),
  XOR: define('condition1, [condition2], …', 'Whether an odd number of conditions holds.', (args, run) =>
    Boolean(truths(args, run).filter(Boolean).length % 2),
  ),
  NOT: define('condition', 'The opposite of a condition.', (args, run) => !truth(args, run, 0)),
  TRUE: define('', 'The value TRUE.', () => true),
  FALSE: define('', 'The value FALSE.', () => false),
  ISBLANK: asks('Whether a cell is blank.', (found) => found === null),
  ISERROR: asks('Whether a value is an error.', isError),
  ISERR: asks('Whether a value is an error other than #N/A.', (found) => found instanceof FormulaError && found.code !== '#N/A'),
  ISNA: asks('Whether a value is #N/A.', (found) => found instanceof FormulaError && found.code === '#N/A'),
  ISNUMBER: asks('Whether a value is a number.', isFigure),
  ISTEXT: asks('Whether a value is a text.', (found) => typeof found === 'string' && !isFigure(found)),
  ISLOGICAL: asks('Whether a value is TRUE or FALSE.', (found) => typeof found === 'boolean'),
  NA: define('', 'The error #N/A, for a value that is missing.', () => fail('#N/A')),
  N: define('value', 'A number or truth value as a number, else 0.', (args, run) => {
    const value = args[0]?.value(run) ?? 0
    return typeof value === 'string' && !isFigure(value) ? 0 : toNumber(value)
  }),
  T: define('value', 'A text as it is, else the empty text.', (args, run) => {
    const value = args[0]?.value(run) ?? ''
    return typeof value === 'string' ? toText(value) : ''
  }),
}
