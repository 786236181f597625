// A page of a design to be looked at, with what its master adds.
import { memo, useMemo } from 'react'
import { masterForPage, pageCountOf, pageNumberOf, resolveMasterElements } from '../../../../shared/design/pages.ts'
import { DESIGN_CANVAS_THEME } from '../../../../shared/design/theme.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import { inFront } from '../../../../shared/slides/arrange.ts'
import type { Slide, SlideElement } from '../../../../shared/slides/types.ts'
import { SlideView } from '../../elements/index.ts'
import { visibleOf } from '../editor/reach.ts'

/** Below what stands on the page itself. */
export function masterElements(design: DesignBody, index: number): SlideElement[] {
  const master = masterForPage(design, design.pages[index])
  if (!master) return []
  const visible = visibleOf(design, master.elements)
  const numbers = { page: pageNumberOf(design, index), pages: pageCountOf(design) }
  return resolveMasterElements({ elements: visible }, numbers) as SlideElement[]
}

interface PageViewProps {
  design: DesignBody
  index: number
  width: number
}

export const PageView = memo(function PageView({ design, index, width }: PageViewProps) {
  const page = design.pages[index]
  const { masters, layers, pages, pageNumberStart } = design
  // biome-ignore lint/correctness/useExhaustiveDependencies: nothing else of the design is on the page
  const slide = useMemo<Slide>(() => {
    const all = [...inFront(masterElements(design, index)), ...inFront(visibleOf(design, page?.elements ?? []))]
    return {
      id: page?.id ?? '',
      schemaVersion: 2,
      elements: all.map((element, z) => ({ ...element, z })),
      ...(page && { background: page.background }),
    }
  }, [page, masters, layers, pages.length, pageNumberStart, index])
  const size = useMemo(() => ({ w: design.width, h: design.height }), [design.width, design.height])
  return <SlideView slide={slide} theme={DESIGN_CANVAS_THEME} width={width} size={size} />
})
