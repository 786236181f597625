// How bodies take what is pasted or dropped. Each gives the insert target that `WidgetBodyFrame` wants.
import { type RefObject, useMemo, useRef } from 'react'
import { parseDelimitedText } from '../../../../shared/delimitedText.ts'
import type { ClipboardOffer } from '../../../../shared/interchange/forms.ts'
import { lossesOf } from '../../../../shared/interchange/losses.ts'
import type { SnippetKind } from '../../../../shared/records/snippet.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { readTable } from '../../lib/pastePayload/clipboardForms.ts'
import { hasTextStructure, payloadToText, plainTextFrom } from '../../lib/pastePayload/plainText.ts'
import { storePicture } from '../../lib/pastePayload/storePictures.ts'
import { caretOffsetAtPoint, typeLines } from '../../lib/services/textField.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import type { InsertTarget } from '../../lib/widgetFrame/surroundings.ts'
import { replaceContent } from './contentStep.ts'
import { isPicture, type Pasted, pastedFrom, plainTextOf, readClipboard, storeFile, tellRefusal } from './pasted.ts'

/** A target that stays the same object while its handler changes: the frame registers it once. */
function useTarget(
  take: (pasted: Pasted, at?: { clientX: number; clientY: number }) => unknown,
  wants: (pasted: Pasted) => boolean,
  snippets: { accepts: readonly SnippetKind[]; insert: (offer: ClipboardOffer) => SnippetAnswer | Promise<SnippetAnswer> },
) {
  const latest = useRef({ take, wants, snippets })
  latest.current = { take, wants, snippets }
  return useMemo<InsertTarget>(
    () => ({
      onPaste: async () => latest.current.take(await readClipboard()),
      snippets: {
        accepts: latest.current.snippets.accepts,
        insert: async (body) =>
          latest.current.snippets.insert(await (await import('../../lib/pastePayload/offerOfBody.ts')).offerOfBody(body)),
      },
      bodyProps: {
        onPaste(event) {
          if (event.defaultPrevented || isEditableTarget(event.target)) return
          const pasted = pastedFrom(event.clipboardData)
          if (!latest.current.wants(pasted)) return
          event.preventDefault()
          event.stopPropagation()
          void latest.current.take(pasted)
        },
        onDragOver(event) {
          // A text field shows by itself where a text would land.
          const { types } = event.dataTransfer
          const isText = types.includes('text/plain') && !types.some((type) => type.startsWith('application/x-zv'))
          if (isText && !isEditableTarget(event.target)) event.preventDefault()
        },
        onDrop(event) {
          if (event.defaultPrevented || isEditableTarget(event.target)) return
          if (event.dataTransfer.types.some((type) => type.startsWith('application/x-zv'))) return
          const pasted = pastedFrom(event.dataTransfer)
          if (!latest.current.wants(pasted)) return
          event.preventDefault()
          event.stopPropagation()
          void latest.current.take(pasted, event)
        },
      },
    }),
    [],
  )
}

type SnippetAnswer = { ok: true; notice?: string } | { ok: false; reason: string }
const done = (lossy: readonly string[] = []): SnippetAnswer => ({ ok: true, ...(lossy.length && { notice: lossy.join(' ') }) })
const refused = (reason: string): SnippetAnswer => ({ ok: false, reason })

/** Cells and formatted words bring a picture of themselves along; files bring at most their names. */
const isFilesOnly = ({ text, html, files }: Pasted) => files.length > 0 && !(text && html)

/** Names what was copied, and where it fits. */
function whyNot({ text, html, files }: Pasted, place: string, takes: string): string {
  const what = files.some(isPicture) ? 'a picture' : files.length ? 'a file' : text.trim() || html.trim() ? 'text' : null
  return what ? `${place} takes ${takes}, and ${what} was copied. Paste it on the desk instead.` : 'There is nothing on the clipboard.'
}

/**
 * Plain text: at the caret of the open field, else at the end. Files are left to the desk.
 * `append` writes the whole new text when the field is not open.
 */
export function useTextareaInsertTarget(
  field: RefObject<HTMLTextAreaElement | null>,
  read: () => string,
  append: (text: string) => void,
): InsertTarget {
  const write = (text: string, at?: { clientX: number; clientY: number }) => {
    const open = field.current
    if (open?.isConnected) {
      const offset = at && caretOffsetAtPoint(open, at.clientX, at.clientY)
      return typeLines(open, text, typeof offset === 'number' ? [offset, offset] : undefined)
    }
    const before = read()
    append(before && !before.endsWith('\n') ? `${before}\n${text}` : before + text)
  }
  return useTarget(
    async (pasted, at) => {
      const { text, lossy } = hasTextStructure(pasted) ? await plainTextFrom(pasted) : { text: plainTextOf(pasted), lossy: [] }
      if (lossy.length) showNotice({ text: lossy.join(' '), icon: 'info' }, 6000)
      if (!text.trim()) return tellRefusal(whyNot(pasted, 'This text', 'words'))
      write(text, at)
    },
    (pasted) => !isFilesOnly(pasted) && !!plainTextOf(pasted).trim(),
    {
      accepts: ['doc', 'sheet', 'slide', 'design', 'widget'],
      insert({ forms }) {
        const { text, lossy } = payloadToText(forms)
        if (!text.trim()) return refused('This text takes words, and there are none in this snippet. Insert it on the desk instead.')
        write(text)
        return done(lossy)
      },
    },
  )
}

/** Returns why it refused, or nothing. */
type InsertRows = (rows: string[][], hasHeader: boolean) => Promise<string | null | undefined>
/** Rows of cells, from a spreadsheet or a table of a page. */
export function useTableInsertTarget(insert: InsertRows): InsertTarget {
  return useTarget(
    async (pasted) => {
      const { rows, hasHeader, lossy } = rowsOf(pasted)
      if (!rows.length)
        return tellRefusal(
          pasted.files.length ? whyNot(pasted, 'This table', 'rows') : 'Nothing on the clipboard reads as rows for this table.',
        )
      const refusal = await insert(rows, hasHeader)
      if (refusal) tellRefusal(refusal)
      else if (lossy.length) showNotice({ text: lossy.join(' '), icon: 'info' }, 6000)
    },
    (pasted) => !isFilesOnly(pasted) && rowsOf(pasted).rows.length > 0,
    {
      accepts: ['sheet', 'doc', 'widget'],
      async insert({ forms }) {
        const found = forms.find((one) => one.kind === 'rows')
        if (!found?.value.rows.length) return refused('This table takes rows, and there are none in this snippet.')
        const { rows, header = false } = found.value
        const refusal = await insert(rows, header)
        return refusal ? refused(refusal) : done(found.lossy)
      },
    },
  )
}

export function rowsOf({ text, html }: Pick<Pasted, 'text' | 'html'>): {
  rows: string[][]
  hasHeader: boolean
  lossy: readonly string[]
} {
  if (html.includes('<table')) {
    const { body } = new DOMParser().parseFromString(html, 'text/html')
    const [table, more] = body.querySelectorAll('table')
    const rows = table ? readTable(table).rows : []
    const hasHeader = !!table?.rows[0]?.querySelector('th')
    for (const element of [table, ...body.querySelectorAll('style, title')]) element?.remove()
    const lossy = lossesOf([!!more && 'firstTableOnly', !more && !!body.textContent?.trim() && 'tableOnly'])
    if (rows.length) return { rows, hasHeader, lossy }
  }
  const rows = text.trim() ? parseDelimitedText(text.replace(/\r?\n$/, ''), '\t') : []
  return { rows, hasHeader: false, lossy: [] }
}

/** A picture, which becomes the widget's content. */
export function useImageInsertTarget(widget: Widget): InsertTarget {
  const show = (content: string) => replaceContent(widget, 'Change the picture', { content })
  return useTarget(
    async ({ text, html, files }) => {
      const picture = files.find(isPicture)
      if (!picture) return tellRefusal(whyNot({ text, html, files }, 'This frame', 'pictures'))
      const content = await storeFile(picture)
      if (content) await show(content)
    },
    ({ files }) => files.some(isPicture),
    {
      accepts: ['draw', 'diagram', 'slide', 'design', 'widget'],
      async insert({ forms }) {
        const shown = forms.find((one) => one.kind === 'image' || one.kind === 'svg')
        const stored = shown && (await storePicture(shown.kind === 'svg' ? { svg: shown.value } : shown.value))
        if (!stored) return refused('This frame takes a picture, and there is none in this snippet.')
        await show(stored.src)
        return done()
      },
    },
  )
}
