// Where drawings begin: a size for what they are for, and those that are there already.
import { blankDrawBody, DRAW_SIZES, type DrawSizeCategory } from '../../../../shared/draw/doc/olderBody.ts'
import { type HubGroup, SizesHub } from '../../documents/index.ts'

const INTRO =
  'Vector and painting in one studio. Draw bezier paths with the pen tool, combine them with pathfinder booleans, and paint on pixel layers with brushes and blend modes — in the same document, the same layer stack and the same export.'

const CATEGORIES: readonly (Omit<HubGroup, 'id' | 'sizes'> & { id: DrawSizeCategory })[] = [
  { id: 'canvas', label: 'Canvas', icon: 'brush', tone: 'rose', blurb: 'Room for illustrations and paintings.' },
  { id: 'print', label: 'Print', icon: 'print', tone: 'sky', blurb: 'Sheets as they leave the printer.' },
  { id: 'screen', label: 'Screen', icon: 'desktop_windows', tone: 'violet', blurb: 'For pages, posts and stories.' },
  { id: 'icon', label: 'Icons', icon: 'category', tone: 'emerald', blurb: 'Small marks on a clear ground.' },
]
const GROUPS: readonly HubGroup[] = CATEGORIES.map((category) => ({
  ...category,
  sizes: DRAW_SIZES.filter((size) => size.category === category.id).map((size) => ({
    id: size.id,
    label: size.label,
    w: size.w,
    h: size.h,
    ...(size.transparent && { transparent: true }),
    build: () => blankDrawBody(size),
  })),
}))

export default function DrawHub() {
  return (
    <SizesHub
      docType="draw"
      title="OmbrixDraw"
      intro={INTRO}
      groups={GROUPS}
      own={{
        title: 'Your artwork',
        none: 'No artwork yet. Pick an artboard size above to start.',
        untitled: 'Untitled artwork',
      }}
    />
  )
}
