// Printing a finished PDF: through the desktop's own print dialog where there is one, else straight to the usual printer.
import { execFile } from 'node:child_process'
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Bytes, Renderer } from './contract.ts'
import { askPortal } from './portal.ts'

type Outcome = Awaited<ReturnType<Renderer['print']>>
const none: Outcome = { failed: 'No printer could be reached. Please check that one is set up on this computer.' }

export async function printFile(pdf: Bytes, job: { title: string; landscape: boolean; paper?: string }): Promise<Outcome> {
  const folder = await mkdtemp(join(tmpdir(), 'ombrix-print-'))
  const path = join(folder, 'document.pdf')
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
    return await printDirectly(path, job)
  } catch {
    return none
  } finally {
    // The spooler has its own copy; some readers open the file a moment later.
    setTimeout(() => void rm(folder, { recursive: true, force: true }), 60_000).unref()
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
