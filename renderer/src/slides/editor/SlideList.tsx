// The slides in their order: press one to show it, drag it to move it.
import { type DragEvent, type KeyboardEvent, memo, useEffect, useRef, useState } from 'react'
import type { Slide, SlideTheme } from '../../../../shared/slides/types.ts'
import { buildContextRow, type EditorCommand, runCommand, runCommandShortcut } from '../../editorKit/index.ts'
import { SlideView, staysHere, toolOfKey } from '../../elements/index.ts'
import { isLetter } from '../../lib/earlyKeys.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import styles from './SlideList.module.css'
import { useSlides, useSlidesSession, useTheme } from './session.ts'
import { moveSlide } from './slideList.ts'

const WIDTH = 164
const DRAG = 'application/x-ombrix-slide'
/** For so long after a letter the Backspace key is there to correct it. */
const WRITING_MS = 2000

export function SlideList({ commands }: { commands: ReadonlyMap<string, EditorCommand> }) {
  const session = useSlidesSession()
  const slides = useSlides(({ deck }) => deck.slides)
  const index = useSlides((state) => state.index)
  const theme = useTheme()
  const { list } = session
  const [over, setOver] = useState<number | null>(null)
  useEffect(() => {
    const slide = list.current?.children[index]
    slide?.scrollIntoView({ block: 'nearest' })
    // A presentation or Undo leads to another slide, and the keys act on the one that is shown.
    if (list.current?.contains(document.activeElement)) slide?.querySelector('button')?.focus({ preventScroll: true })
  }, [index, list])

  const openSlideMenu = (event: React.MouseEvent, at: number) => {
    event.preventDefault()
    session.goTo(at)
    const rows = (...ids: string[]) => ids.flatMap((id) => commands.get(`sl-${id}`) ?? []).map((command) => buildContextRow(command))
    openMenu(event, [...rows('new', 'dup-slide'), { separator: true }, ...rows('up', 'down'), { separator: true }, ...rows('del-slide')])
  }
  const wroteAt = useRef(Number.NEGATIVE_INFINITY)
  const onKeyDown = (event: KeyboardEvent) => {
    const isCorrection = event.key === 'Backspace' && event.timeStamp - wroteAt.current < WRITING_MS
    if (isCorrection || (isLetter(event.nativeEvent) && !event.ctrlKey && !event.metaKey)) wroteAt.current = event.timeStamp
    // Nothing was written, but whoever believes so must not lose a slide.
    if (isCorrection) return event.stopPropagation()
    const by = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key]
    if (by && event.altKey) moveSlide(session, index, index + by)
    else if (by) session.goTo(index + by)
    else if (event.key === 'Delete' || event.key === 'Backspace') runCommand(commands.get('sl-del-slide'))
    else {
      const tool = session.readOnly ? undefined : toolOfKey(event)
      if (tool) session.store.setState({ tool })
      // The page's own clipboard events follow.
      if (!/^[cxv]$/i.test(event.key) && runCommandShortcut(commands.values(), event.nativeEvent)) event.preventDefault()
      if (staysHere(commands, event.nativeEvent)) event.stopPropagation()
      return
    }
    event.preventDefault()
    event.stopPropagation()
    requestAnimationFrame(() => list.current?.querySelector<HTMLElement>('[aria-current]')?.focus())
  }
  const onDragOver = (event: DragEvent, at: number) => {
    if (!event.dataTransfer.types.includes(DRAG)) return
    event.preventDefault()
    event.stopPropagation()
    setOver(at)
  }
  const onDrop = (event: DragEvent, at: number) => {
    const dragged = event.dataTransfer.getData(DRAG)
    setOver(null)
    if (!dragged) return
    event.preventDefault()
    event.stopPropagation()
    // It may come from another deck, whose slides have other ids.
    const from = slides.findIndex(({ id }) => id === dragged)
    if (from >= 0) moveSlide(session, from, at)
  }
  return (
    <div className={styles.pane}>
      <ol ref={list} className={styles.list} onKeyDown={onKeyDown} onDragLeave={() => setOver(null)} data-testid="slide-list">
        {slides.map((slide, at) => (
          <li
            key={slide.id}
            className={join(styles.item, at === index && styles.current, at === over && styles.over)}
            onDragOver={(event) => onDragOver(event, at)}
            onDrop={(event) => onDrop(event, at)}
          >
            <span>{at + 1}</span>
            <button
              type="button"
              aria-current={at === index || undefined}
              tabIndex={at === index ? 0 : -1}
              draggable={!session.readOnly}
              onDragStart={(event) => event.dataTransfer.setData(DRAG, slide.id)}
              onClick={() => session.goTo(at)}
              onContextMenu={(event) => openSlideMenu(event, at)}
            >
              <span className="visually-hidden">Slide {at + 1}</span>
              <span aria-hidden="true">
                <Thumbnail slide={slide} theme={theme} />
              </span>
            </button>
          </li>
        ))}
      </ol>
      {!session.readOnly && !session.singleSlide && (
        <Button icon="add" tone="plain" data-testid="slides-new" onClick={() => runCommand(commands.get('sl-new'))}>
          New slide
        </Button>
      )}
    </div>
  )
}

/** Drawn anew only when this slide or the theme changes. */
const Thumbnail = memo(function Thumbnail({ slide, theme }: { slide: Slide; theme: SlideTheme }) {
  return <SlideView slide={slide} theme={theme} width={WIDTH} />
})
