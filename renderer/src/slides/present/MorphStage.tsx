// From one slide to the next: what stands on both glides to its new place, what is new fades in.
import { useEffect, useState } from 'react'
import type { Slide, SlideElement, SlideTheme } from '../../../../shared/slides/types.ts'
import { ElementView, SlideView } from '../../elements/index.ts'
import { MORPH_MS } from './motion.ts'

interface MorphStageProps {
  previous: Slide
  current: Slide
  theme: SlideTheme
  width: number
}

function before(element: SlideElement, previous: Slide): SlideElement {
  const old = previous.elements.find(({ id, type }) => id === element.id && type === element.type)
  if (!old) return { ...element, opacity: 0 }
  const { x, y, w, h, opacity = 1, rotation = 0 } = old
  return { ...element, x, y, w, h, opacity, rotation }
}

export function MorphStage({ previous, current, theme, width }: MorphStageProps) {
  const [isMoving, setMoving] = useState(false)
  useEffect(() => {
    // The old places have to be on the screen first.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setMoving(true))
    })
    return () => cancelAnimationFrame(frame)
  }, [])
  return (
    <div data-testid="morph">
      <SlideView
        slide={current}
        theme={theme}
        width={width}
        wrap={(element) => (
          <ElementView
            key={element.id}
            element={isMoving ? { ...element, opacity: element.opacity ?? 1, rotation: element.rotation ?? 0 } : before(element, previous)}
            transitionMs={MORPH_MS}
          />
        )}
      />
    </div>
  )
}
