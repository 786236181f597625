// Copy, cut and paste of cells, by the browser's own events while the grid has the keyboard, and by commands of a menu.
import { type RefObject, useEffect, useRef, useState } from 'react'
import { type ClipboardInput, inputOf } from '../../lib/pastePayload/clipboardForms.ts'
import { followClipboard } from '../../lib/pastePayload/followClipboard.ts'
import { readSystemClipboard } from '../../lib/pastePayload/systemClipboard.ts'
import { cellsAsHtml, cellsAsText } from './cellClipboard.ts'

export interface CellSource {
  /** The chosen cells; null without any. */
  texts: () => string[][] | null
  cut: () => unknown
  paste: (block: string[][]) => unknown
}

/** False: the clipboard took neither form. */
async function write(texts: string[][]): Promise<boolean> {
  const text = cellsAsText(texts)
  try {
    const forms = { 'text/plain': text, 'text/html': cellsAsHtml(texts) }
    const blobs = Object.entries(forms).map(([type, content]) => [type, new Blob([content], { type })])
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))])
    return true
  } catch {
    return navigator.clipboard.writeText(text).then(
      () => true,
      () => false,
    )
  }
}

export function useGridClipboard(grid: RefObject<HTMLElement | null>, source: CellSource) {
  const latest = useRef(source)
  latest.current = source
  /** `paste`: as it was when the keys were pressed. Whoever has gone on since means no other cell. */
  const [pasteRows] = useState(() => async (input: ClipboardInput, { paste }: CellSource) => {
    const { gridRowsOf } = await import('../../lib/pastePayload/gridRows.ts')
    const rows = await gridRowsOf(input)
    if (rows.length) await paste(rows)
  })
  useEffect(() => {
    // Without selected text these events go to the body, not to the grid.
    const isOurs = () => {
      const at = document.activeElement
      return !!at && !!grid.current?.contains(at) && !at.matches('input:not([type=checkbox]), textarea, [contenteditable]')
    }
    const onCopy = (event: ClipboardEvent) => {
      const texts = isOurs() ? latest.current.texts() : null
      if (!texts || !event.clipboardData) return
      event.preventDefault()
      event.stopImmediatePropagation()
      event.clipboardData.setData('text/plain', cellsAsText(texts))
      event.clipboardData.setData('text/html', cellsAsHtml(texts))
      if (event.type === 'cut') latest.current.cut()
    }
    const onPaste = (event: ClipboardEvent) => {
      const data = event.clipboardData
      // Spreadsheets add a picture of their cells.
      const isFile = !!data?.files.length && !(data.getData('text/plain') && data.getData('text/html'))
      if (!isOurs() || !data || isFile) return
      event.preventDefault()
      event.stopImmediatePropagation()
      void pasteRows(inputOf(data), latest.current)
    }
    return followClipboard({ copy: onCopy, cut: onCopy, paste: onPaste })
  }, [grid, pasteRows])
  const copy = async () => {
    const texts = latest.current.texts()
    return !!texts && write(texts)
  }
  return {
    copy,
    async cut() {
      if (await copy()) latest.current.cut()
    },
    async paste() {
      const { current } = latest
      await pasteRows(await readSystemClipboard(), current)
    },
  }
}
export type GridClipboard = ReturnType<typeof useGridClipboard>
