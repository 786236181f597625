import { apiAccess } from '../../bridge/families/apiAccess.ts'
import { backgroundModelAllowed } from '../ai/embedding/index.ts'
import { extractModelJson } from '../ai/review/index.ts'
import { getClient, replyText, resolveModel } from '../ai/runtime/index.ts'
import { tellWindows } from '../calls/events.ts'
import { type NameTexts, runTitleBackfill } from './titles.ts'

const SYSTEM = `You name things people wrote and left without a title. For each numbered text give a title of two to eight words in the language of the text, taken from what it says. Leave out texts that say nothing. Answer with JSON only: {"titles": [{"i": 0, "title": "…"}]}`

const nameTexts: NameTexts = async (texts) => {
  const client = getClient()
  if (!client) return new Map()
  const content = texts.map((text, at) => `${at}: ${text.replace(/\s+/g, ' ')}`).join('\n')
  const answer = await client.messages.create({
    model: resolveModel('title_backfill'),
    system: SYSTEM,
    messages: [{ role: 'user', content }],
    max_tokens: 1000,
  })
  const { titles } = JSON.parse(extractModelJson(replyText(answer)) ?? '{}') as { titles?: { i?: unknown; title?: unknown }[] }
  const named = (Array.isArray(titles) ? titles : []).flatMap(({ i, title }) =>
    typeof i === 'number' && typeof title === 'string' ? [[i, title] as const] : [],
  )
  return new Map(named)
}

export async function nameUntitled(): Promise<void> {
  const { found, derived, byModel, skipped } = await runTitleBackfill({ nameTexts: backgroundModelAllowed() ? nameTexts : null })
  // A document may be open in a tab by now.
  if (derived + byModel) tellWindows(apiAccess.onWritten, ['documents'])
  if (found) console.info(`[titles] ${found} untitled — ${derived} from content, ${byModel} by model, ${skipped} left`)
}
