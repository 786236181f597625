// The pages of a PDF under each other, with their words. Only those near the view are drawn.
import { type ClipboardEvent, type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { PdfRun } from '../../../../shared/records/pdf.ts'
import { api } from '../../lib/api/index.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './files.module.css'
import { PdfWords } from './PdfWords.tsx'
import { keepPlace, placeIn } from './pdfPlaces.ts'
import { findInPdf, type Match } from './pdfSearch.ts'

/**
 * Shows a PDF by first fetching the sizes of its pages and giving each one a box of the right
 * proportions, so that scrolling and jumping work before anything is drawn. The reader holds zoom,
 * search and place and hands them down; each page fetches its own picture once it comes near the
 * view. The words are fetched once, at the first pointer or focus, and serve both the search and
 * the text laid over the pages. Place and zoom are kept per file and taken up again when a reader
 * mounts.
 */
interface PageSize {
  width: number
  height: number
}

/** Just the words: what stands around them here, such as the size of the page and what was looked for, is none of theirs. */
function copyWords(event: ClipboardEvent) {
  const words = String(getSelection())
  // Without any, what was copied before stays.
  if (!words) return
  event.clipboardData.setData('text/plain', words)
  // The browser only uses the data set above if its own copying is prevented.
  event.preventDefault()
}

/** Of the widget's own width. */
const ZOOMS = [0.5, 0.75, 1, 1.25, 1.5, 2, 3, 4]

export function PdfPreview({ fileId, title }: { fileId: string; title: string }) {
  const [pages, setPages] = useState<PageSize[] | null>(null)
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    let isHere = true
    // A PDF that reports no pages is treated like one that could not be read, so the reader always
    // has at least one page.
    api.files.pdfPages(fileId).then(
      (sizes) => isHere && (sizes.length ? setPages(sizes) : setFailed(true)),
      () => isHere && setFailed(true),
    )
    return () => {
      isHere = false
    }
  }, [fileId])
  if (failed) return <p className={styles.message}>This PDF could not be loaded on this device.</p>
  if (!pages) return <p className={styles.message}>Loading PDF…</p>
  // The key makes a new reader for another file, so words, search and zoom of the former one are
  // not carried over.
  return <PdfReader key={fileId} fileId={fileId} title={title} pages={pages} />
}

function PdfReader({ fileId, title, pages }: { fileId: string; title: string; pages: readonly PageSize[] }) {
  const scroller = useRef<HTMLElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const [words, setWords] = useState<readonly PdfRun[][] | null>(null)
  // A kept zoom is only used if it is one of the steps, because step looks up its position in
  // ZOOMS. Anything else starts at 1.
  const [zoom, setZoom] = useState(() => ZOOMS.find((one) => one === placeIn(fileId).zoom) ?? 1)
  const [shown, setShown] = useState(1)
  const [query, setQuery] = useState('')
  // Index into matches, counted from 0.
  const [at, setAt] = useState(0)
  const matches = useMemo(() => (words ? findInPdf(words, query) : []), [words, query])
  const current = matches[at]

  // Most of the pages on a desk are only looked at: the words are read for whoever comes near.
  const asked = useRef(false)
  // Runs at every pointer entry and focus, and the ref lets only the first one through. A state
  // value would need a render before it could hold back the second.
  const wake = () => {
    if (asked.current) return
    asked.current = true
    api.files.pdfWords(fileId).then(setWords, (error: unknown) => {
      // An empty list ends the "Reading…" state, which null would keep up for good.
      setWords([])
      console.error('[file-widget] the words of a PDF could not be read', error)
    })
  }

  // Relies on the pages being the only children of the section, in order. Another element put
  // before them would shift every jump and the page number.
  const pageAt = (index: number) => scroller.current?.children[index] as HTMLElement | undefined
  // part is a share of the page's height, so 0.5 scrolls to its middle at whatever zoom.
  const show = (index: number, part = 0) => {
    const [element, page] = [pageAt(index), scroller.current]
    if (element && page) page.scrollTop = element.offsetTop + part * element.offsetHeight
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another match moves the pages
  useEffect(() => {
    // The match is placed by the run in which its first part lies. With y at 400 on a page 800
    // high, 0.5 less 0.1 scrolls to 0.4 of the page, which leaves a tenth of it in view above the
    // match. Near the top the result is held at 0.
    const run = current && words?.[current.page]?.[current.parts[0]?.run ?? 0]
    const height = current && pages[current.page]?.height
    if (run && height) show(current.page, Math.max(0, run.y / height - 0.1))
  }, [current])

  useLayoutEffect(() => {
    // Set in a layout effect, before the browser paints, so the reader does not flash its first
    // page. The heights are right by then because the boxes do not wait for their pictures.
    const page = scroller.current
    if (page) page.scrollTop = placeIn(fileId).part * page.scrollHeight
  }, [fileId])
  const look = () => {
    const page = scroller.current
    // Without a height there is nothing to divide by, and the kept place must not be overwritten.
    if (!page?.scrollHeight) return
    // Kept as a share of the whole height and not in pixels, so it still fits when the widget has
    // another width.
    keepPlace(fileId, { part: page.scrollTop / page.scrollHeight, zoom })
    const middle = page.scrollTop + page.clientHeight / 2
    // Finds the first page that starts below the middle of the view; its index is the number of
    // the page before it. With tops at 0, 800 and 1600 and the middle at 1000, index 2 is found
    // and page 2 is shown. If none is found, it is the last page.
    const next = pages.findIndex((_, index) => (pageAt(index)?.offsetTop ?? 0) > middle)
    setShown(next < 0 ? pages.length : Math.max(1, next))
  }
  const step = (by: number) => {
    const page = scroller.current
    // Measured before the zoom changes, since the new heights would give another share.
    const part = page ? page.scrollTop / page.scrollHeight : 0
    // Held within the list: a step up from 1 gives 1.25, and a step up from 4 stays at 4.
    setZoom((before) => ZOOMS[Math.min(ZOOMS.length - 1, Math.max(0, ZOOMS.indexOf(before) + by))] ?? before)
    // The pages get their new heights with the coming render, so the place is put back in the next
    // frame.
    requestAnimationFrame(() => {
      if (page) page.scrollTop = part * page.scrollHeight
    })
  }
  // Adding the length keeps the remainder from going below zero: one back from 0 among 5 gives 4,
  // the last match. With no matches nothing is divided.
  const go = (by: number) => matches.length && setAt((before) => (before + by + matches.length) % matches.length)

  const onKeyDown = (event: KeyboardEvent) => {
    // An Enter that only confirms a composed character must not move to the next match.
    if (event.nativeEvent.isComposing) return
    const isFind = (event.ctrlKey || event.metaKey) && event.key === 'f'
    if (isFind) field.current?.select()
    else if (event.target === field.current && event.key === 'Enter') go(event.shiftKey ? -1 : 1)
    else if (event.target === field.current && event.key === 'Escape' && query) setQuery('')
    else return
    // Only keys used above get this far. The others, such as Escape with nothing to look for, stay
    // free for the browser and for handlers outside.
    event.preventDefault()
    event.stopPropagation()
  }
  // The order matters: an empty matches list means "Not found" only once the words have been read.
  const said = !query.trim() ? '' : !words ? 'Reading…' : matches.length ? `${at + 1} of ${matches.length}` : 'Not found'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what is in it takes the keys
    <div className={styles.reader} onPointerEnter={wake} onFocus={wake} onKeyDown={onKeyDown}>
      <div className={styles.readerBar} data-no-drag>
        <PageNumber shown={shown} of={pages.length} onGo={(page) => show(page - 1)} />
        <IconButton small icon="remove" label="Smaller" disabled={zoom === ZOOMS[0]} onClick={() => step(-1)} />
        <IconButton small icon="add" label="Larger" disabled={zoom === ZOOMS.at(-1)} onClick={() => step(1)} />
        <input
          ref={field}
          type="search"
          className="zv-field"
          aria-label="Find in this PDF"
          placeholder="Find"
          value={query}
          onChange={(event) => {
            setQuery(event.target.value)
            // A new search starts at its first match. The old index could lie past the end of a
            // shorter list.
            setAt(0)
          }}
        />
        {said && <span aria-live="polite">{said}</span>}
        {matches.length > 1 && (
          <>
            <IconButton small icon="keyboard_arrow_up" label="Previous match" onClick={() => go(-1)} />
            <IconButton small icon="keyboard_arrow_down" label="Next match" onClick={() => go(1)} />
          </>
        )}
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the pages are scrolled by keyboard */}
      <section ref={scroller} className={styles.pages} tabIndex={0} aria-label={title} onScroll={look} onCopy={copyWords}>
        {pages.map((size, index) => (
          <PdfPage
            // biome-ignore lint/suspicious/noArrayIndexKey: pages are known by their number
            key={index}
            fileId={fileId}
            number={index + 1}
            of={pages.length}
            size={size}
            zoom={zoom}
            runs={words?.[index]}
            matches={matches}
            current={current}
          />
        ))}
      </section>
    </div>
  )
}

function PageNumber({ shown, of, onGo }: { shown: number; of: number; onGo: (page: number) => void }) {
  // Null while nobody is typing, so the field then follows the page in view as the reader scrolls.
  const [typed, setTyped] = useState<string | null>(null)
  const finish = () => {
    // An emptied field gives 0 and letters give NaN, and both are ignored, as is 2.5. Typing 99 in
    // a PDF of 12 pages goes to page 12.
    const page = Number(typed)
    if (Number.isInteger(page) && page >= 1) onGo(Math.min(page, of))
    // Back to null in every case, which also keeps the blur after an Enter from jumping a second
    // time.
    setTyped(null)
  }
  return (
    <span className={styles.pageNumber}>
      <input
        className="zv-field"
        inputMode="numeric"
        aria-label="Page"
        value={typed ?? shown}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setTyped(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && finish()}
        onBlur={() => typed !== null && finish()}
      />
      <span>of {of}</span>
    </span>
  )
}

interface PageProps {
  fileId: string
  /**
   * Counted from 1, while the page of a match is counted from 0, hence the number - 1 in the
   * filter below.
   */
  number: number
  of: number
  size: PageSize
  zoom: number
  runs: readonly PdfRun[] | undefined
  matches: readonly Match[]
  current: Match | undefined
}

function PdfPage({ fileId, number, of, size, zoom, runs, matches, current }: PageProps) {
  const place = useRef<HTMLDivElement>(null)
  // Decides whether the page has a picture and words at all. Its box is there either way.
  const [near, setNear] = useState(false)
  const [picture, setPicture] = useState<string | null>(null)
  useEffect(() => {
    const element = place.current
    if (!element) return
    const observer = new IntersectionObserver(([entry]) => setNear(entry?.isIntersecting ?? false), { rootMargin: '100%' })
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a larger page needs a sharper picture
  useEffect(() => {
    const element = place.current
    // Nothing is fetched for a page that is far off. Coming near runs this effect again.
    if (!near || !element) return
    let isHere = true
    // Screen pixels with half as many again to spare. An element without a width yet falls back on
    // the page's own.
    const sharp = (element.clientWidth || size.width) * devicePixelRatio * 1.5
    // The longer side in pixels. A box 600 wide at a pixel ratio of 2 gives 1800, and for a page
    // of 600 by 800 that becomes 2400. A page wider than high keeps the first value.
    const edge = Math.round(sharp * Math.max(1, size.height / size.width))
    // An answer that comes too late is dropped before an object URL is made from it, so no URL
    // arises that the effect below could not release.
    api.files
      .pdfPage(fileId, number, edge)
      .then((png) => png && isHere && setPicture(URL.createObjectURL(new Blob([png as BlobPart], { type: 'image/png' }))))
      .catch((error: unknown) => console.error('[file-widget] a page could not be drawn', error))
    return () => {
      isHere = false
    }
  }, [near, fileId, number, size, zoom])
  useEffect(() => {
    // Lets go of the picture once the page is far off, and the change makes the next effect
    // release its URL. A long PDF thus holds pictures only for pages near the view.
    if (!near) setPicture(null)
  }, [near])
  // The one before stays until its sharper successor is there.
  useEffect(() => () => void (picture && URL.revokeObjectURL(picture)), [picture])
  // Width and proportions come from the zoom and the page size alone, so a picture that comes or
  // goes does not move the pages below it. A zoom of 1.5 makes the box 150% wide.
  return (
    <div ref={place} className={styles.page} style={{ width: `${zoom * 100}%`, aspectRatio: `${size.width} / ${size.height}` }}>
      {picture && <img src={picture} alt={`Page ${number} of ${of}`} draggable={false} />}
      {near && runs && <PdfWords runs={runs} size={size} matches={matches.filter(({ page }) => page === number - 1)} current={current} />}
    </div>
  )
}
