// Puts what AI made of a text back where the text came from.
import { cutText } from '../../../../shared/cutText.ts'
import type { DocNode } from '../../../../shared/interchange/forms.ts'
import { tallyDocContent } from '../../../../shared/interchange/nodes.ts'
import { addBesideWidget } from '../../desk/index.ts'
import { treeOfBody } from '../../lib/richText/body.ts'
import type { TextToTransform } from '../../lib/services/assistant.ts'
import { changeWidget, findWidget } from '../apply/onDesk.ts'
import { writeText } from '../apply/widgetText.ts'

/** Their content is the text itself, so that a part of it can be exchanged. */
const PLAIN_KINDS: ReadonlySet<string> = new Set(['sticky', 'note', 'markdown', 'scratchpad'])
const WHOLE_KINDS: ReadonlySet<string> = new Set([...PLAIN_KINDS, 'page', 'card'])
const MOST_STICKY = 2000
const GONE = 'The work widget that this text came from is no longer there. Copy the result to keep it.'

/** Pictures, embeds and footnotes of a page, which no answer can bring back. */
function holdsMoreThanWords(content: string): boolean {
  const { images, other } = tallyDocContent((treeOfBody(content)?.content ?? []) as DocNode[])
  return images + other.size > 0
}

/** A sentence when it could not be written. */
export async function applyResult({ label, text, widgetId, wholeContent }: TextToTransform, result: string): Promise<string | null> {
  const found = widgetId ? await findWidget(widgetId) : null
  if (!found) return GONE
  const { kind, content } = found.widget
  const at = !wholeContent && text && PLAIN_KINDS.has(kind) ? content.indexOf(text) : -1
  if (wholeContent && kind === 'page' && holdsMoreThanWords(content)) {
    await addBesideWidget({ sourceWidgetId: found.widget.id, kind, content: writeText(kind, '', result, 'replace') ?? '' })
    return null
  }
  const next =
    at >= 0
      ? content.slice(0, at) + result + content.slice(at + text.length)
      : wholeContent && WHOLE_KINDS.has(kind)
        ? writeText(kind, content, result, 'replace')
        : null
  if (next !== null) return (await changeWidget(found, { content: next }, label)) ? null : GONE
  await addBesideWidget({ sourceWidgetId: found.widget.id, kind: 'sticky', content: cutText(result, MOST_STICKY) })
  return null
}
