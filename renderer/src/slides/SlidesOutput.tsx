// A deck to be looked at only, inside another document: its slides one by one.
import { useLayoutEffect, useMemo, useRef } from 'react'
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import { resolveTheme } from '../../../shared/slides/themes.ts'
import { PagedOutput } from '../editorKit/index.ts'
import { SlideView } from '../elements/index.ts'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'

export default function SlidesOutput({ body, width, onShape }: DocumentOutputProps) {
  const { slides, theme } = useMemo(() => migrateSlidesBody(body), [body])
  const report = useRef(onShape)
  report.current = onShape
  useLayoutEffect(() => report.current({ aspect: 9 / 16 }), [])
  if (!slides.length) return <p>This deck has no slides yet.</p>
  return (
    <PagedOutput noun="slide" count={slides.length}>
      {(at) => slides[at] && <SlideView slide={slides[at]} theme={resolveTheme(theme)} width={width} />}
    </PagedOutput>
  )
}
