// Looks up what a question needs: the workspace, mail and the web, all at once and each only so long.
import type { PoolTiming, SearchedPlaces } from '../../../shared/assistant/types.ts'
import { relatedScopeIds } from '../../knowledge/relatedDesks.ts'
import { RETRIEVAL_SOURCE_LIMIT, type RetrievalSource, retrieveSources } from '../../knowledge/sources/index.ts'
import { localOnlyActive } from '../runtime/index.ts'
import { workspaceCoverage } from './coverage.ts'
import { MAIL_POOL_BUDGET_MS, POOL_BUDGET_MS, PROBE_BUDGET_MS, pooled } from './pools.ts'
import type { WebFind } from './retrievedMaterial.ts'
import { findMail, readPages, searchesByMeaning, searchTheWeb, toWebQuery } from './services.ts'

const WEB_RESULTS = 5

export interface Question {
  text: string
  taskId: string | null
  conversationId: string | null
  mentionedDesks: readonly string[]
  /** What the user named stands in the prompt already. */
  mentionedIds: ReadonlySet<string>
  web: boolean
}
export interface Finds {
  candidates: RetrievalSource[]
  web: WebFind[]
  /** Matching messages that are not downloaded. */
  missingMail: number
  searched: SearchedPlaces
  timings: PoolTiming[]
  /** Desks related to the open one were searched first. */
  hasRelated: boolean
  semantic?: boolean
  semanticCoverage?: number
}
export const noFinds = (): Finds => ({
  candidates: [],
  web: [],
  missingMail: 0,
  searched: { workspace: false, web: false },
  timings: [],
  hasRelated: false,
})

export interface ChatCoverage {
  fraction: number
  model: string | null
}
export function chatRetrievalCoverage(): ChatCoverage | null {
  try {
    const { fraction, model } = workspaceCoverage()
    return { fraction, model }
  } catch {
    return null
  }
}
export function traceSemantic(isOn: boolean, coverage: ChatCoverage | null): Pick<Finds, 'semantic' | 'semanticCoverage'> {
  if (!coverage) return { semantic: isOn }
  const semantic = isOn && coverage.model !== null
  return { semantic, ...(semantic && { semanticCoverage: coverage.fraction }) }
}

export async function retrieveFor({ text, taskId, conversationId, mentionedDesks, mentionedIds, web }: Question): Promise<Finds> {
  const timings: PoolTiming[] = []
  const related = relatedScopeIds(taskId)
  const hasRelated = related.length > 1
  const scope = [...new Set([...mentionedDesks, ...related])]
  const searchWorkspace = () =>
    retrieveSources(text, RETRIEVAL_SOURCE_LIMIT, scope.length ? scope : undefined, {
      ...(conversationId && { excludeChatId: conversationId }),
    })
  const query = web && !localOnlyActive() ? await toWebQuery(text) : ''
  const searched = { workspace: true, web: query !== '', ...(query && { query }) }
  try {
    const [sources, results, isSemantic, mail, coverage] = await Promise.all([
      pooled('workspace', searchWorkspace, [], POOL_BUDGET_MS, timings),
      query ? pooled('web-search', () => searchTheWeb(query, WEB_RESULTS), [], POOL_BUDGET_MS, timings) : [],
      pooled('embedding-probe', searchesByMeaning, false, PROBE_BUDGET_MS, timings),
      pooled('mail', () => findMail(text), { sources: [], notDownloaded: 0 }, MAIL_POOL_BUDGET_MS, timings),
      pooled('coverage-probe', chatRetrievalCoverage, null, PROBE_BUDGET_MS, timings),
    ])
    return {
      candidates: [...sources, ...mail.sources].filter(({ docId }) => !mentionedIds.has(docId)),
      web: await readPages(results),
      missingMail: mail.notDownloaded,
      searched,
      timings,
      hasRelated,
      ...traceSemantic(isSemantic, coverage),
    }
  } catch (fault) {
    console.error('[chat] the search failed — answering without it:', fault)
    return { ...noFinds(), searched, timings, hasRelated }
  }
}
