// Live work widgets and links to office documents inside a text. The editor gives each a place; what stands in it is drawn from here,
// so that it belongs to the rest of the window.
import { type Command, type Editor, Extension, type JSONContent, type NodeViewRenderer } from '@tiptap/core'
import { type PointerEvent, useCallback, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { readEmbedDisplay, WorkWidgetEmbed } from '../../editorKit/index.ts'
import type { NaturalShape } from '../../lib/documents/editors.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { cancelByEscape } from '../../lib/kit/cancelByEscape.ts'
import { leaveWord } from '../../lib/richText/besideWords.ts'
import { OfficeEmbed, SnippetEmbed, WidgetEmbed } from '../../lib/richText/embeds.ts'
import { DocTypeIcon } from '../../lib/services/DocTypeIcon.tsx'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { SnippetPlace } from '../../snippets/index.ts'
import styles from './embeds.module.css'

/**
 * Gives each embedded widget, office document or snippet an empty element in the editor and fills
 * it from React through a portal. The node views keep the list of places in the editor's storage
 * and tell the watchers of every change; the component draws one portal per place. Changes made
 * inside an embed go back as transactions on its node, whose new attributes reach the place
 * through the node view's update. The list is replaced, never changed in place, so React notices.
 */
interface Place {
  key: number
  type: string
  dom: HTMLElement
  attrs: Readonly<Record<string, unknown>>
  getPos: () => number | undefined
}
interface PlaceStorage {
  places: readonly Place[]
  watchers: Set<(places: readonly Place[]) => void>
}
declare module '@tiptap/core' {
  interface Storage {
    embedPlaces: PlaceStorage
  }
  interface Commands<ReturnType> {
    embedPlaces: {
      insertWidgetEmbed: (reference: string) => ReturnType
      insertOfficeEmbed: (documentId: string) => ReturnType
      /** A saved piece that follows its changes. */
      insertSnippetLive: (snippetId: string) => ReturnType
    }
  }
}

/**
 * An empty paragraph comes along, so that there is a line to write on after the embed.
 */
const insertPlace =
  (place: JSONContent): Command =>
  ({ chain }) =>
    chain()
      .command(leaveWord)
      .insertContent([place, { type: 'paragraph' }])
      .run()

export const embedPlaces = Extension.create<object, PlaceStorage>({
  name: 'embedPlaces',
  addStorage: () => ({ places: [], watchers: new Set() }),
  addCommands: () => ({
    insertWidgetEmbed: (widgetId) => insertPlace({ type: 'widgetEmbed', attrs: { widgetId } }),
    insertOfficeEmbed: (documentId) => insertPlace({ type: 'officeEmbed', attrs: { documentId } }),
    insertSnippetLive: (snippetId) => insertPlace({ type: 'snippetEmbed', attrs: { snippetId } }),
  }),
})

/**
 * Counted for all editors together and never reused, so a node view that is made again gets a
 * fresh portal instead of the state of an old one.
 */
let keys = 0

const view: NodeViewRenderer = ({ node, editor, getPos }) => {
  const dom = document.createElement('div')
  dom.className = styles.place ?? ''
  dom.contentEditable = 'false'
  const storage = editor.storage.embedPlaces
  const tell = (places: readonly Place[]) => {
    storage.places = places
    for (const watch of storage.watchers) watch(places)
  }
  keys++
  let place: Place = { key: keys, type: node.type.name, dom, attrs: node.attrs, getPos }
  tell([...storage.places, place])
  return {
    dom,
    update(next) {
      // False makes the editor build a new node view for the other type.
      if (next.type !== node.type) return false
      if (next.attrs === place.attrs) return true
      // A new object with the same key and element: React draws the new attributes but keeps the
      // mounted content and its state. "place" may only be set after the list is mapped, since the
      // old object is what is searched for there.
      const own = { ...place, attrs: next.attrs }
      tell(storage.places.map((other) => (other === place ? own : other)))
      place = own
      return true
    },
    selectNode: () => dom.setAttribute('data-selected', ''),
    deselectNode: () => dom.removeAttribute('data-selected'),
    // Only the grip moves it; everything else inside belongs to what is shown there.
    stopEvent: (event) => !(event.target as Element).closest?.('[data-drag-handle]') && !event.type.startsWith('drag'),
    // React changes the content of this element on its own. The editor must not read that as
    // typing.
    ignoreMutation: () => true,
    destroy: () => tell(storage.places.filter((other) => other !== place)),
  }
}

export const WidgetEmbedView = WidgetEmbed.extend({ addNodeView: () => view })
export const OfficeEmbedView = OfficeEmbed.extend({ addNodeView: () => view })
export const SnippetEmbedView = SnippetEmbed.extend({ addNodeView: () => view })

function contentOf(editor: Editor, place: Place) {
  if (place.type === 'officeEmbed') return <OfficeCard place={place} />
  if (place.type === 'snippetEmbed') return <SnippetPlace editor={editor} attrs={place.attrs} getPos={place.getPos} />
  return <EmbedBox editor={editor} place={place} />
}

export function Embeds({ editor }: { editor: Editor }) {
  const [places, setPlaces] = useState(editor.storage.embedPlaces.places)
  useEffect(() => {
    const { watchers } = editor.storage.embedPlaces
    // The editor makes places in the middle of drawing as well.
    const watch = (next: readonly Place[]) => queueMicrotask(() => setPlaces(next))
    watchers.add(watch)
    // Places made between the first render and this effect had no watcher to tell, so the list is
    // read once more.
    setPlaces(editor.storage.embedPlaces.places)
    return () => void watchers.delete(watch)
  }, [editor])
  return places.map((place) => createPortal(contentOf(editor, place), place.dom, String(place.key)))
}

const LEAST = { width: 160, height: 80 }
const MOST_HEIGHT = 2000
const DEFAULT_HEIGHT = 320
/** Until the writer gives it another. */
const MOST_NATURAL = 560
const EDGE = 6

function EmbedBox({ editor, place }: { editor: Editor; place: Place }) {
  const { attrs, getPos } = place
  const box = useRef<HTMLDivElement>(null)
  const [natural, setNatural] = useState<number | null>(null)
  const reference = typeof attrs.widgetId === 'string' ? attrs.widgetId : ''
  // A missing, zero or unreadable size becomes null: the width is then left to the styles, and the
  // height to the natural or default one.
  const width = Number(attrs.width) || null
  const height = Number(attrs.height) || null

  // Position and attributes are read at the moment of writing, so a patch keeps what others have
  // changed in the meantime. If the node is gone, nothing happens.
  const set = useCallback(
    (patch: Record<string, unknown>) => {
      const at = getPos()
      const node = at === undefined ? null : editor.state.doc.nodeAt(at)
      if (node && at !== undefined) editor.view.dispatch(editor.state.tr.setNodeMarkup(at, undefined, { ...node.attrs, ...patch }))
    },
    [editor, getPos],
  )
  // An aspect is height by width: 0.5 on a line of 640 gives 320. A height of 200 gives 206 with
  // the edge; if the content then reports 206, the next would be 212, but a difference of 6 is
  // within the edge and 206 stays. First values and larger changes are held between 80 and 560.
  const onNaturalShape = useCallback((shape: NaturalShape) => {
    const line = box.current?.offsetWidth || 640
    const next = 'aspect' in shape ? line * shape.aspect : shape.height + EDGE
    // Its own edge must not make it grow for ever.
    setNatural((before) =>
      before !== null && Math.abs(before - next) <= EDGE ? before : Math.min(MOST_NATURAL, Math.max(LEAST.height, next)),
    )
  }, [])

  // The handles differ only in which directions they change. While dragging, sizes are written
  // straight to the element; the document gets a single change at the end, not one for each move.
  const resize = (across: boolean, down: boolean) => (event: PointerEvent<HTMLElement>) => {
    const own = box.current
    if (!own || event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    const handle = event.currentTarget
    // Moves keep coming to the handle even when the pointer leaves it or crosses the embedded
    // content.
    handle.setPointerCapture(event.pointerId)
    const line = own.parentElement?.offsetWidth ?? own.offsetWidth
    const start = { width: own.offsetWidth, height: own.offsetHeight }
    // Pointer distances are in screen pixels, sizes in layout pixels. If a box of 400 is shown 800
    // wide, the scale is 2, and a drag of 100 adds 50. A box without width counts as scale 1.
    const scale = own.getBoundingClientRect().width / (start.width || 1) || 1
    const next = { ...start }
    const onMove = (move: globalThis.PointerEvent) => {
      if (across) next.width = Math.min(line, Math.max(LEAST.width, Math.round(start.width + (move.clientX - event.clientX) / scale)))
      if (down)
        next.height = Math.min(MOST_HEIGHT, Math.max(LEAST.height, Math.round(start.height + (move.clientY - event.clientY) / scale)))
      own.style.width = `${next.width}px`
      own.style.height = `${next.height}px`
    }
    const onEnd = ({ type }: globalThis.PointerEvent) => {
      handle.removeEventListener('pointermove', onMove)
      handle.removeEventListener('pointerup', onEnd)
      handle.removeEventListener('pointercancel', onEnd)
      if (type === 'pointerup' && (next.width !== start.width || next.height !== start.height)) {
        // Within 2 pixels of the full line the width is stored as null, so the box goes on
        // following the line: of 700, 699 becomes null and 690 stays 690. The height is stored
        // whichever handle was used, but the width only when dragging across.
        set({ height: next.height, ...(across && { width: line - next.width <= 2 ? null : next.width }) })
      } else {
        // After a cancelled or empty drag the old size is put back by hand: React's own style
        // values have not changed, so it would not write them again.
        own.style.width = width ? `${width}px` : ''
        own.style.height = `${height ?? natural ?? DEFAULT_HEIGHT}px`
      }
    }
    handle.addEventListener('pointermove', onMove)
    handle.addEventListener('pointerup', onEnd)
    handle.addEventListener('pointercancel', onEnd)
    cancelByEscape(handle)
  }
  const canEdit = editor.isEditable
  return (
    <div ref={box} className={styles.box} style={{ width: width ?? undefined, height: height ?? natural ?? DEFAULT_HEIGHT }}>
      <WorkWidgetEmbed
        widgetId={reference}
        display={readEmbedDisplay(attrs.display)}
        hostNoun="this document"
        onNaturalShape={onNaturalShape}
        {...(canEdit && {
          onDisplayChange: (display) => set({ display }),
          onRemove: () => {
            const at = getPos()
            // The embed takes up one position, so the range ends right after it.
            if (at !== undefined)
              editor
                .chain()
                .focus()
                .deleteRange({ from: at, to: at + 1 })
                .run()
          },
        })}
      />
      {canEdit && (
        <>
          <i className={styles.right} onPointerDown={resize(true, false)} />
          <i className={styles.bottom} onPointerDown={resize(false, true)} />
          <i className={styles.corner} onPointerDown={resize(true, true)} />
        </>
      )}
    </div>
  )
}

const TYPE_LABELS: Partial<Record<string, string>> = {
  doc: 'Document',
  sheet: 'Spreadsheet',
  slides: 'Slides',
  map: 'Diagram',
  design: 'Design',
  draw: 'Artwork',
}

function OfficeCard({ place }: { place: Place }) {
  const id = typeof place.attrs.documentId === 'string' ? place.attrs.documentId : ''
  // Undefined when the list has no such document. The card then shows general labels, and its
  // button still opens by id.
  const document: DocumentMeta | undefined = useDocumentsStore(({ list }) => list.find((one) => one.id === id))
  if (!id) return <p className={styles.card}>No document linked.</p>
  return (
    <div className={styles.card}>
      <DocTypeIcon type={document?.docType ?? 'doc'} size={22} />
      <span>
        <b>{document ? document.title || 'Untitled' : 'Document'}</b>
        <small>{(document && TYPE_LABELS[document.docType]) ?? 'OmbrixOffice document'}</small>
      </span>
      <Button small icon="open_in_new" onClick={() => useViewStore.getState().goDocument(id)}>
        Open
      </Button>
    </div>
  )
}
