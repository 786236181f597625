// Whatever arrives, as a work widget.
import { startSizeFor } from '../../widgetSizes.ts'
import { markdownTableOfTexts, normaliseLines, pickBestForm } from '../forms.ts'
import { cameAsPicture, joinLosses } from '../losses.ts'
import { addressOfSvg, fitInto, linkText } from './pictures.ts'
import { explainInsertRefusal } from './refusals.ts'
import type { Conversion, Converted } from './types.ts'

export const toWidget: Conversion<'widget'> = ({ body, forms, verb }): Converted<'widget'> => {
  const made = (
    widgetKind: string,
    content: string,
    lossy: readonly string[],
    given?: { width: number; height: number },
  ): Converted<'widget'> => ({
    ok: true,
    body: {
      kind: 'widget',
      widgetKind,
      title: '',
      content,
      ...(given ?? startSizeFor(widgetKind) ?? { width: 240, height: 200 }),
      color: null,
    },
    lossy: [...lossy],
  })
  if (body?.kind === 'widget') return { ok: true, body: { ...body }, lossy: [] }
  const best = pickBestForm(forms, ['rows', 'docNodes', 'image', 'svg', 'text', 'link'])
  switch (best?.kind) {
    case 'rows':
      return made('markdown', markdownTableOfTexts(best.value.rows), best.lossy, { width: 460, height: 360 })
    case 'docNodes':
      return made('page', JSON.stringify({ type: 'doc', content: best.value }), best.lossy, { width: 480, height: 400 })
    case 'image':
      return made('image', best.value.src, best.lossy, { width: 360, height: 280 })
    case 'svg': {
      const { width, height } = fitInto(best.value, { width: 640, height: 640 })
      const size = { width: Math.max(160, width), height: Math.max(120, height) }
      return made('image', addressOfSvg(best.value), joinLosses([cameAsPicture(best.value.app)], best.lossy), size)
    }
    case 'text':
    case 'link': {
      const text = best.kind === 'link' ? linkText(best.value) : normaliseLines(best.value).trim()
      return text ? made('sticky', text, best.lossy) : explainInsertRefusal(body, 'widget', verb)
    }
    default:
      return explainInsertRefusal(body, 'widget', verb)
  }
}
