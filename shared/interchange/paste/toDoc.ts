// Whatever arrives, as the blocks of a text.
import { type DocNode, normaliseLines, paragraphNode, pickBestForm, tableNode } from '../forms.ts'
import { cameAsPicture, joinLosses, pictureFrom } from '../losses.ts'
import { plainTextOfNodes } from '../nodes.ts'
import { addressOfSvg, fitInto, isSafeLink } from './pictures.ts'
import { explainInsertRefusal, nothingToInsert, unsafeLink } from './refusals.ts'
import type { Conversion, Converted } from './types.ts'

const WIDEST = 640

const made = (content: DocNode[], lossy: readonly string[] = []): Converted<'doc'> => ({
  ok: true,
  body: { kind: 'doc', content: structuredClone(content), text: plainTextOfNodes(content) },
  lossy: [...lossy],
})
const picture = (src: string, alt: string, width?: number): DocNode => ({ type: 'image', attrs: { src, alt, ...(width && { width }) } })

export const toDoc: Conversion<'doc'> = ({ body, forms, verb }) => {
  if (body?.kind === 'doc') return body.content.length ? made(body.content as DocNode[]) : nothingToInsert(verb)
  // Rows and plain text say less than the table or paragraphs made of them, which stand behind them in some offers.
  const best = pickBestForm(forms, ['docNodes', 'image', 'svg', 'link']) ?? pickBestForm(forms, ['rows', 'text'])
  switch (best?.kind) {
    case 'docNodes':
      return best.value.length ? made(best.value, best.lossy) : nothingToInsert(verb)
    case 'rows':
      return best.value.rows.length ? made([tableNode(best.value)], best.lossy) : nothingToInsert(verb)
    case 'image': {
      const { src, alt = '', width } = best.value
      return made([picture(src, alt, width && Math.min(width, WIDEST))], best.lossy)
    }
    case 'svg': {
      const { width, height, app, vector } = best.value
      const size = fitInto({ width, height }, { width: WIDEST, height: Number.POSITIVE_INFINITY })
      const note = body || !vector ? [cameAsPicture(app)] : []
      return made([picture(addressOfSvg(best.value), pictureFrom(app), size.width)], joinLosses(note, best.lossy))
    }
    case 'link': {
      const { href, label } = best.value
      if (!isSafeLink(href)) return unsafeLink()
      const link: DocNode = { type: 'text', text: label || href, marks: [{ type: 'link', attrs: { href } }] }
      return made([{ type: 'paragraph', content: [link] }], best.lossy)
    }
    case 'text':
      return best.value.trim() ? made(normaliseLines(best.value).split('\n').map(paragraphNode), best.lossy) : nothingToInsert(verb)
    default:
      return explainInsertRefusal(body, 'doc', verb)
  }
}
