// The templates that come with the application.
import { bleedOff } from '../../../../shared/design/bleed.ts'
import { normalizeDesignBody } from '../../../../shared/design/body.ts'
import { reflowStories } from '../../../../shared/design/flow/reflow.ts'
import { DESIGN_TEMPLATES } from '../../../../shared/design/templates/catalogue.ts'
import { menu } from '../../../../shared/design/templates/menu.ts'
import { newsletter } from '../../../../shared/design/templates/newsletter.ts'
import { trifold } from '../../../../shared/design/templates/trifold.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import type { BrandKit } from '../../../../shared/records/document.ts'
import { textMeasure } from '../measure.ts'
import type { DesignTemplate } from './templates.ts'

/** Their text is laid out for the picture; the editor does it again with the fonts it has loaded. */
const publication = (id: string, label: string, make: (kit: BrandKit) => DesignBody, size = 'a4-portrait'): DesignTemplate => ({
  id: `publication-${id}`,
  category: 'publication',
  label,
  size,
  build: (_size, kit) => reflowStories(bleedOff(make(kit)), textMeasure(), kit),
})

export const templates: readonly DesignTemplate[] = [
  publication('newsletter', 'Newsletter', newsletter),
  publication('menu', 'Menu', menu),
  publication('trifold', 'Trifold leaflet', trifold, 'a4-landscape'),
  ...DESIGN_TEMPLATES.map(
    ({ id, category, label, sizeId, build }): DesignTemplate => ({
      ...{ id, category, label, size: sizeId },
      build: ({ w, h, category: kind }, kit) => {
        const content = { schemaVersion: 1, width: w, height: h, category: kind, brandApplied: true, ...build(w, h, kit) }
        const design = normalizeDesignBody(content)
        // These go to a printer, the others to a screen.
        return category === 'marketing' ? bleedOff(design) : design
      },
    }),
  ),
]
