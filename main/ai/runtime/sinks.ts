// The ways from the AI runtime to the user. The start connects them to the windows; until then questions are answered
// with no and news go nowhere.
import type {
  AiEngine,
  GroundingFinding,
  LocalAiAnswer,
  LocalAiConsentRequest,
  LocalAiGrounding,
  LocalAiNotice,
} from '../../../shared/ai/events.ts'
import { AI_FEATURE_COPY, type AiFeature, featureForPurpose } from '../../../shared/ai/features.ts'

export interface GroundingReport extends LocalAiGrounding {
  /** After repairs. */
  text: string
  original: string
  supplied: string
  /** Whether the repairs were written into the answer. */
  applied: boolean
}

let consentAsker: (request: LocalAiConsentRequest) => Promise<boolean> = async () => false
let noticeSink: (notice: LocalAiNotice) => void = () => {}
let groundingSink: (report: GroundingReport) => void = () => {}
let answeredSink: (answer: LocalAiAnswer) => void = () => {}
const noticed = new Set<AiFeature>()

export function setConsentAsker(ask: typeof consentAsker): void {
  consentAsker = ask
}
export function setGroundingSink(sink: typeof groundingSink): void {
  groundingSink = sink
}
export function setAnsweredSink(sink: typeof answeredSink): void {
  answeredSink = sink
}
export function setNoticeSink(sink: typeof noticeSink): void {
  noticeSink = sink
  noticed.clear()
}

/** A sink's own fault must never reach a request. */
function quietly(work: () => void): void {
  try {
    work()
  } catch (error) {
    console.error('[local-ai] the window was not told:', error)
  }
}

export async function askConsent(feature: AiFeature, reason: string, cloudAvailable: boolean): Promise<boolean> {
  return (await consentAsker({ feature, featureLabel: AI_FEATURE_COPY[feature].label, reason, cloudAvailable })) === true
}
export const notice = (feature: AiFeature, message: string, action?: 'keys'): void =>
  quietly(() => noticeSink(action ? { feature, message, action } : { feature, message }))
/** Once a feature. */
export function noticeOnce(feature: AiFeature, message: string): void {
  if (noticed.has(feature)) return
  noticed.add(feature)
  notice(feature, message)
}
export const answered = (purpose: string, engine: AiEngine, model: string): void =>
  quietly(() => answeredSink({ feature: featureForPurpose(purpose), purpose, engine, model, at: Date.now() }))
/** Only when there is something to tell. */
export function emitGrounding(report: GroundingReport): void {
  const told = (findings: GroundingFinding[]) => findings.length > 0
  if (told(report.repaired) || told(report.flagged)) quietly(() => groundingSink(report))
}
