// What a paste or a drop brings, and storing the files in it.

import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { type ClipboardInput, inputOf } from '../../lib/pastePayload/clipboardForms.ts'
import { readSystemClipboard } from '../../lib/pastePayload/systemClipboard.ts'

export interface Pasted extends Omit<ClipboardInput, 'pictures'> {
  files: readonly File[]
}

export const pastedFrom = (data: DataTransfer | null): Pasted => {
  const { pictures: _, ...input } = inputOf(data)
  return { ...input, files: [...(data?.files ?? [])] }
}

/** For commands, which have no event to read from. */
export async function readClipboard(): Promise<Pasted> {
  const { pictures, ...input } = await readSystemClipboard()
  return { ...input, files: pictures }
}

/** The readable text, also of markup that came without any. Markup is only ever parsed, never put into the page. */
export function plainTextOf({ text, html }: Pick<Pasted, 'text' | 'html'>): string {
  if (text || !html) return text.replace(/\r\n?/g, '\n')
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const block of body.querySelectorAll('p, div, li, tr, h1, h2, h3, h4, h5, h6, br')) block.append('\n')
  return (body.textContent ?? '').replace(/\n{3,}/g, '\n\n').trim()
}

/** The address of the stored file; null when it could not be stored, which the user is told. */
export async function storeFile(file: File): Promise<string | null> {
  try {
    const buffer = new Uint8Array(await file.arrayBuffer())
    const { id } = await api.files.ingestBuffer({ buffer, originalName: file.name || 'file', mimeType: file.type })
    return `zv-file://${id}`
  } catch {
    showNotice({ text: `Could not attach ${file.name || 'that file'}.`, icon: 'warning' }, 8000)
    return null
  }
}

export const isPicture = (file: Pick<File, 'type'>) => file.type.startsWith('image/')

/** What an insert says when it cannot take what it was given. */
export const tellRefusal = (text: string) => showNotice({ text, icon: 'info' }, 8000)
