// Where designs begin: a size or a template for what they are for, and those that are there already.
import { useEffect, useMemo } from 'react'
import { usualBleed } from '../../../../shared/design/bleed.ts'
import { blankDesign, newDesignBody, normalizeDesignBody } from '../../../../shared/design/body.ts'
import { DESIGN_SIZES, type DesignSizePreset, findDesignSize, isPrintedSize } from '../../../../shared/design/sizes.ts'
import { type HubGroup, type HubTemplate, SizesHub } from '../../documents/index.ts'
import { useBrandKitStore } from '../brand/brandKit.ts'
import { PageView } from '../page/PageView.tsx'
import { DESIGN_CATEGORIES, designTemplates, kitForTemplate } from './templates.ts'

const INTRO =
  'A free-form page designer. Place anything anywhere, thread a story through linked text frames, lay pages out on master pages with real margins, columns and guides, and send it to print with bleed and crop marks.'

const PUBLICATION_PAGES = 4
const BLURBS: Readonly<Record<string, string>> = {
  publication: `Opens as a ${PUBLICATION_PAGES}-page document with margins, a column grid and a master page ready to use.`,
}

/** Nobody thinks of the knife before the pages come back from the printer. */
function blankPages(size: DesignSizePreset) {
  const blank = size.category === 'publication' ? newDesignBody(size, PUBLICATION_PAGES) : blankDesign(size)
  return isPrintedSize(size) ? { ...blank, bleed: usualBleed({ width: size.w, height: size.h, category: size.category }) } : blank
}

export default function DesignHub() {
  const kit = useBrandKitStore((state) => state.kit)
  const isSet = useBrandKitStore((state) => state.isSet)
  useEffect(() => void useBrandKitStore.getState().load(), [])
  const groups = useMemo(
    () =>
      DESIGN_CATEGORIES.map((category): HubGroup => {
        const templates = designTemplates()
          .filter((template) => template.category === category.id)
          .map(({ id, label, size: sizeId, build }): HubTemplate => {
            const size = findDesignSize(sizeId)
            const body = size && normalizeDesignBody(build(size, kitForTemplate(id, { kit, isSet })))
            return {
              ...{ id, label, w: size?.w ?? 1, h: size?.h ?? 1 },
              build: body ? () => body : null,
              preview: (width) => body && <PageView design={body} index={0} width={width} />,
            }
          })
        return {
          ...category,
          blurb: BLURBS[category.id] ?? 'A single-page canvas at a fixed size.',
          sizes: DESIGN_SIZES.filter((size) => size.category === category.id).map((size) => ({
            ...size,
            build: () => blankPages(size),
          })),
          ...(templates.length && { templates }),
        }
      }),
    [kit, isSet],
  )
  return (
    <SizesHub
      docType="design"
      title="OmbrixDesign"
      intro={INTRO}
      groups={groups}
      own={{
        title: 'Your documents',
        none: 'Nothing here yet. Pick a page size or a template above to start.',
        untitled: 'Untitled design',
      }}
    />
  )
}
