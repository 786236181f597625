// Links that name a file, as documents from other programs hold them: they lead to the document or file of that name.
import { nameOfFile, officeDocType } from '../../../shared/officeFiles.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

/** "budget.xlsx" for "../Plans/budget.xlsx#Sheet1"; null for an address of the web. */
export function fileOfLink(address: string): string | null {
  if (/^(?!file:)[a-z][a-z\d+.-]*:|^#|^\/\/|^www\./i.test(address)) return null
  const path = address.replace(/[?#].*$/s, '')
  const name = path.split(/[\\/]/).at(-1) ?? ''
  if (!/.\.[a-z\d]{1,5}$/i.test(name)) return null
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

/** Documents that came from such a file bear its name. */
async function findTarget(name: string): Promise<{ documentId: string } | { entryId: string } | null> {
  const own = name.toLowerCase()
  const entries = await api.fileManager.search(name)
  const stored = entries.find(
    (entry) => entry.kind === 'file' && [entry.name, `${entry.name}${entry.ext}`].some((one) => one.toLowerCase() === own),
  )
  if (stored) return { entryId: stored.id }
  const title = nameOfFile(name).toLowerCase()
  const type = officeDocType(name)
  const found = (await api.documents.list()).find((one) => one.title.trim().toLowerCase() === title && (!type || one.docType === type))
  return found ? { documentId: found.id } : null
}

export async function openFileLink(name: string): Promise<void> {
  try {
    const target = await findTarget(name)
    const { goDocument, goFiles } = useViewStore.getState()
    if (!target) showNotice({ text: `“${name}” is not here. Add it to Files, and this link leads to it.`, icon: 'link_off' }, 8000)
    else if ('documentId' in target) goDocument(target.documentId)
    else goFiles({ entryId: target.entryId })
  } catch (error) {
    console.error('[docs] a linked file could not be looked for', error)
    showNotice({ text: `“${name}” could not be looked for.`, icon: 'warning' }, 8000)
  }
}
