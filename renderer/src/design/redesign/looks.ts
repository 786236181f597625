// One text in every look. They are laid out in small steps, so that typing goes on meanwhile.
import { useEffect, useState } from 'react'
import type { LayoutPlan } from '../../../../shared/design/plan/advice.ts'
import { type DesignPlanInput, type PlannedDesign, planDesign } from '../../../../shared/design/plan/build.ts'
import { LAYOUT_STYLES } from '../../../../shared/design/plan/looks.ts'
import { type DesignText, storyPlainText } from '../../../../shared/design/text.ts'
import { loadFonts } from '../fonts.ts'
import { textMeasure } from '../measure.ts'

export const MOST_PAGES = 24
const SLICE_MS = 12
const FONTS = ['16px Inter', '700 16px Inter', 'italic 16px Inter']

export type Looks = ReadonlyMap<string, PlannedDesign>
/** The text that a look was laid out from: a later one is not in it yet. */
const texts = new WeakMap<PlannedDesign, DesignText>()
export const isLookOf = (look: PlannedDesign, content: DesignText): boolean => texts.get(look) === content
const rest = () => new Promise((done) => setTimeout(done))

/** Columns are chosen for one look; the others keep their own. */
function planFor(styleId: string, plan: LayoutPlan): LayoutPlan {
  const { columns: _, ...others } = plan
  return styleId === plan.styleId ? plan : others
}

type LooksInput = Pick<DesignPlanInput, 'size' | 'brand'> & { content: DesignText; plan: LayoutPlan }

/** False as soon as nobody waits any more. */
export async function layOutLooks(
  { plan, ...input }: LooksInput,
  { isWanted, onLook }: { isWanted: () => boolean; onLook: (styleId: string, look: PlannedDesign) => void },
): Promise<void> {
  let start = performance.now()
  for (const style of LAYOUT_STYLES) {
    const steps = planDesign({ ...input, style, plan: planFor(style.id, plan), measure: textMeasure(), maxPages: MOST_PAGES })
    let step = steps.next()
    while (!step.done) {
      if (performance.now() - start > SLICE_MS) {
        await rest()
        if (!isWanted()) return
        start = performance.now()
      }
      step = steps.next()
    }
    texts.set(step.value, input.content)
    onLook(style.id, step.value)
  }
}

async function loadFontsFor(content: DesignText, brand: LooksInput['brand']): Promise<void> {
  if (!document.fonts) return
  const fonts = [brand?.fontHeading, brand?.fontBody].flatMap((family) => (family ? [`16px ${family}`, `700 16px ${family}`] : []))
  const letters = [...new Set(storyPlainText(content))].join('')
  // Without one of them the lines are a little off until the editor sets them again.
  await loadFonts([...FONTS, ...fonts], letters).catch((fault: unknown) => console.error('[design] a font could not be loaded', fault))
}

/** The looks of the last text stay until those of the next one are there. */
export function useLooks({ content, size, brand, plan }: Omit<LooksInput, 'plan'> & { plan: LayoutPlan | null }): Looks {
  const [looks, setLooks] = useState<Looks>(new Map())
  useEffect(() => {
    if (!plan) return setLooks(new Map())
    let isOpen = true
    const run = async () => {
      await loadFontsFor(content, brand)
      const isWanted = () => isOpen
      const onLook = (id: string, look: PlannedDesign) => setLooks((before) => new Map(before).set(id, look))
      if (isOpen) await layOutLooks({ content, size, plan, ...(brand && { brand }) }, { isWanted, onLook })
    }
    run().catch((fault: unknown) => console.error('[design] a look could not be laid out', fault))
    return () => {
      isOpen = false
    }
  }, [content, size, brand, plan])
  return looks
}
