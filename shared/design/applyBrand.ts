// The colours and fonts of the brand on the open page.
import type { BrandKit } from '../records/document.ts'
import { boxOf } from '../slides/arrange.ts'
import type { Box, SlideElement } from '../slides/types.ts'
import { readableTextOn } from './brand.ts'
import { changeShown } from './changes.ts'
import { isTextFrame } from './threads.ts'
import type { DesignBody, DesignElement } from './types.ts'

const isWithin = (inner: Box, outer: Box) => {
  const [x, y] = [inner.x + inner.w / 2, inner.y + inner.h / 2]
  return x >= outer.x && x <= outer.x + outer.w && y >= outer.y && y <= outer.y + outer.h
}

export function applyBrand(design: DesignBody, { colorPrimary, fontHeading }: BrandKit): DesignBody {
  const changed = changeShown(design, ({ elements }) => {
    const shapes = elements.filter(({ type }) => type === 'shape')
    return {
      elements: elements.map((element): DesignElement => {
        if (element.type === 'shape') return { ...element, fill: { type: 'solid', color: colorPrimary } }
        if (!isTextFrame(element)) return element
        // Words in the colour of the shape below them could not be read.
        const isOnShape = shapes.some((shape) => shape.z <= element.z && isWithin(element, boxOf(shape as SlideElement)))
        const color = isOnShape ? readableTextOn(colorPrimary) : colorPrimary
        const paragraphs = element.paragraphs.map((paragraph) => ({
          ...paragraph,
          runs: paragraph.runs.map((run) => (run.color === '#ffffff' ? run : { ...run, color })),
        }))
        return { ...element, fontFamily: fontHeading, paragraphs } as DesignElement
      }),
    }
  })
  return { ...changed, brandApplied: true }
}
