// Cuts the material of a turn until the model on this device can read it, fairly between its kinds.
import type { ChatAttachment } from '../../../shared/assistant/types.ts'
import { cutText } from '../../../shared/cutText.ts'
import type { MentionResolution } from '../../knowledge/content/index.ts'
import type { RetrievalSource } from '../../knowledge/sources/index.ts'
import type { OpenDesk } from '../prompt/deskIndex.ts'
import {
  contextCutsNotice,
  DEVICE,
  fairShares,
  fitRetrievalSources,
  promptSize,
  RETRIEVAL_FRAME_CHARS,
  renderAttachmentsFit,
  renderMentions,
  retrievalSourceLine,
  SOURCE_PROMPT_CAP,
} from '../prompt/index.ts'

export interface TurnMaterial {
  desk: OpenDesk
  resolved: readonly MentionResolution[]
  attachments: readonly ChatAttachment[]
  pinnedWidgetId: string | null
  candidates: readonly RetrievalSource[]
  /** The web results as they will stand in the prompt. */
  webBlock: string
}
export interface FittedMaterial {
  desk: string
  mentions: ReturnType<typeof renderMentions>
  attachments: ReturnType<typeof renderAttachmentsFit>
  kept: RetrievalSource[]
  dropped: number
  /** What was cut, for the user. */
  notice: string | null
}

/** Weights of mentions, desk, attachments and finds: what the user named leads. */
const WEIGHTS = [3, 2, 1, 1] as const
const MENTIONS_FRAME = 600
const MENTION_FRAME = 160
const ATTACHMENTS_FRAME = 700
const ATTACHMENT_FRAME = 200
const SOURCE_OVERHEAD = 24
const WIDEST_NUMBER = 99
const MOST_TRIES = 4
const STEP = 200
const WORTH_ANOTHER_TRY = 1500

export function fitOnDevice(material: TurnMaterial, room: number, contextTokens: number): FittedMaterial {
  const { desk, resolved, attachments, pinnedWidgetId, candidates, webBlock } = material
  const wholeMentions = renderMentions(resolved)
  const wholeAttachments = renderAttachmentsFit(attachments, pinnedWidgetId)
  const webSize = promptSize(webBlock)
  const hasFinds = candidates.length > 0 || webBlock !== ''
  const sourceSize = ({ title, text }: RetrievalSource) =>
    promptSize(title) + SOURCE_OVERHEAD + promptSize(cutText(text, SOURCE_PROMPT_CAP))
  const sizes = [
    promptSize(wholeMentions.block),
    promptSize(desk.whole.text),
    promptSize(wholeAttachments.block),
    hasFinds ? RETRIEVAL_FRAME_CHARS + webSize + candidates.reduce((sum, source) => sum + sourceSize(source), 0) : 0,
  ]
  const parts = sizes.map((size, at) => ({ size, weight: WEIGHTS[at] ?? 1 }))

  function render(budget: number) {
    const [forMentions = 0, forDesk = 0, forAttachments = 0, forFinds = 0] = fairShares(parts, budget)
    const mentions =
      forMentions >= promptSize(wholeMentions.block)
        ? wholeMentions
        : renderMentions(resolved, Math.max(0, forMentions - MENTIONS_FRAME - MENTION_FRAME * resolved.length), DEVICE)
    const deskIndex = desk.whole.text ? desk.fit(forDesk) : desk.whole
    const fittedAttachments =
      forAttachments >= promptSize(wholeAttachments.block)
        ? wholeAttachments
        : renderAttachmentsFit(
            attachments,
            pinnedWidgetId,
            Math.max(0, forAttachments - ATTACHMENTS_FRAME - ATTACHMENT_FRAME * attachments.length),
            DEVICE,
          )
    const finds = fitRetrievalSources(candidates, Math.max(0, forFinds - RETRIEVAL_FRAME_CHARS - webSize))
    const lines = finds.kept.reduce((sum, source) => sum + promptSize(retrievalSourceLine(source, WIDEST_NUMBER)) + 1, 0)
    const used =
      promptSize(mentions.block) +
      promptSize(deskIndex.text) +
      promptSize(fittedAttachments.block) +
      (hasFinds ? RETRIEVAL_FRAME_CHARS + webSize + lines : 0)
    return { mentions, deskIndex, attachments: fittedAttachments, finds, used }
  }

  let budget = room
  let fitted = render(budget)
  for (let tries = 0; fitted.used > room && tries < MOST_TRIES; tries++) {
    budget -= fitted.used - room + STEP
    fitted = render(budget)
  }
  if (fitted.used <= room && room - fitted.used > WORTH_ANOTHER_TRY) {
    const larger = render(budget + room - fitted.used)
    if (larger.used <= room) fitted = larger
  }

  const { mentions, deskIndex, finds } = fitted
  const admitted = [...wholeMentions.admitted]
  const notice = contextCutsNotice({
    contextTokens,
    ...(desk.whole.text && { desk: deskIndex }),
    pages: fitted.attachments,
    mentions: {
      total: admitted.length,
      shortened: admitted.filter(([key, { chars }]) => (mentions.admitted.get(key)?.chars ?? chars) < chars).length,
      omitted: admitted.filter(([key]) => !mentions.admitted.has(key)).length,
    },
    retrieval: { total: candidates.length, shortened: finds.shortened, omitted: finds.dropped },
  })
  return { desk: deskIndex.text, mentions, attachments: fitted.attachments, kept: finds.kept, dropped: finds.dropped, notice }
}
