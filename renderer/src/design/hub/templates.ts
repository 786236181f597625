// Finished designs to begin from. A file named `*.templates.ts` anywhere below `design/` exports `templates`, a list of these.
import { allElements } from '../../../../shared/design/changes.ts'
import { DESIGN_SIZES, type DesignSizePreset, findDesignSize } from '../../../../shared/design/sizes.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import { type BrandKit, DEFAULT_BRAND_KIT } from '../../../../shared/records/document.ts'
import { elementText, hasWords } from '../../../../shared/slides/text.ts'
import type { SlideElement } from '../../../../shared/slides/types.ts'

export interface DesignTemplate {
  id: string
  /** One of `DESIGN_CATEGORIES`. */
  category: string
  label: string
  /** The id of a size. */
  size: string
  build: (size: DesignSizePreset, kit: BrandKit) => DesignBody
}

const [GREEN, CLAY, SUN, NIGHT, SEA, SAND] = ['#1f4239', '#b4532f', '#c98a1b', '#17303a', '#2c5572', '#f3d9b8']
/** The colours that each has until there is a brand: in one colour they would all look alike. */
const OWN_COLOURS: Readonly<Record<string, readonly [primary: string, secondary: string]>> = {
  'publication-newsletter': [GREEN, SUN],
  'publication-menu': [CLAY, SUN],
  'publication-trifold': [SEA, SUN],
  'social-quote': [GREEN, SUN],
  'social-announcement': [CLAY, SUN],
  'social-stat': [CLAY, SAND],
  'social-cover': [NIGHT, SUN],
  'marketing-flyer': [GREEN, SUN],
  'marketing-promo': [SUN, CLAY],
  'marketing-card': [GREEN, CLAY],
  'presentation-cover': [SEA, CLAY],
  'presentation-section': [GREEN, SUN],
  'presentation-quote': [CLAY, SUN],
  'logo-wordmark': [GREEN, SUN],
  'logo-badge': [CLAY, SUN],
  'logo-banner': [SEA, SUN],
}
export function kitForTemplate(id: string, { kit, isSet }: { kit: BrandKit; isSet: boolean }): BrandKit {
  const own = isSet ? undefined : OWN_COLOURS[id]
  return own ? { ...kit, colorPrimary: own[0], colorSecondary: own[1] } : kit
}

export interface DesignCategory {
  id: string
  label: string
  icon: string
  tone: string
}
export const DESIGN_CATEGORIES: readonly DesignCategory[] = [
  { id: 'publication', label: 'Publications', icon: 'menu_book', tone: 'emerald' },
  { id: 'social', label: 'Social media', icon: 'tag', tone: 'sky' },
  { id: 'marketing', label: 'Marketing', icon: 'campaign', tone: 'amber' },
  { id: 'presentation', label: 'Presentations', icon: 'slideshow', tone: 'rose' },
  { id: 'logo', label: 'Logos & brand', icon: 'workspace_premium', tone: 'violet' },
]

const files = import.meta.glob<{ templates?: readonly DesignTemplate[] }>('../**/*.templates.ts', { eager: true })

export interface StartEntry {
  kind: 'template' | 'size'
  id: string
  label: string
  w: number
  h: number
}
export const designTemplates = (): DesignTemplate[] => Object.values(files).flatMap(({ templates }) => templates ?? [])

const wordsOf = (element: SlideElement) => (hasWords(element) ? `${element.id} ${elementText(element)}` : '')
let brought: ReadonlySet<string> | undefined
/** Whether the element stands there as a template has brought it, word for word. */
export function isTemplateText(element: SlideElement): boolean {
  brought ??= new Set(
    designTemplates().flatMap(({ size, build }) => {
      const preset = findDesignSize(size)
      return preset ? allElements(build(preset, DEFAULT_BRAND_KIT)).map(wordsOf) : []
    }),
  )
  return hasWords(element) && brought.has(wordsOf(element))
}

/** By category: its templates, then its sizes. */
export const designStartGroups = (): { id: string; label: string; entries: StartEntry[] }[] =>
  DESIGN_CATEGORIES.map(({ id, label }) => ({
    id,
    label,
    entries: [
      ...designTemplates().flatMap((template): StartEntry[] => {
        if (template.category !== id) return []
        const { w = 0, h = 0 } = findDesignSize(template.size) ?? {}
        return [{ kind: 'template', id: template.id, label: template.label, w, h }]
      }),
      ...DESIGN_SIZES.flatMap((size): StartEntry[] =>
        size.category === id ? [{ kind: 'size', id: size.id, label: size.label, w: size.w, h: size.h }] : [],
      ),
    ],
  })).filter(({ entries }) => entries.length)
