// A process that makes sense of what came from outside, one thing after another. What takes too long ends with it, and the next
// request starts a new one.
import { join, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isObject } from '../shared/records/common.ts'
import { platform, type Worker } from './platform/contract.ts'

type Reply = Record<string, unknown>

/** `script` is the name of a file of the worker build. The answer is what the process sends, or has an `error`. */
export function readerProcess(script: string, name: string, limitMs: number): (request: object) => Promise<Reply> {
  let running: Worker | null = null
  let give: ((reply: Reply) => void) | null = null
  let pending: object | null = null
  let asked = 0

  function start(): Worker {
    const here = fileURLToPath(import.meta.url)
    const worker = platform().workers.start(join(here.slice(0, here.lastIndexOf(`${sep}core${sep}`)), 'worker', `${script}.js`), name)
    worker.onMessage((answer) => {
      if (isObject(answer) && answer.id === asked) give?.(answer)
    })
    worker.onExit((code) => {
      if (running !== worker) return
      running = null
      // It ends by itself when there is nothing to do, perhaps just as the next request comes.
      if (code === 0 && pending) running = start()
      if (code === 0) running?.post(pending)
      else give?.({ error: 'it could not be read to its end' })
    })
    return worker
  }

  const ask = (request: object): Promise<Reply> =>
    new Promise((done) => {
      const late = setTimeout(() => {
        const worker = running
        running = null
        worker?.stop()
        give?.({ error: 'it takes too long' })
      }, limitMs)
      give = (reply) => {
        clearTimeout(late)
        give = null
        pending = null
        done(reply)
      }
      pending = { id: ++asked, ...request }
      running ??= start()
      running.post(pending)
    })

  let line: Promise<unknown> = Promise.resolve()
  return (request) => {
    const answer = line.then(() => ask(request))
    line = answer
    return answer
  }
}
