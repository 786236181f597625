// What a custom widget is made of: its description, the code made from that, and the data that its user has entered.
import { type Mention, splitMentionSegments } from '../mentions/mentions.ts'
import { isObject, parseJson } from '../records/common.ts'
import { readWidgetFileBody } from '../widgetFiles.ts'
import { readBriefAnswers, type WidgetBriefAnswers } from './questions.ts'

export interface CustomWidgetVersion {
  code: string
  spec: string
  /** Milliseconds since the epoch. */
  at: number
}
export interface CustomWidgetContent {
  /** The things it mentions are what the widget reads. */
  spec: string
  code: string
  state: Record<string, unknown>
  /** It may reach the internet. */
  net: boolean
  /** It may change things without asking. */
  acts: boolean
  /** Earlier versions, the newest first. */
  history: CustomWidgetVersion[]
  /** Its record in the user's own library. */
  savedId?: string
  icon?: string
  /** What was chosen when it was made, for the next change. */
  answers?: WidgetBriefAnswers
}

export const MOST_STATE_BYTES = 256 * 1024
const MOST_VERSIONS = 5
const MOST_VERSION_LENGTH = 2 * 1024 * 1024

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

function readVersion(value: unknown): CustomWidgetVersion[] {
  if (!isObject(value) || typeof value.code !== 'string' || !value.code) return []
  return [{ code: value.code, spec: textOf(value.spec), at: typeof value.at === 'number' && Number.isFinite(value.at) ? value.at : 0 }]
}

export function parseCustomWidgetContent(text: string): CustomWidgetContent {
  const stored = parseJson(text)
  const { spec, code, state, net, acts, history, savedId, answers, icon } = isObject(stored) ? stored : {}
  const chosen = readBriefAnswers(answers)
  return {
    spec: textOf(spec),
    code: textOf(code),
    state: isObject(state) ? state : {},
    net: net === true,
    acts: acts === true,
    history: Array.isArray(history) ? history.flatMap(readVersion) : [],
    ...(typeof savedId === 'string' && savedId && { savedId }),
    ...(typeof icon === 'string' && /^[a-z\d_]+$/.test(icon) && { icon }),
    ...(chosen && { answers: chosen }),
  }
}

export const writeCustomWidgetContent = (content: CustomWidgetContent): string => JSON.stringify(content)

/** The versions to keep once this one has been replaced: the newest, as far as they have room. */
export function withVersion(history: readonly CustomWidgetVersion[], replaced: CustomWidgetVersion): CustomWidgetVersion[] {
  if (!replaced.code) return [...history]
  let room = MOST_VERSION_LENGTH
  return [replaced, ...history].slice(0, MOST_VERSIONS).filter(({ code, spec }) => {
    room -= code.length + spec.length
    return room >= 0
  })
}

/**
 * For a widget that comes from somebody else: whoever takes it in has allowed it nothing yet. What it mentions it reads, so only what came
 * along with it stays mentioned: the id of something else may be one of this workspace.
 */
export function importCustomWidgetContent(text: string, cameAlong: (mention: Mention) => boolean = () => false): string {
  if (!text.trim()) return ''
  const { savedId: _, ...content } = parseCustomWidgetContent(text)
  const withoutForeign = (spec: string) =>
    splitMentionSegments(spec)
      .map((part) => (part.type === 'text' ? part.text : cameAlong(part.mention) ? part.raw : part.mention.title))
      .join('')
  const history = content.history.map((version) => ({ ...version, spec: withoutForeign(version.spec) }))
  return writeCustomWidgetContent({ ...content, spec: withoutForeign(content.spec), history, net: false, acts: false })
}

/**
 * For a widget that several people share: what somebody else allows it, it is allowed with them alone,
 * and what was allowed here counts for the code that stood here.
 */
export function keepOwnPermissions(theirs: string, own: string | null): string {
  const content = parseCustomWidgetContent(theirs)
  const before = own === null ? null : parseCustomWidgetContent(own)
  const isSame = before?.code === content.code
  const [net, acts] = [isSame && before.net, isSame && before.acts]
  return net === content.net && acts === content.acts ? theirs : writeCustomWidgetContent({ ...content, net, acts })
}

/** The same for a widget that lives in Files: each further desk that shows it takes its permissions from there. */
export function keepOwnFilePermissions(theirs: string, own: string | null): string {
  const body = readWidgetFileBody(theirs)
  if (body?.kind !== 'custom') return theirs
  const content = keepOwnPermissions(body.content, (own && readWidgetFileBody(own)?.content) || null)
  return content === body.content ? theirs : JSON.stringify({ ...body, content })
}
