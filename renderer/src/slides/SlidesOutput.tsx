// A deck to be looked at only, inside another document: its slides one by one.
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import { resolveTheme } from '../../../shared/slides/themes.ts'
import { SlideView } from '../elements/index.ts'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import styles from './SlidesOutput.module.css'

export default function SlidesOutput({ body, width, onShape }: DocumentOutputProps) {
  const { slides, theme } = useMemo(() => migrateSlidesBody(body), [body])
  const [index, setIndex] = useState(0)
  const report = useRef(onShape)
  report.current = onShape
  useLayoutEffect(() => report.current({ aspect: 9 / 16 }), [])
  const at = Math.min(index, slides.length - 1)
  const slide = slides[at]
  if (!slide) return <p>This deck has no slides yet.</p>
  return (
    <div className={styles.output}>
      <SlideView slide={slide} theme={resolveTheme(theme)} width={width} />
      {slides.length > 1 && (
        <div className={styles.controls}>
          <IconButton small icon="chevron_left" label="Previous slide" disabled={at === 0} onClick={() => setIndex(at - 1)} />
          <span data-testid="embed-slide-index">
            {at + 1} / {slides.length}
          </span>
          <IconButton small icon="chevron_right" label="Next slide" disabled={at === slides.length - 1} onClick={() => setIndex(at + 1)} />
        </div>
      )}
    </div>
  )
}
