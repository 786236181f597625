// Files that come from the system's clipboard are offered to whatever has the focus.
import { pastedAt } from '../native/copiedFiles.early.ts'
import { showNotice } from '../notice/notices.ts'
import { isEditableTarget } from '../widgetFrame/bodyHelpers.ts'
import { typeInto } from './textField.ts'

export interface PastedFile {
  name: string
  mimeType: string
  bytes: Uint8Array
}
export interface PastedFiles {
  files: readonly PastedFile[]
  skipped: readonly { name: string; reason: string }[]
}

/** Whoever can take the files cancels this event. */
export const FILES_OFFERED = 'zv:files-offered'

/** The files of such an event, or null. */
export function filesOfEvent(event: Event): readonly PastedFile[] | null {
  const detail = event instanceof CustomEvent && event.type === FILES_OFFERED ? (event.detail as Partial<PastedFiles> | null) : null
  return Array.isArray(detail?.files) ? detail.files : null
}

const NOTICE_TIME = 8000

function tellSkipped(skipped: PastedFiles['skipped']) {
  const [first] = skipped
  if (!first) return
  const text =
    skipped.length === 1 ? `“${first.name}” was left out: ${first.reason}` : `${skipped.length} files were left out: ${first.reason}`
  showNotice({ text, icon: 'info' }, NOTICE_TIME)
}

export function routePastedFiles(
  pasted: PastedFiles,
  page: Document = document,
  fallback: Element | null = null,
): 'none' | 'taken' | 'text' | 'nowhere' {
  const { files, skipped } = pasted
  if (!files.length) {
    tellSkipped(skipped)
    return 'none'
  }
  const at = pastedAt.get(pasted)
  const focused = at?.isConnected ? at : page.activeElement
  const target = focused && focused !== page.body ? focused : (fallback ?? page.body)
  const isFree = target.dispatchEvent(
    new CustomEvent(FILES_OFFERED, { bubbles: true, cancelable: true, composed: true, detail: { files } }),
  )
  tellSkipped(skipped)
  if (!isFree) return 'taken'
  if (isEditableTarget(target)) {
    const names = [...files, ...skipped].map(({ name }) => name).join('\n')
    if (target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement) typeInto(target, names)
    else {
      // Another text may have the keyboard by now.
      if (target instanceof HTMLElement) target.focus()
      page.execCommand('insertText', false, names)
    }
    return 'text'
  }
  showNotice({ text: 'There is nowhere to paste files here. Click a desk or a work widget first.', icon: 'info' }, NOTICE_TIME)
  return 'nowhere'
}
