// The second opinion on a capture that no rule decides.
import { canonicalIntentClass, type IntentClass } from '../../../shared/workItems/intents.ts'
import { askForJson } from '../aiClient.ts'

/**
 * The two keys asked for here are the ones that classifyWithModel reads, so both have to change
 * together.
 */
const SYSTEM = `You classify ONE captured note into exactly one intent class. Classes: to_do (something to be done), to_review (approval/judgment/sign-off on an artifact), to_decide (a choice to make between options), to_respond (someone awaits words back — answers, replies, acknowledgments), to_meet (time/meeting related), to_discuss (talk through live, agenda material), to_remember (idle low-stakes fragment worth keeping), to_know (information worth keeping, nothing owed back).
VOCABULARY: in this protocol the word "task" inside kind names and ids (create-task, update-task, taskId) ALWAYS means a DESK — a whole workspace — for historical wire-compatibility reasons. It never means a to-do. The "task" field of agent-browse is unrelated: a browsing goal in plain words.
Return ONLY JSON: {"intentClass":"...","confidence":0.0-1.0}. No prose.`

/**
 * Null means that the model gave no usable class, and the caller has to decide in another way. A
 * missing or odd confidence alone doesn't void the answer.
 */
export async function classifyWithModel(text: string): Promise<{ intentClass: IntentClass; confidence: number } | null> {
  const answer = await askForJson({ purpose: 'intent_classify', system: SYSTEM, text: text.slice(0, 2000), maxTokens: 120 })
  const intentClass = canonicalIntentClass(answer?.intentClass)
  if (!intentClass) return null
  // Number(null) would be 0 and pass for a real doubt, so null is turned into NaN and ends at 0.5
  // like a missing value or a word. A numeric string such as "0.8" is taken, and 1.7 is cut to 1.
  const confidence = answer?.confidence === null ? Number.NaN : Number(answer?.confidence)
  return { intentClass, confidence: Number.isFinite(confidence) ? Math.min(1, Math.max(0, confidence)) : 0.5 }
}
