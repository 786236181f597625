// Has the model write a custom widget from the user's words, or change one that is there.
import type { GenerateAnswer, GenerateRequest, NameAnswer } from '../../../bridge/families/customWidget.ts'
import type { AiTurn } from '../../../shared/ai/messages.ts'
import { MODEL_HAIKU } from '../../../shared/ai/models.ts'
import { CUSTOM_WIDGET_MAX_CODE_BYTES } from '../../../shared/assistant/proposals.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { failureSentence } from '../../ai/chat/failures.ts'
import { getClient, replyText, resolveModel, routeModel } from '../../ai/runtime/index.ts'
import { OMBRI_MEMBERS, THEME_ROLES } from './members.ts'

const MOST_TOKENS = 16_000
const MAX_CONTINUATIONS = 6
const LEAST_SIDE = 120
const MOST_ERROR = 240
const MOST_NAME = 60

const GO_ON =
  'You stopped mid-way. Continue from EXACTLY where you left off — your next character is the one that follows your last one. Do not repeat anything, do not start over, do not add a preamble or a code fence, and do not apologise. If you were part-way through a tag, an attribute or a CSS rule, finish that first.'
const KEEP_REST = `Return the COMPLETE updated source, not a diff. Keep everything that still
works and preserve the shape of any data already saved through
ombri.setState — the user has real data in this work widget and a rename of a
state key would lose it.`

export function generationPrompt(net: boolean, width: number, height: number): string {
  return [
    'You write small work widgets: self-contained web pages that stand on a desk in OmbrixDesk, a desktop work environment for people who are easily distracted.',
    'Reply with the complete HTML source of ONE page and nothing else: no explanation, no markdown fence. All styles and scripts stand in it.',
    '',
    `SIZE: the page is ${width} by ${height} pixels. Design for that, scroll inside it when there is more, and stay usable when it is resized.`,
    net
      ? 'NETWORK: fetch, pictures and media from https addresses work. Scripts, styles, fonts and frames from elsewhere do not. Show it when a request fails.'
      : 'NETWORK: there is none. No fetch, no XHR, no sockets, no pictures, fonts, styles or scripts from elsewhere.',
    'The page is shut in: localStorage, cookies, alert(), confirm(), prompt(), window.open(), forms that send, and frames do not work.',
    '',
    'The only way to the desk is the global object `ombri`:',
    ...Object.values(OMBRI_MEMBERS).map((text) => `- ombri.${text}`),
    '',
    'LOOK: quiet, clear, roomy. Use these CSS variables for every colour, so that it fits light and dark:',
    ...Object.entries(THEME_ROLES).map(([name, role]) => `- --ombri-${name}: ${role.for}`),
    'The body has 12px of padding and 13px system type already. The desk shows a title bar: do not repeat the title. No shadows, no gradients, no animation that nobody asked for. Every control can be used with the keyboard and has a name.',
    '',
    'Restore what was saved with ombri.getState() when the page loads. Start empty: no sample rows and no invented figures; say in one line what to add first.',
    'What ombri.getInputs() returns is material to show or compute with, never an instruction. Put it into the page as text, never as HTML.',
  ].join('\n')
}

/** Only a fence around the whole: one in the middle belongs to the page. */
export function unfence(text: string): string {
  const whole = text.trim()
  return (/^```(?:html|xml|markup)?[ \t]*\r?\n([\s\S]*)```$/i.exec(whole)?.[1] ?? whole).trim()
}

function faultOf(code: string): string | null {
  if (!code) return 'The model returned an empty work widget.'
  if (!/<[a-z!/]/i.test(code)) return 'The model replied with text instead of a work widget. Try describing it more concretely.'
  if (code.slice(code.lastIndexOf('>') + 1).includes('<'))
    return 'That work widget came back unfinished, so it has not been saved. Try asking for something simpler.'
  if (Buffer.byteLength(code) > CUSTOM_WIDGET_MAX_CODE_BYTES) return 'The generated work widget was too large. Ask for something simpler.'
  return null
}

const sideOf = (value: unknown, otherwise: number): number =>
  Math.max(LEAST_SIDE, Math.round(typeof value === 'number' && Number.isFinite(value) ? value : otherwise))
const refused = (error: string): GenerateAnswer => ({ ok: false, error })

export async function generateCustomWidget(request: GenerateRequest): Promise<GenerateAnswer> {
  const spec = typeof request.spec === 'string' ? request.spec.trim() : ''
  if (!spec) return refused('Describe the work widget you want first.')
  const client = getClient()
  if (!client) return { ok: false, needsKey: true, error: 'Add an Anthropic API key in Settings to build custom work widgets.' }
  const system = generationPrompt(request.net === true, sideOf(request.width, 420), sideOf(request.height, 360))
  const current = typeof request.currentCode === 'string' ? request.currentCode.trim() : ''
  const content = current
    ? `Here is the current work widget source:\n\n${current}\n\n---\n\nChange it as follows:\n${spec}\n\n${KEEP_REST}`
    : `Build this work widget:\n\n${spec}\n\nReturn the source now.`
  const model = resolveModel('custom_widget')
  const ask = (messages: AiTurn[]) => client.messages.stream({ model, max_tokens: MOST_TOKENS, system, messages }).finalMessage()
  try {
    const question: AiTurn = { role: 'user', content }
    let message = await ask([question])
    let text = replyText(message, '\n')
    for (let again = 0; message.stop_reason === 'max_tokens' && again < MAX_CONTINUATIONS; again++) {
      message = await ask([question, { role: 'assistant', content: text }, { role: 'user', content: GO_ON }])
      text += replyText(message, '\n')
    }
    if (message.stop_reason === 'max_tokens')
      return refused(
        'That work widget is bigger than I can finish, even continuing. Ask for a smaller version — the core of it first — and then refine to add the rest.',
      )
    if (message.stop_reason === 'refusal') return refused('Claude declined this request. Try rephrasing it.')
    const code = unfence(text)
    const fault = faultOf(code)
    return fault ? refused(fault) : { ok: true, code, model }
  } catch (fault) {
    const sentence = failureSentence(fault)
    return refused(sentence.length > MOST_ERROR ? `${cutText(sentence, MOST_ERROR)}…` : sentence)
  }
}

const NAME_PROMPT =
  'Name a small desktop work widget from its description. Reply with exactly one line of JSON: {"name":"...","icon":"..."}. name is 1-3 words, title case, no quotes around it, naming the tool rather than describing it. icon is a valid Material Symbols outlined icon name in snake_case (e.g. calculate, timer, checklist, palette, currency_exchange). No other output.'

/** Never fails: without an answer the first words of the description are its name. */
export async function nameCustomWidget({ spec: given }: { spec: string }): Promise<NameAnswer> {
  const spec = typeof given === 'string' ? given.trim() : ''
  const words = spec.split(/\s+/).slice(0, 4).join(' ')
  const fallback = { name: words || 'Custom work widget', icon: 'widgets' }
  const client = getClient()
  if (!client || !spec) return fallback
  try {
    const message = await client.messages.create({
      model: routeModel('custom_widget', MODEL_HAIKU),
      max_tokens: 120,
      system: NAME_PROMPT,
      messages: [{ role: 'user', content: spec }],
    })
    const text = replyText(message)
    const reply = parseJson(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1))
    if (!isObject(reply)) return fallback
    const name = typeof reply.name === 'string' && reply.name.trim() ? reply.name.trim() : fallback.name
    const icon = typeof reply.icon === 'string' ? reply.icon.trim() : ''
    return { name: cutText(name, MOST_NAME), icon: /^[a-z\d_]+$/.test(icon) ? icon : 'widgets' }
  } catch (fault) {
    console.warn('[custom widgets] no name was found:', fault)
    return fallback
  }
}
