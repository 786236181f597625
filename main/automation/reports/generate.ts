// Writes reports: the figures are counted here, the words are an AI's. Without one the figures stand alone and say so.
import type { Report, ReportOutcome } from '../../../shared/automation/reports.ts'
import { withNobodyAsked } from '../../ai/setup/consent.ts'
import { askAi } from '../askAi.ts'
import { claimDueReport, getReport, keepOutput, listBegunReports, listDueReports, listReports, noteEnded } from './store.ts'
import { buildDataSummary } from './summary.ts'

const promptFor = (title: string, summary: string) =>
  `Write a concise executive report titled "${title}" based only on the real workspace data below. Summarise the current state and call out anything notable in two to four short paragraphs. Do not invent any numbers or facts beyond what the data shows.\n\n${summary}`

async function writeReport({ title, sourceTableIds }: Report): Promise<ReportOutcome> {
  const summary = buildDataSummary(sourceTableIds)
  const plain = { ok: true, output: summary, isAi: false }
  try {
    const answer = await askAi(promptFor(title, summary))
    if (!answer.ok) return { ...plain, reason: answer.error, ...(answer.needsApiKey && { needsApiKey: true }) }
    return answer.text ? { ok: true, output: answer.text, isAi: true } : { ...plain, reason: 'The AI did not return text.' }
  } catch (error) {
    console.error(`[reports] "${title}" was written without AI:`, error)
    return { ...plain, reason: error instanceof Error ? error.message : String(error) }
  }
}

const running = new Map<string, Promise<ReportOutcome>>()

/** Whoever asks while it is being written gets that result. */
export const generateReport = (id: string): Promise<ReportOutcome> => generate(id, false)

function generate(id: string, isDue: boolean): Promise<ReportOutcome> {
  const current = running.get(id)
  if (current) return current
  const report = getReport(id)
  if (!report) return Promise.resolve({ ok: false, output: 'Report not found.', isAi: false })
  const run = writeReport(report)
    .then((outcome) => {
      keepOutput(id, { output: outcome.output, isAi: outcome.isAi, isDue })
      return outcome
    })
    .finally(() => running.delete(id))
  running.set(id, run)
  return run
}

/** Written because their time had come. */
const underWay = new Set<string>()

/** "All tables" are those of its own organisation: it waits until that is open again. */
const isElsewhere = (id: string) => getReport(id) !== null && !listReports().some((report) => report.id === id)

/** Each once: what the end of the program has interrupted is written now. */
function takeDueReports(now: number): Report[] {
  const interrupted = listBegunReports().filter((id) => !underWay.has(id) && !isElsewhere(id))
  const claimed = listDueReports(now).filter((report) => claimDueReport(report, now))
  const ids = [...new Set([...interrupted, ...claimed.map(({ id }) => id)])]
  for (const id of ids) underWay.add(id)
  return ids.flatMap((id) => getReport(id) ?? endWriting(id))
}
function endWriting(id: string): [] {
  underWay.delete(id)
  noteEnded(id)
  return []
}

export async function runDueReports(now = Date.now()): Promise<{ generated: number; failed: number }> {
  const counts = { generated: 0, failed: 0 }
  for (const report of takeDueReports(now)) {
    if (isElsewhere(report.id)) {
      underWay.delete(report.id)
      continue
    }
    try {
      // Nobody sits before it: what would need a question is written without AI.
      const { ok, reason } = await withNobodyAsked(() => generate(report.id, true))
      counts[ok ? 'generated' : 'failed']++
      if (reason) console.warn(`[reports] "${report.title}" is a plain summary: ${reason}`)
    } catch (error) {
      counts.failed++
      console.error(`[reports] "${report.title}" could not be written:`, error)
    } finally {
      endWriting(report.id)
    }
  }
  return counts
}
