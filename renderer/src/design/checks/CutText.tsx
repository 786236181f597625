// Which loose text frames cut off their words, and which tables their rows. Only laid out can one see it: they are set once more, out of
// sight.
import { useLayoutEffect, useMemo, useRef } from 'react'
import { shownElements } from '../../../../shared/design/checks/shown.ts'
import { isTextFrame, storyIdOf } from '../../../../shared/design/threads.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import type { Slide, SlideElement, SlideTheme } from '../../../../shared/slides/types.ts'
import { SlideView } from '../../elements/index.ts'
import styles from './checks.module.css'

/** A line that reaches this far below its frame, in shares of its size, still shows all its letters. */
const LEADING = 0.15

function isCut(frame: HTMLElement): boolean {
  const lines = [...frame.querySelectorAll('p')].filter(({ textContent }) => /[^\s\u200b]/.test(textContent))
  const [first, last] = [lines[0], lines.at(-1)]
  if (!first || !last) return false
  const spare = Math.max(1, LEADING * Number.parseFloat(getComputedStyle(last).fontSize) || 0)
  return last.offsetTop + last.offsetHeight - first.offsetTop > frame.clientHeight + spare
}

/** A table grows with its rows, and at last over the end of the page. */
function isCutOff(element: SlideElement | undefined, shown: HTMLElement, { height }: DesignBody): boolean {
  return element?.type === 'table' ? element.y + shown.offsetHeight > height + 1 : isCut(shown)
}

interface CutTextProps {
  design: DesignBody
  theme: SlideTheme
  onMeasured: (ids: ReadonlySet<string>) => void
}

export function CutText({ design, theme, onMeasured }: CutTextProps) {
  const room = useRef<HTMLDivElement>(null)
  const slide = useMemo<Slide>(() => {
    const frames = design.pages.flatMap((_, page) =>
      shownElements(design, page).filter((one) => one.type === 'table' || (isTextFrame(one) && !storyIdOf(one))),
    )
    const elements = [...new Map(frames.map((frame) => [frame.id, frame as SlideElement])).values()]
    return { id: 'cut-text', schemaVersion: 2, elements, background: { type: 'none' } }
  }, [design])
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each change of the words
  useLayoutEffect(() => {
    const measure = () => {
      const frames = [...(room.current?.querySelectorAll<HTMLElement>('[data-frame]') ?? [])]
      const elementOf = ({ dataset }: HTMLElement) => slide.elements.find(({ id }) => id === dataset.frame)
      const cut = frames.filter((frame) => {
        const { firstElementChild: shown } = frame
        return shown instanceof HTMLElement && isCutOff(elementOf(frame), shown, design)
      })
      onMeasured(new Set(cut.map(({ dataset }) => dataset.frame ?? '')))
    }
    measure()
    document.fonts?.addEventListener('loadingdone', measure)
    return () => document.fonts?.removeEventListener('loadingdone', measure)
  }, [slide, onMeasured])
  if (!slide.elements.length) return null
  return (
    <div ref={room} className={styles.unseen} aria-hidden="true">
      <SlideView slide={slide} theme={theme} width={design.width} size={{ w: design.width, h: design.height }} wrap={framed} />
    </div>
  )
}

const framed = ({ id }: SlideElement, _: number, view: React.ReactNode) => (
  <div key={id} data-frame={id}>
    {view}
  </div>
)
