// Files that come into the window or leave it as real files of this computer.
import { openLink } from './pageLink.ts'

let asked = 0
/** Where dropped, pasted or chosen files lie on the disk; null for those that were made in the page. */
export async function pathsOf(files: readonly File[]): Promise<(string | null)[]> {
  if (!files.length) return []
  const name = `__ombrixFiles${++asked}`
  const place = globalThis as unknown as Record<string, readonly File[]>
  place[name] = files
  try {
    return (await (await openLink()).call('~files.paths', [name, files.length])) as (string | null)[]
  } finally {
    delete place[name]
  }
}

/** Call it in `dragstart`, after the core has offered the files on `pointerdown`: other programs then receive them. */
export function dragOfferedFiles(data: DataTransfer): boolean {
  const field = document.getElementById('ombrix-offered') as HTMLInputElement | null
  for (const file of field?.files ?? []) data.items.add(file)
  return Boolean(field?.files?.length)
}
