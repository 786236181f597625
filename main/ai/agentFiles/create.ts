// Writes the file of a new agent. The model writes how it works; the user has said who it is.
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { AgentDraft, AgentMade } from '../../../bridge/families/agents.ts'
import { MODEL_SONNET } from '../../../shared/ai/models.ts'
import { askModel, messageOf } from '../features/askModel.ts'
import { asOneLine } from '../prompt/index.ts'
import { failedCall, NO_KEY } from './failures.ts'
import { ensureAgentsDirectory } from './folder.ts'

const SYSTEM = `You write the Markdown files that tell AI agents how to work. Output only the body: no preamble and no Markdown fence.

The body must:
- start with a top-level heading: a title derived from the slug, such as "# Copy Package Builder"
- have these second-level sections, in this order:
  ## Identity: one short paragraph, who the agent is and its role
  ## When to use: 3-5 bullets with concrete trigger conditions
  ## How you work: 3-6 numbered steps of the workflow
  ## Inputs you need: context or files that the user must give
  ## Output you produce: what the user gets back
  ## Failure modes: 1-3 bullets, when to hand off or escalate

Style: plain prose, not corporate-speak, like a colleague's note. Specific to the given topic, never generalised. No filler and no "you should consider…". 250-400 words in all. Tight is better than thorough at this stage.`

export const toSlug = (text: string): string =>
  text
    .toLowerCase()
    .trim()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 60)

export async function createAgent(draft: AgentDraft, roots?: readonly string[]): Promise<AgentMade> {
  const failed = (reason: Extract<AgentMade, { ok: false }>['reason'], error: string): AgentMade => ({ ok: false, error, reason })
  const slug = toSlug(String(draft.slug ?? ''))
  if (!slug) return failed('fs', 'Slug must contain letters or numbers.')
  let folder: string
  try {
    folder = ensureAgentsDirectory(roots).path
  } catch (fault) {
    return failed('no_workspace', `Could not create agents directory: ${messageOf(fault)}`)
  }
  const path = join(folder, `${slug}.md`)
  const taken = () => failed('exists', `An agent named "${slug}" already exists at ${path}. Pick a different name.`)
  if (existsSync(path)) return taken()
  // A line break would end its line, and the rest would be read as something else.
  const line = (value: unknown) => asOneLine(String(value ?? ''))
  const [description, model] = [line(draft.description), line(draft.model)]
  const list = (values: unknown) => (Array.isArray(values) ? values.map(line) : [])
  const tools = list(draft.tools).join(', ')
  const context = list(draft.contextPath).join(' › ')
  const answer = await askModel({
    purpose: 'desk_agent',
    cloudModel: MODEL_SONNET,
    maxTokens: 1800,
    system: SYSTEM,
    content: [
      `Agent slug: ${slug}`,
      `Description: ${description}`,
      `Model tier: ${model}`,
      `Tools available to this agent: ${tools}`,
      ...(context ? [`Originating mind-map context: ${context}`] : []),
      '',
      'Purpose / situation that triggered the creation:',
      String(draft.purpose ?? ''),
      '',
      'Write the agent body now.',
    ].join('\n'),
  })
  if (!answer.ok) return answer.needsApiKey ? failed('no_key', NO_KEY) : failed('api', failedCall(answer.error))
  if (!answer.text) return failed('api', 'Claude returned an empty agent body.')
  const file = [
    '---',
    `name: ${slug}`,
    `description: "${description.replaceAll('"', '\\"')}"`,
    `model: ${model}`,
    `tools: ${tools}`,
    'maxTurns: 20',
    "# Generated via the mindmap work widget's agent-creation wizard.",
    `# Originating context: ${context || 'manual'}`,
    '---',
    '',
    answer.text,
    '',
  ].join('\n')
  try {
    // Another may have been made of that name while the model wrote.
    writeFileSync(path, file, { flag: 'wx' })
  } catch (fault) {
    return (fault as NodeJS.ErrnoException).code === 'EEXIST' ? taken() : failed('fs', `Could not write agent file: ${messageOf(fault)}`)
  }
  return { ok: true, slug, path }
}
