// The sheet of paper that a document is written on: one after the other in the page view, else a single one that grows.
import type { Editor } from '@tiptap/core'
import { type CSSProperties, type MouseEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { headingStylesCss } from '../../../../shared/writing/headingStyles.ts'
import { type DocPageSetup, PAGE_GAP, type PageMargins, pageGeometry } from '../../../../shared/writing/pageSetup.ts'
import { join } from '../../lib/kit/join.ts'
import { FILES_OFFERED, filesOfEvent } from '../../lib/services/pastedFiles.ts'
import { setPaginationSettings } from '../extensions/pagination.ts'
import { insertPictures } from '../pictures.ts'
import { useDocSession } from '../session.ts'
import styles from './DocCanvas.module.css'
import { PageSheets } from './PageSheets.tsx'
import { Rulers } from './Rulers.tsx'
import { useFit } from './useFit.ts'
import { usePageNotes } from './usePageNotes.ts'

let scopes = 0

interface DocCanvasProps {
  documentId: string
  showRuler: boolean
  /** Whoever comes back to the text goes on writing. */
  takesKeys: boolean
  /** Whoever has just made it begins to. */
  isNew: boolean
}

export function DocCanvas({ documentId, showRuler, takesKeys, isNew }: DocCanvasProps) {
  const { editor, page, setPage, pageView, headingStyles, focusMode } = useDocSession()
  const [scope] = useState(() => `zv-doc-${++scopes}`)
  const [live, setLive] = useState<PageMargins | null>(null)
  const [pages, setPages] = useState(1)
  const notes = usePageNotes(editor)
  const geometry = useMemo(() => pageGeometry(page, live ?? page.margin), [page, live])
  const { textHeight, top, bottom } = geometry

  const css = useMemo(() => headingStylesCss(scope, headingStyles), [scope, headingStyles])
  useLayoutEffect(() => {
    if (!pageView) return
    setPaginationSettings(editor, {
      enabled: true,
      pageContentPx: textHeight,
      gapPx: PAGE_GAP,
      mTop: top,
      mBottom: bottom,
      onPages: setPages,
      look: css,
    })
  }, [editor, pageView, textHeight, top, bottom, css])
  useLayoutEffect(() => {
    if (!pageView) return
    return () => setPaginationSettings(editor, { enabled: false, onPages: null })
  }, [editor, pageView])

  const { width, height, left, right } = geometry
  const minHeight = pages * height + (pages - 1) * PAGE_GAP
  const [scroller, fit] = useFit(width, pageView)
  const sheet: CSSProperties = pageView
    ? { width, minHeight, padding: `${top}px ${right}px ${bottom}px ${left}px`, ...fitted(fit, width, minHeight) }
    : // A page that need not look like paper gives way where there is less room.
      {
        width: `min(${width}px, 100%)`,
        minHeight: `min(${height}px, 100%)`,
        padding: `min(${top}px, 6%) min(${right}px, 9%) ${bottom}px min(${left}px, 9%)`,
      }
  // A press beside the text leads into it, as on paper.
  const onMouseDown = (event: MouseEvent) => {
    if (event.button !== 0 || editor.view.dom.contains(event.target as Node) || event.target !== event.currentTarget) return
    event.preventDefault()
    const last = editor.view.dom.getBoundingClientRect()
    editor.commands.focus(event.clientY > last.bottom ? 'end' : undefined)
  }
  return (
    <div ref={scroller} className={styles.scroller} data-testid="doc-canvas">
      {css && <style>{css}</style>}
      {pageView && showRuler && <Rulers page={page} zoom={fit} live={live} onLive={setLive} onChange={(margin) => setPage({ margin })} />}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the text inside is what the keyboard reaches */}
      <div
        className={join(styles.paper, !pageView && styles.endless, focusMode && styles.focused)}
        style={{ ...sheet, '--page-text': `${textHeight}px` } as CSSProperties}
        onMouseDown={onMouseDown}
      >
        {pageView && <PageSheets count={pages} geometry={geometry} page={page as DocPageSetup} notes={notes} />}
        <WrittenText documentId={documentId} editor={editor} className={scope} takesKeys={takesKeys} isNew={isNew} />
      </div>
    </div>
  )
}

/** Drawn smaller, not laid out anew: the lines end where they do on paper. */
function fitted(fit: number, width: number, height: number): CSSProperties {
  if (fit === 1) return {}
  const margin = `24px ${width * (fit - 1)}px ${24 - height * (1 - fit)}px max(0px, (100% - ${width * fit}px) / 2)`
  return { margin, transform: `scale(${fit})`, transformOrigin: '0 0' }
}

/** By then the pages have ends, and the caret its place. */
const PAGES_LAID_MS = 100

/** How far down a document was read: to which block, and where that began below the edge. The pages before it get their ends only later. */
interface ReadPlace {
  position: number
  below: number
}
/** By the id of the document. */
const readTo = new Map<string, ReadPlace>()

function findReadPlace({ view, state }: Editor, scroller: Element): ReadPlace | null {
  const edge = scroller.getBoundingClientRect().top
  const first = [...view.dom.children].find(
    (child) => !child.classList.contains('zv-page-spacer') && child.getBoundingClientRect().bottom > edge,
  )
  if (!first || !scroller.scrollTop) return null
  const inside = state.doc.resolve(view.posAtDOM(first, 0))
  return { position: inside.depth ? inside.before(1) : inside.pos, below: first.getBoundingClientRect().top - edge }
}

const HANDS = ['wheel', 'pointerdown', 'keydown'] as const
/** About as many pictures as the longest step of laying pages takes. */
const STILL = 20

/** What comes before it grows while its pages are laid and its blocks drawn: the place is held until nothing moves, or somebody takes over. */
function holdReadPlace(editor: Editor, scroller: Element, { position, below }: ReadPlace): void {
  const hands = new AbortController()
  for (const hand of HANDS) addEventListener(hand, () => hands.abort(), { capture: true, signal: hands.signal })
  let still = 0
  const { selection } = editor.state
  const hold = () => {
    // A passage that is looked for is chosen as it is shown.
    const isLedOn = editor.isDestroyed || !scroller.isConnected || !editor.state.selection.eq(selection)
    if (hands.signal.aborted || isLedOn) return hands.abort()
    const block = position < editor.state.doc.content.size ? editor.view.nodeDOM(position) : null
    if (!(block instanceof Element) || still > STILL) return hands.abort()
    const away = block.getBoundingClientRect().top - scroller.getBoundingClientRect().top - below
    const before = scroller.scrollTop
    if (Math.abs(away) >= 1) scroller.scrollTop += away
    still = scroller.scrollTop === before ? still + 1 : 0
    requestAnimationFrame(hold)
  }
  hold()
}

/** Whoever comes back to a text sees where they were. In a new one that is its beginning. */
function showPlace(editor: Editor, scroller: Element | null, documentId: string): void {
  const { selection, doc } = editor.state
  if (editor.isDestroyed) return
  // Who only reads has no caret.
  if (selection.head <= (doc.firstChild?.nodeSize ?? 0)) {
    const before = readTo.get(documentId)
    if (scroller && before) holdReadPlace(editor, scroller, before)
    return
  }
  const { node } = editor.view.domAtPos(selection.head)
  const element = node instanceof HTMLElement ? node : node.parentElement
  element?.scrollIntoView?.({ block: 'center' })
}

/** Nobody types in it, nor does it wait for an answer. */
const isFree = (element: Element | null) => !element?.closest('input, textarea, select, [contenteditable="true"], [role="dialog"]')

/** Made from a template, it says itself where to write. */
function firstEmptyPlace({ state: { doc } }: Editor): number | null {
  let place: number | null = null
  doc.descendants((node, position) => {
    if (place === null && node.isTextblock && !node.childCount) place = position + 1
    return place === null
  })
  return place
}

interface WrittenTextProps extends Pick<DocCanvasProps, 'documentId' | 'takesKeys' | 'isNew'> {
  editor: Editor
  className: string
}

function WrittenText({ documentId, editor, className, takesKeys, isNew }: WrittenTextProps) {
  const place = useRef<HTMLDivElement>(null)
  const goesOn = useRef(takesKeys)
  useLayoutEffect(() => {
    const own = place.current
    if (!own) return
    editor.mount(own)
    const { activeElement } = document
    // Whoever begins a document wants to write. Whoever opens one goes on from the caret that was left there, or from the start.
    const isBegun = (editor.isEmpty || isNew) && (!activeElement || activeElement === document.body)
    const isOpened = goesOn.current && isFree(activeElement)
    const start = isNew ? firstEmptyPlace(editor) : null
    if (editor.isEditable && (isBegun || isOpened)) {
      if (start !== null) editor.commands.setTextSelection(start)
      // On a busy computer the next picture comes late: whoever has opened the search by then types there.
      requestAnimationFrame(() => editor.isDestroyed || !isFree(document.activeElement) || editor.view.focus())
    }
    const scroller = own.closest(`.${styles.scroller}`)
    let isShown = false
    const back = setTimeout(() => {
      showPlace(editor, scroller, documentId)
      isShown = true
    }, PAGES_LAID_MS)
    // Files copied in the system's file manager are offered to whatever has the focus.
    const onOffer = (event: Event) => {
      const files = filesOfEvent(event)?.map(({ name, mimeType, bytes }) => new File([new Uint8Array(bytes)], name, { type: mimeType }))
      if (!files?.some(({ type }) => type.startsWith('image/')) || !editor.isEditable) return
      event.preventDefault()
      void insertPictures(editor, files)
    }
    own.addEventListener(FILES_OFFERED, onOffer)
    return () => {
      clearTimeout(back)
      const read = isShown && scroller ? findReadPlace(editor, scroller) : null
      if (read) readTo.set(documentId, read)
      else if (isShown) readTo.delete(documentId)
      own.removeEventListener(FILES_OFFERED, onOffer)
      editor.unmount()
    }
  }, [editor, isNew, documentId])
  return <div ref={place} className={join(styles.text, className)} />
}
