// The library that reads PDF files unpacks whatever they hold, and neither counts nor pauses while it does. A thread beside it ends the
// process in time; the next file starts a new one.
import { Worker } from 'node:worker_threads'

const MOST_MORE = 640 * 1024 * 1024
/** The library works on a copy of the file, and some of that is copied once more. */
const COPIES = 3

// Plain script, because a thread is given text and not a built file.
const WATCH = `
const { workerData: most } = require('node:worker_threads')
setInterval(() => process.memoryUsage.rss() > most && process.kill(process.pid, 'SIGKILL'), 50)`

export async function withinMemory<T>(bytes: Uint8Array, job: () => Promise<T>): Promise<T> {
  const most = process.memoryUsage.rss() + COPIES * bytes.length + MOST_MORE
  const watch = new Worker(WATCH, { eval: true, workerData: most })
  try {
    return await job()
  } finally {
    void watch.terminate()
  }
}
