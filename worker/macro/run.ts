// One macro in an engine of its own, which knows the language and the sheet and nothing else.
import variant from '@jitl/quickjs-wasmfile-release-sync'
import { newQuickJSWASMModuleFromVariant, type QuickJSHandle } from 'quickjs-emscripten-core'
import { columnLetters } from '../../shared/sheets/address.ts'
import sheetObject from './sheetObject.js?raw'

export interface Macro {
  code: string
  columns: readonly string[]
  rows: readonly (readonly string[])[]
}
export interface Cells {
  columns: string[]
  rows: string[][]
}

const MOST_MEMORY = 256 * 1024 * 1024
const MOST_STACK = 512 * 1024

const SENTENCES: Readonly<Record<string, string>> = {
  'out of memory': 'The macro needs too much memory.',
  'stack overflow': 'The macro calls itself without an end.',
  'Maximum call stack size exceeded': 'The macro calls itself without an end.',
}

/** The local form of a figure or a day, or the order of two texts. It gives back a text and nothing of this process. */
function localForm(asked: string): string {
  const [kind, value, locales, { other, ...options }] = JSON.parse(asked)
  if (kind === 'order') return String(value.localeCompare(other, locales, options))
  if (kind === 'number') return Number(value).toLocaleString(locales, options)
  const date = new Date(Number(value))
  if (kind === 'toLocaleDateString') return date.toLocaleDateString(locales, options)
  return kind === 'toLocaleTimeString' ? date.toLocaleTimeString(locales, options) : date.toLocaleString(locales, options)
}

function wordsOf(thrown: unknown): string {
  const { name, message, lineNumber } = Object(thrown) as { name?: unknown; message?: unknown; lineNumber?: unknown }
  const words = typeof thrown === 'string' ? thrown : typeof message === 'string' ? message : ''
  if (name === 'SyntaxError' && lineNumber) return `Line ${lineNumber} cannot be read: ${words}.`
  return SENTENCES[words] ?? (words || 'Macro failed')
}

/**
 * Ready once the engine is, so that its start does not count as the macro's time. Running throws an error with words for the user. Nothing
 * is given back afterwards: the thread ends.
 */
export async function macroEngine(): Promise<(macro: Macro, log: (line: string) => void) => Cells> {
  const engine = await newQuickJSWASMModuleFromVariant(variant)
  return ({ code, columns, rows }, log) => {
    const runtime = engine.newRuntime({ memoryLimitBytes: MOST_MEMORY, maxStackSizeBytes: MOST_STACK })
    const context = runtime.newContext()
    const got = <T>(result: { error?: QuickJSHandle; value?: T }): T => {
      if (result.error) throw new Error(wordsOf(context.dump(result.error)))
      return result.value as T
    }
    const out = (name: string, run: (text: string) => string | undefined) =>
      context.newFunction(name, (given) => {
        const answer = run(context.getString(given))
        return answer === undefined ? context.undefined : context.newString(answer)
      })
    try {
      const made = got(
        context.callFunction(
          got(context.evalCode(sheetObject, 'sheet', { type: 'global' })),
          context.undefined,
          context.newString(JSON.stringify({ columns, rows })),
          out('log', (line) => void log(line)),
          out('letters', (index) => columnLetters(Number(index))),
          out('local', localForm),
        ),
      )
      context.setProp(context.global, 'sheet', context.getProp(made, 'sheet'))
      got(context.evalCode(code, 'macro', { type: 'global', strict: true }))
      const ended = got(context.evalCode("typeof main === 'function' ? main(sheet) : undefined", 'start', { type: 'global' }))
      got(runtime.executePendingJobs())
      // A main that waits has done its work only now, or failed.
      const state = context.getPromiseState(ended)
      if (state.type === 'rejected') throw new Error(wordsOf(context.dump(state.error)))
      return JSON.parse(context.getString(got(context.callFunction(context.getProp(made, 'result'), context.undefined))))
    } catch (fault) {
      throw new Error(wordsOf(fault))
    }
  }
}
