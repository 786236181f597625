// The step of a wire that has an instruction: the source's text goes in, what is written into the target comes out.
import { cutText } from '../../../shared/cutText.ts'
import { getWidget } from '../../db/widgetRecords.ts'
import { isDeskOfSeveral } from '../../knowledge/content/index.ts'
import { describeWidgetForAgent } from '../agents/describe.ts'
import { askModel, isReady, type Refused, refused, withoutFence, withoutKey } from './askModel.ts'

const MOST_SOURCE = 8000
const MOST_TARGET = 1500
const SYSTEM =
  'You are a transform step in a no-code pipeline on a visual canvas. You receive the content of a SOURCE work widget and an instruction, and you return the transformed text that will be written verbatim into a TARGET work widget. Return ONLY the transformed text. No preamble, no labels, no quotes, no explanation, no markdown code fences. The first character of your reply is the first character of the content. If the instruction does not apply to this source, return the single token SKIP.'
const quoted = (text: string) => `"""\n${text}\n"""`

export type Transformed = { ok: true; result: string } | { ok: true; skipped: true } | Refused

/** `liveText`: what the window reads on the page of a browser. */
export async function runTransform(sourceId: string, targetId: string, verb: string, liveText?: string): Promise<Transformed> {
  const [source, target] = [getWidget(sourceId), getWidget(targetId)]
  if (!source || !target) return refused('A wired work widget no longer exists.')
  if (!isReady()) return withoutKey()
  if (!verb.trim()) return refused('This transform wire has no instruction yet.')
  // Such a wire runs by itself, whoever has drawn it.
  const { content } = await describeWidgetForAgent(source, isDeskOfSeveral(source.taskId) ? undefined : liveText)
  const text = cutText(content.trim(), MOST_SOURCE)
  // A line in parentheses says why there is nothing to read.
  if (!text || /^\([^()\n]*\)$/.test(text)) return { ok: true, skipped: true }
  const present = cutText(target.content.trim(), MOST_TARGET)
  const answer = await askModel({
    purpose: 'wire_transform',
    maxTokens: 4096,
    system: SYSTEM,
    content: [
      `Instruction: ${verb.trim()}`,
      `Source content:\n${quoted(text)}`,
      ...(present ? [`For reference, the target currently contains:\n${quoted(present)}`] : []),
      'Return the transformed text for the target now.',
    ].join('\n\n'),
    sentences: { declined: 'Claude declined this transform.', tooLong: 'Source content is too large for this transform.' },
  })
  if (!answer.ok) return answer
  // What is written over the target must be whole.
  if (answer.isCut) return refused('The answer was cut off. Ask for less at once.')
  return !answer.text || answer.text.toUpperCase() === 'SKIP'
    ? { ok: true, skipped: true }
    : { ok: true, result: withoutFence(answer.text) }
}
