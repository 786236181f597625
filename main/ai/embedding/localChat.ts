// Short questions of work in the background, which only models on this computer answer.
import type { AiPurpose } from '../../../shared/ai/features.ts'
import { replyText } from '../../../shared/ai/messages.ts'
import { getLocalRuntime, runLocal } from '../device/index.ts'
import { localEmbedLabel } from './embed.ts'
import { type ChatQuestion, chatWithServer, listModels, pickChatModel, serverAddress } from './modelServer.ts'

const MOST_TOKENS = 2048

export interface LocalModelStatus {
  available: boolean
  baseUrl: string
  chatModel: string | null
  embedModel: string | null
}

export async function localModelStatus(): Promise<LocalModelStatus> {
  const runtime = getLocalRuntime()
  const isHere = runtime.installed()
  const embedModel = await localEmbedLabel()
  if (isHere) return { available: true, baseUrl: 'on this device', chatModel: `local:${runtime.modelLabel()}`, embedModel }
  const models = await listModels()
  return { available: models.length > 0, baseUrl: serverAddress(), chatModel: pickChatModel(models), embedModel }
}

/** null: nobody answered. A model that is installed here is never passed over for a server, not even when it fails. */
export async function localChat({ purpose = 'enrichment', ...question }: ChatQuestion & { purpose?: AiPurpose }): Promise<string | null> {
  const runtime = getLocalRuntime()
  if (!runtime.installed()) return chatWithServer(question)
  try {
    const message = await runLocal(runtime, {
      model: `local:${purpose}`,
      max_tokens: MOST_TOKENS,
      system: question.system ?? '',
      messages: [{ role: 'user', content: question.prompt }],
    })
    const text = message.stop_reason === 'end_turn' ? replyText(message) : ''
    return text.trim() ? text : null
  } catch {
    return null
  }
}
