// The process that reads office files for the core, one after another. It ends by itself when there is nothing to do.
import { readFileSync } from 'node:fs'
import { officeText } from './text.ts'

interface Request {
  id: number
  kind: string
  /** Where the file lies, or its bytes. */
  file: string | Uint8Array
}
const IDLE_MS = 60_000
const armed = () => setTimeout(() => process.exit(0), IDLE_MS)
let idle = armed()

process.on('disconnect', () => process.exit(0))
process.on('message', ({ id, kind, file }: Request) => {
  clearTimeout(idle)
  try {
    process.send?.({ id, text: officeText(typeof file === 'string' ? readFileSync(file) : file, kind) })
  } catch (error) {
    process.send?.({ id, error: error instanceof Error ? error.message : String(error) })
  }
  idle = armed()
})
