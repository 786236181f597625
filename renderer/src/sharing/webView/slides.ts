// The slides of a deck as simple markup, one text each.
import { isObject } from '../../../../shared/records/common.ts'
import { slidesSnapshotHtml } from '../../../../shared/sharing/documentHtml.ts'

export function slidesToHtml(body: unknown): { slides: { id: string; html: string }[] } | null {
  const slides = isObject(body) && Array.isArray(body.slides) ? body.slides.filter(isObject) : []
  if (!slides.length) return null
  return {
    slides: slides.map((slide, at) => ({
      id: typeof slide.id === 'string' ? slide.id : `s${at}`,
      html: typeof slide.html === 'string' && slide.html ? slide.html : slidesSnapshotHtml({ slides: [slide] }),
    })),
  }
}
