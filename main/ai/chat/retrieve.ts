// Looks up what a question needs: the workspace, mail and the web, all at once and each only so long.
import type { PoolTiming, SearchedPlaces } from '../../../shared/assistant/types.ts'
import { relatedScopeIds } from '../../knowledge/relatedDesks.ts'
import { RETRIEVAL_SOURCE_LIMIT, type RetrievalSource, retrieveSources } from '../../knowledge/sources/index.ts'
import { CHAT_PAGE_CHARS, CHAT_PAGES_READ, CHAT_RESEARCH_BUDGET_MS } from '../prompt/index.ts'
import { localOnlyActive } from '../runtime/index.ts'
import { workspaceCoverage } from './coverage.ts'
import { MAIL_POOL_BUDGET_MS, POOL_BUDGET_MS, PROBE_BUDGET_MS, pooled } from './pools.ts'
import type { WebFind } from './retrievedMaterial.ts'
import { findMail, readWebPage, searchesByMeaning, searchTheWeb, toWebQuery, type WebResult } from './services.ts'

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

async function searchWeb(text: string): Promise<WebResult[]> {
  const query = await toWebQuery(text)
  return query ? searchTheWeb(query, WEB_RESULTS) : []
}

/** The first pages in full, as far as they come in time. */
async function readPages(results: readonly WebResult[]): Promise<WebFind[]> {
  const finds = results.map((result) => ({ ...result, text: '' }))
  const reads = finds.slice(0, CHAT_PAGES_READ).map(async (find) => {
    find.text = await readWebPage(find.url, CHAT_PAGE_CHARS).catch(() => '')
  })
  if (!reads.length) return finds
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<'late'>((done) => {
    timer = setTimeout(done, CHAT_RESEARCH_BUDGET_MS, 'late')
  })
  const first = await Promise.race([Promise.all(reads), late])
  clearTimeout(timer)
  if (first !== 'late') return finds
  console.warn('[chat] page reads exceeded the budget — answering on snippets')
  // Copies, so that a page that arrives later changes nothing any more.
  return results.map((result) => ({ ...result, text: '' }))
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
  const goesToWeb = web && !localOnlyActive()
  try {
    const [sources, results, isSemantic, mail, coverage] = await Promise.all([
      pooled('workspace', searchWorkspace, [], POOL_BUDGET_MS, timings),
      goesToWeb ? pooled('web-search', () => searchWeb(text), [], POOL_BUDGET_MS, timings) : [],
      pooled('embedding-probe', searchesByMeaning, false, PROBE_BUDGET_MS, timings),
      pooled('mail', () => findMail(text), { sources: [], notDownloaded: 0 }, MAIL_POOL_BUDGET_MS, timings),
      pooled('coverage-probe', chatRetrievalCoverage, null, PROBE_BUDGET_MS, timings),
    ])
    return {
      candidates: [...sources, ...mail.sources].filter(({ docId }) => !mentionedIds.has(docId)),
      web: await readPages(results),
      missingMail: mail.notDownloaded,
      searched: { workspace: true, web: goesToWeb },
      timings,
      hasRelated,
      ...traceSemantic(isSemantic, coverage),
    }
  } catch (fault) {
    console.error('[chat] the search failed — answering without it:', fault)
    return { ...noFinds(), searched: { workspace: true, web: goesToWeb }, timings, hasRelated }
  }
}

/** For a single request that may use the web: what was found, the first pages in full. */
export const researchWeb = async (text: string): Promise<WebFind[]> => (localOnlyActive() ? [] : readPages(await searchWeb(text)))
