// Runs the macros of sheets for the core, one after another, each in a thread that is ended when it takes too long: the engine cannot
// stop a long step of its own. What was logged until then is kept.
import { fileURLToPath } from 'node:url'
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads'
import { type Cells, type Macro, macroEngine } from './run.ts'

/**
 * 'ready' comes first, then the logged lines in their order, then either 'done' or 'failed'.
 */
type Told = { kind: 'ready' } | { kind: 'log'; line: string } | { kind: 'done'; cells: Cells } | { kind: 'failed'; error: string }

const LIMIT_MS = 3000
const IDLE_MS = 60_000
const MOST_LOGGED = 1_000_000
/**
 * Is taken from the room on top of a line's length, so that empty lines use it up too: of these at
 * most 10,000 are kept.
 */
const LINE_COSTS = 100

async function runHere(macro: Macro): Promise<void> {
  const tell = (told: Told) => parentPort?.postMessage(told)
  const run = await macroEngine()
  tell({ kind: 'ready' })
  try {
    // The run ends before this message is built, so its logged lines are posted ahead of it.
    tell({ kind: 'done', cells: run(macro, (line) => tell({ kind: 'log', line })) })
  } catch (error) {
    tell({ kind: 'failed', error: (error as Error).message })
  }
}

function runInThread(macro: Macro): Promise<{ logs: string[]; cells?: Cells; error?: string }> {
  return new Promise((done) => {
    const logs: string[] = []
    let room = MOST_LOGGED
    // Stays the answer when the thread exits without 'done' or 'failed', as when the engine does
    // not start.
    let ended: { cells?: Cells; error?: string } = { error: 'The macro could not run to its end.' }
    let late: NodeJS.Timeout | undefined
    const thread = new Worker(fileURLToPath(import.meta.url), { workerData: macro })
    thread.on('message', (told: Told) => {
      if (told.kind === 'ready') {
        late = setTimeout(() => {
          ended = { error: `The macro was stopped because it took longer than ${LIMIT_MS / 1000} seconds.` }
          void thread.terminate()
        }, LIMIT_MS)
      } else if (told.kind === 'log') {
        // With room for 50, a line of 80 keeps its first 50 characters and gets the note; the room
        // then falls to -130 and later lines are dropped.
        if (room > 0) logs.push(told.line.length < room ? told.line : `${told.line.slice(0, room)}… (the rest is left out)`)
        room -= told.line.length + LINE_COSTS
      } else {
        clearTimeout(late)
        ended = told.kind === 'done' ? { cells: told.cells } : { error: told.error }
      }
    })
    // An 'error' event without a listener would be thrown in this process. The exit that follows
    // gives the answer.
    thread.on('error', () => {})
    thread.on('exit', () => {
      clearTimeout(late)
      done({ logs, ...ended })
    })
  })
}

if (isMainThread) {
  const armed = () => setTimeout(() => process.exit(0), IDLE_MS)
  let idle = armed()
  process.on('disconnect', () => process.exit(0))
  process.on('message', async ({ id, ...macro }: Macro & { id: number }) => {
    clearTimeout(idle)
    process.send?.({ id, ...(await runInThread(macro)) })
    idle = armed()
  })
} else {
  void runHere(workerData)
}
