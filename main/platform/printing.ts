// Printing a finished PDF: through the desktop's own print dialog, or that of the user's program for such files. Only where there is
// neither does it go straight to the usual printer.
import { execFile } from 'node:child_process'
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Bytes, Renderer } from './contract.ts'
import { askPortal } from './portal.ts'
import { openWithDefault } from './system.ts'

type Outcome = Awaited<ReturnType<Renderer['print']>>
/** The spooler has its own copy; a reader may look at the file again. */
const KEPT_MS = 60 * 60_000
const none: Outcome = { failed: 'No printer could be reached. Please check that one is set up on this computer.' }

export async function printFile(pdf: Bytes, job: { title: string; landscape: boolean; paper?: string }): Promise<Outcome> {
  const folder = await mkdtemp(join(tmpdir(), 'ombrix-print-'))
  const path = join(
    folder,
    `${
      job.title
        .replace(/[^\p{L}\p{N} _-]+/gu, ' ')
        .trim()
        .slice(0, 80) || 'document'
    }.pdf`,
  )
  try {
    await writeFile(path, pdf)
    if (process.platform === 'linux') {
      const file = await open(path)
      try {
        const answer = await askPortal('Print', 'Print', (variant) => [job.title, variant.fd(file.fd), {}])
        if (answer) return answer.code === 0 ? 'printed' : 'cancelled'
      } finally {
        await file.close()
      }
    }
    return (await openWithDefault(path, '')).ok ? 'shown' : await printDirectly(path, job)
  } catch {
    return none
  } finally {
    setTimeout(() => void rm(folder, { recursive: true, force: true }), KEPT_MS).unref()
  }
}

function printDirectly(path: string, job: { title: string; landscape: boolean; paper?: string }): Promise<Outcome> {
  const [program, args] =
    process.platform === 'win32'
      ? ['powershell', ['-NoProfile', '-Command', 'Start-Process -FilePath $args[0] -Verb Print', path]]
      : [
          'lp',
          ['-t', job.title, ...(job.landscape ? ['-o', 'landscape'] : []), ...(job.paper ? ['-o', `media=${job.paper}`] : []), '--', path],
        ]
  return new Promise((done) => {
    execFile(program as string, args as string[], { timeout: 30_000 }, (error) => done(error ? none : 'printed'))
  })
}
