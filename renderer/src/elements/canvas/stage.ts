// What every stage of elements has in common: its clipboard, its keys, and the changes that its canvas asks for.
import { type RefObject, useEffect, useRef } from 'react'
import { boxOf, moveElement, moveElements, placeLine, resizeElement } from '../../../../shared/slides/arrange.ts'
import { withCells } from '../../../../shared/slides/tables.ts'
import { type EditorCommand, isCommandShortcut } from '../../editorKit/index.ts'
import { followClipboard } from '../../lib/pastePayload/followClipboard.ts'
import { FILES_OFFERED, filesOfEvent } from '../../lib/services/pastedFiles.ts'
import { patchElement } from '../actions.ts'
import { addPictures, removeSelection } from '../clipboard.ts'
import type { ElementHost } from '../host.ts'
import type { SlideCanvasProps } from './canvasProps.ts'

export const ARROWS: Readonly<Record<string, readonly [dx: number, dy: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}
/** The page's own clipboard events follow these keys. */
export const CLIPBOARD_KEYS = /^[cxv]$/i

export const isTyping = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && !!target.closest('input, textarea, select, [contenteditable="true"]')

/** Keys that a desk around the editor must not answer: there they would add, copy or remove work widgets, or undo what was done to them. */
export function staysHere(commands: ReadonlyMap<string, EditorCommand>, event: globalThis.KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey } = event
  if (!(ctrlKey || metaKey || altKey)) return !['Escape', 'Tab', 'F6'].includes(key)
  return CLIPBOARD_KEYS.test(key) || isCommandShortcut(commands.values(), event)
}

/** From element to element, and out at the end: nothing then. */
export function nextOf(elements: readonly { id: string }[], selected: ReadonlySet<string>, by: 1 | -1): string | undefined {
  const ids = elements.map(({ id }) => id)
  const [first] = selected
  const at = first === undefined ? (by > 0 ? 0 : ids.length - 1) : ids.indexOf(first) + by
  return at < 0 ? undefined : ids[at]
}

/** What a canvas changes by itself. */
export const canvasChanges = (host: ElementHost) =>
  ({
    host,
    onSelect: (id, additive) => host.select(id === null ? [] : [id], additive),
    onSelectMany: (ids) => host.select(ids),
    onMoveMany: (ids, dx, dy) => host.changeElements((elements) => moveElements(elements, new Set(ids), dx, dy)),
    onUpdateElement: (id, { w, h, ...at }) =>
      host.changeElement(id, (element) => {
        if (w === undefined && h === undefined)
          return moveElement(element, (at.x ?? element.x) - element.x, (at.y ?? element.y) - element.y)
        const box = boxOf(element)
        return resizeElement(element, { ...box, ...at, w: w ?? box.w, h: h ?? box.h })
      }),
    onSetCells: (id, cells, { r, c }) =>
      host.changeElement(id, (element) => (element.type === 'table' ? withCells(element, cells) : element), {
        run: `cell ${id} ${r} ${c}`,
      }),
    onMoveLine: (id, ends) => host.changeElement(id, (element) => (element.type === 'line' ? placeLine(element, ends) : element)),
    embedActions: (element) =>
      host.readOnly
        ? {}
        : {
            onDisplayChange: (embedDisplay) => patchElement(host, element.id, { embedDisplay }),
            onRemove: () => host.changeElements((elements) => elements.filter(({ id }) => id !== element.id)),
          },
  }) satisfies Partial<SlideCanvasProps>

interface StageClipboard {
  copy: (data: DataTransfer | null) => boolean
  paste: (data: DataTransfer) => void
  /** True while the focus is in another place whose keys mean this stage. */
  isBeside?: () => boolean
}

export function useStageClipboard(host: ElementHost, room: RefObject<HTMLElement | null>, given: StageClipboard): void {
  const latest = useRef(given)
  latest.current = given
  useEffect(() => {
    const owns = () => {
      const { activeElement } = document
      const marked = getSelection()
      const hasWords = !!marked?.toString() && !!room.current?.contains(marked.anchorNode)
      return !!room.current?.contains(activeElement) && !isTyping(activeElement) && !hasWords
    }
    const isMeant = () => owns() || !!latest.current.isBeside?.()
    const taken = (event: Event) => {
      event.preventDefault()
      event.stopPropagation()
    }
    const onCopy = (event: ClipboardEvent) => {
      if (isMeant() && latest.current.copy(event.clipboardData)) taken(event)
    }
    const onCut = (event: ClipboardEvent) => {
      if (host.readOnly || !isMeant() || !latest.current.copy(event.clipboardData)) return
      taken(event)
      removeSelection(host)
    }
    // Among words it has no place, and would take away those that are marked.
    const isPictureAmongWords = (data: DataTransfer) =>
      !!host.words.current && !!room.current?.contains(document.activeElement) && data.files.length > 0 && !data.getData('text/plain')
    const onPaste = (event: ClipboardEvent) => {
      if (!event.clipboardData) return
      const isBeside = latest.current.isBeside?.() || isPictureAmongWords(event.clipboardData)
      if (host.readOnly || !(isBeside || owns())) return
      taken(event)
      if (isBeside) host.focus()
      latest.current.paste(event.clipboardData)
    }
    // Files come this way: whoever has the focus may take them.
    const onFiles = (event: Event) => {
      const pictures = (filesOfEvent(event) ?? []).filter(({ mimeType }) => mimeType.startsWith('image/'))
      if (host.readOnly || !pictures.length || isTyping(event.target)) return
      taken(event)
      void addPictures(
        host,
        pictures.map(({ name, mimeType, bytes }) => new File([new Uint8Array(bytes)], name, { type: mimeType })),
      )
    }
    const own = room.current
    const endClipboard = followClipboard({ copy: onCopy, cut: onCut, paste: onPaste })
    own?.addEventListener(FILES_OFFERED, onFiles)
    return () => {
      own?.removeEventListener(FILES_OFFERED, onFiles)
      endClipboard()
    }
  }, [host, room])
}
