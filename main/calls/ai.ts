import type { ai } from '../../bridge/families/ai.ts'
import { localAi } from '../../bridge/families/localAi.ts'
import { AI_MODES } from '../../shared/records/settings.ts'
import { designAdvice } from '../ai/features/designs.ts'
import { suggestPageContent } from '../ai/features/pages.ts'
import { suggestTableRows } from '../ai/features/tableRows.ts'
import { groupWidgetsByTopic } from '../ai/features/topics.ts'
import { suggestWidgetSetup } from '../ai/features/widgetSetup.ts'
import { rewriteSelection, suggestDocContent, transformText } from '../ai/features/writing.ts'
import { setConversationSnapshot } from '../ai/prompt/index.ts'
import { invalidateAnthropicClient } from '../ai/runtime/index.ts'
import { aiStatus } from '../ai/setup/status.ts'
import { setAiMode } from '../db/settings.ts'
import { collectTelemetry } from '../upkeep/usage.ts'
import { runStandup } from '../workItems/standup.ts'
import { tellWindows } from './events.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Pick<
  Handlers<typeof ai>,
  | 'getStatus'
  | 'setMode'
  | 'collectTelemetry'
  | 'setConversationSnapshot'
  | 'groupByTopic'
  | 'standup'
  | 'suggestWidgetSetup'
  | 'transformText'
  | 'suggestDocContent'
  | 'rewriteSelection'
  | 'suggestTableRows'
  | 'suggestPageContent'
  | 'designAdvice'
> = {
  suggestTableRows,
  suggestPageContent,
  designAdvice,
  standup: (request) => runStandup(request),
  groupByTopic: groupWidgetsByTopic,
  suggestWidgetSetup,
  transformText,
  suggestDocContent,
  rewriteSelection,
  setConversationSnapshot,
  collectTelemetry,
  getStatus: aiStatus,
  setMode(mode) {
    if (!AI_MODES.some((known) => known === mode)) return aiStatus()
    setAiMode(mode)
    invalidateAnthropicClient()
    tellWindows(localAi.onChanged, null)
    return aiStatus()
  },
}
