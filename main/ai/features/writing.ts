// Texts that the model changes by an instruction, or drafts for a document. Whoever asked shows them before anything changes.
import type { TextRewrite, WrittenHtml, WrittenText } from '../../../bridge/families/ai.ts'
import { GROUNDING_RULE } from '../review/index.ts'
import { askModel, isReady, refused, withoutFence, withoutKey } from './askModel.ts'

/** More would come back without its end, and the end would be lost with the old text. */
const LONGEST = 12_000
const TOO_LONG = 'This text is too long to rewrite at once. Select up to 12,000 characters.'
const REWRITE_TOKENS = 8000
const DRAFT_TOKENS = 2000

export const HTML_FORM =
  'Reply with a single HTML fragment and nothing else: no preamble, no code fences, no <html>/<body> wrapper. Use only these tags: h1, h2, h3, h4, p, ul, ol, li, blockquote, pre, code, table, thead, tbody, tr, th, td, strong, em, u, s, sub, sup, a, mark, span, img, hr, br. For colour, font or alignment use an inline style limited to color, background-color, font-family, font-size and text-align (for example <span style="color: #b91c1c">). Do not use classes, ids, scripts or any other attribute.'
export const STYLE =
  ' Write in plain, confident, human prose. Do not use em dashes or emoji. Do not use a bold label followed by a colon as a heading substitute; write real sentences.'

const ASSIST = (kind: string) =>
  `You are an inline writing assistant inside a visual workspace. You receive a block of text and an instruction, and you return the rewritten text that will be applied in place.${kind && ` The text comes from a ${kind} work widget; preserve its formatting conventions.`} Return ONLY the resulting text. No preamble, no labels, no quotes, no explanation, no markdown code fences. The first character of your reply is the first character of the result. Preserve the original language unless the instruction is to translate.`
const DRAFT = `You are a writing assistant embedded in a rich-text document editor. The user asks you to draft content, which will be previewed and then inserted at their cursor. Produce a genuinely useful, well-structured draft. ${HTML_FORM}${STYLE}${GROUNDING_RULE}`
const REWRITE = `You transform a passage of a document according to an instruction. Return ONLY the transformed passage, preserving the original meaning unless the instruction says otherwise. Do not add commentary or wrap the result in quotes. ${HTML_FORM}${STYLE} Rewriting is not licence to add: carry over only the facts the passage already contains, and never introduce a figure, name, date or claim that was not in it.`

const CUT = 'The answer stopped before its end, so nothing was changed. Try again with less text.'
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

export async function transformText(input: TextRewrite & { kind?: string }): Promise<WrittenText> {
  if (!isReady()) return { ...withoutKey(), error: 'No Anthropic API key set. Open Settings, then AI and API keys, to paste one.' }
  const [text, instruction] = [textOf(input.text), textOf(input.instruction).trim()]
  if (!instruction) return refused('No AI Assist instruction was given.')
  if (!text.trim()) return refused('There is no text to work on.')
  if (text.length > LONGEST) return refused(TOO_LONG)
  const answer = await askModel({
    purpose: 'wire_transform',
    system: ASSIST(textOf(input.kind)),
    content: `Instruction: ${instruction}\n\nText:\n"""\n${text}\n"""\n\nReturn the resulting text now.`,
    maxTokens: REWRITE_TOKENS,
    sentences: { declined: 'Claude declined this request.', tooLong: 'The selected text is too large for this action.' },
  })
  if (!answer.ok) return answer
  if (answer.isCut) return refused(CUT)
  // A text that is a block of code stays one.
  const result = text.trimStart().startsWith('```') ? answer.text : withoutFence(answer.text)
  return result ? { ok: true, result } : refused('Claude returned an empty result.')
}

export async function askForHtml(system: string, content: string, maxTokens: number): Promise<WrittenHtml> {
  const sentences = { declined: 'Claude declined this request. Try rephrasing it.' }
  const answer = await askModel({ purpose: 'doc_rewrite', system, content, maxTokens, sentences })
  if (!answer.ok) return answer
  if (answer.isCut) return refused(CUT)
  return answer.text ? { ok: true, html: withoutFence(answer.text) } : refused('Empty response from model.')
}

export async function suggestDocContent(input: { prompt: string }): Promise<WrittenHtml> {
  if (!isReady()) return withoutKey()
  const prompt = textOf(input.prompt).trim()
  return prompt ? askForHtml(DRAFT, prompt, DRAFT_TOKENS) : refused('Describe what you want to write.')
}

export async function rewriteSelection(input: TextRewrite): Promise<WrittenHtml> {
  if (!isReady()) return withoutKey()
  const [text, instruction] = [textOf(input.text).trim(), textOf(input.instruction).trim()]
  if (!text) return refused('Select some text to rewrite first.')
  if (!instruction) return refused('Describe how to change the selection.')
  if (text.length > LONGEST) return refused(TOO_LONG)
  return askForHtml(REWRITE, `Instruction: ${instruction}\n\nPassage:\n${text}`, REWRITE_TOKENS)
}
