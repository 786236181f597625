// What a prompt promises its caller as JSON, recognised by the keys that its example names. The first match wins.
import { isObject } from '../../../shared/records/common.ts'

export interface OutputContract {
  id: string
  /** Completes "could not write …". */
  describe: string
  match(purpose: string, system: string): boolean
  /** The very same value when there is nothing to reshape. */
  normalize?(value: unknown): unknown
  /** One sentence for the model, or null when the value will do. */
  validate(value: unknown): string | null
  schema?: object
}
type Fields = Record<string, unknown>

const ANY_OBJECT = { type: 'object', additionalProperties: true }
const arrayOf = (items: object, minItems = 0) => ({ type: 'array', items, ...(minItems > 0 ? { minItems } : {}) })
const text = { type: 'string' }
const objectOf = (properties: Fields, required = Object.keys(properties), more = false) => ({
  type: 'object',
  properties,
  required,
  ...(more ? { additionalProperties: true } : {}),
})
const names = (system: string, ...keys: string[]) => keys.every((key) => system.includes(`"${key}"`))
const allObjects = (value: unknown): value is Fields[] => Array.isArray(value) && value.every(isObject)
const looksLikeCard = (value: unknown): value is Fields => isObject(value) && typeof value.kind === 'string'
const isText = (value: unknown): value is string => typeof value === 'string'
const filled = (value: unknown): value is string => isText(value) && value.trim() !== ''

function renameArrayKey(value: Fields, target: string, others: readonly string[]): Fields {
  if (Array.isArray(value[target])) return value
  const found = others.find((key) => Array.isArray(value[key]))
  if (!found) return value
  const { [found]: list, [target]: _, ...rest } = value
  return { ...rest, [target]: list }
}

const tableRows: OutputContract = {
  id: 'table-rows',
  describe: 'rows (and any new columns) for this table',
  match: (_, system) => names(system, 'columnsToAdd', 'rows'),
  normalize(value) {
    if (allObjects(value)) return { rows: value }
    if (!isObject(value)) return value
    const named = renameArrayKey(value, 'rows', ['data', 'items', 'records', 'entries'])
    const { columns, ...rest } = named
    const labelled = allObjects(columns) && columns.every((column) => isText(column.label))
    return !Array.isArray(named.columnsToAdd) && labelled ? { ...rest, columnsToAdd: columns } : named
  },
  validate(value) {
    if (!isObject(value)) return 'reply with a JSON object { "columnsToAdd": [...], "rows": [...] }'
    const { rows, columnsToAdd } = value
    if (!Array.isArray(rows)) return 'the object must have a "rows" array (one object per row, keyed by column label)'
    if (!rows.length) return '"rows" is empty: generate the rows the prompt asks for'
    if (!allObjects(rows)) return 'every entry in "rows" must be an object keyed by column label'
    if (rows.every((row) => !Object.keys(row).length)) return 'the rows have no cells: fill in each row'
    if (columnsToAdd === undefined) return null
    if (!Array.isArray(columnsToAdd)) return '"columnsToAdd" must be an array'
    return columnsToAdd.every((column) => isObject(column) && isText(column.label) && isText(column.type))
      ? null
      : 'every "columnsToAdd" entry needs a string "label" and "type"'
  },
  schema: objectOf({ columnsToAdd: arrayOf(objectOf({ label: text, type: text }, undefined, true)), rows: arrayOf(ANY_OBJECT, 1) }, [
    'rows',
  ]),
}

const buildSuggestions: OutputContract = {
  id: 'build-suggestions',
  describe: 'suggestion cards for Build with AI',
  match: (purpose, system) => purpose === 'setup' && names(system, 'suggestions'),
  normalize(value) {
    if (Array.isArray(value) && value.length && value.every(looksLikeCard)) return { suggestions: value }
    if (looksLikeCard(value) && !Array.isArray(value.suggestions)) return { suggestions: [value] }
    return isObject(value) ? renameArrayKey(value, 'suggestions', ['items', 'cards', 'widgets']) : value
  },
  validate(value) {
    const suggestions = isObject(value) ? value.suggestions : null
    if (!Array.isArray(suggestions)) return 'the object must have a "suggestions" array'
    if (!suggestions.length) return '"suggestions" must not be empty'
    for (const card of suggestions) {
      if (!looksLikeCard(card)) return 'every suggestion needs a "kind"'
      const title = `"${isText(card.title) ? card.title : ''}"`
      const columns = isObject(card.tableSchema) ? card.tableSchema.columns : null
      if (card.kind === 'table' && !(Array.isArray(columns) && columns.length)) return `table ${title} has no tableSchema.columns`
      const page = isObject(card.pageContent) && Array.isArray(card.pageContent.content)
      if (card.kind === 'page' && !filled(card.pageMarkdown) && !page)
        return `page ${title} has no pageMarkdown (the page body as markdown)`
    }
    return null
  },
  schema: objectOf({ intent: text, suggestions: arrayOf(objectOf({ kind: text }, undefined, true), 1) }, ['suggestions'], true),
}

const agentProfile: OutputContract = {
  id: 'agent-profile',
  describe: 'an agent profile',
  match: (_, system) => names(system, 'systemPrompt', 'blurb'),
  validate: (value) =>
    isObject(value) && filled(value.name) && isText(value.blurb) && filled(value.systemPrompt)
      ? null
      : 'reply with a JSON object with non-empty string "name", "blurb" and "systemPrompt"',
  schema: objectOf({ name: text, blurb: text, systemPrompt: text }),
}

const widgetRef: OutputContract = {
  id: 'widget-ref',
  describe: 'what this work widget should show',
  match: (_, system) => names(system, 'refId', 'summary'),
  validate: (value) =>
    isObject(value) && isText(value.summary) && (isText(value.refId) || value.refId === null)
      ? null
      : 'reply with a JSON object { "summary": "...", "refId": "<one of the listed ids>" }',
  schema: objectOf({ summary: text, refId: { type: ['string', 'null'] } }),
}

const widgetItems: OutputContract = {
  id: 'widget-items',
  describe: 'items for this work widget',
  match: (_, system) => /\{\s*"items"\s*:\s*\[/.test(system) && !names(system, 'suggestions'),
  normalize: (value) => (Array.isArray(value) && value.every(isText) ? { items: value } : value),
  validate(value) {
    if (!isObject(value) || !Array.isArray(value.items)) return 'reply with a JSON object { "items": ["...", "..."] }'
    return value.items.length ? null : '"items" is empty: propose the items'
  },
  schema: objectOf({ items: arrayOf(text, 1) }),
}

const brainAnswer: OutputContract = {
  id: 'brain-answer',
  describe: 'an answer from your documents',
  match: (purpose, system) => purpose === 'chat' && /"answer"\s*:/.test(system) && /"sources"\s*:/.test(system),
  validate: (value) => (isObject(value) && isText(value.answer) ? null : 'the object must have a string "answer"'),
  schema: objectOf({ answer: text, sources: arrayOf({ type: 'integer' }) }, ['answer']),
}

const chatEnvelope: OutputContract = {
  id: 'chat-envelope',
  describe: 'a reply',
  match: (purpose, system) => (purpose === 'chat' || purpose === 'welcome') && names(system, 'reply'),
  validate(value) {
    if (!isObject(value) || !isText(value.reply)) return 'the object must have a string "reply" field and an "actions" array'
    return value.actions === undefined || Array.isArray(value.actions) ? null : '"actions" must be an array'
  },
}

const workspaceActions: OutputContract = {
  id: 'workspace-actions',
  describe: 'suggested actions',
  match: (_, system) => /\{\s*"actions"\s*:\s*\[/.test(system) && !names(system, 'reply'),
  normalize: (value) => (Array.isArray(value) && value.every(looksLikeCard) ? { actions: value } : value),
  validate: (value) => (isObject(value) && Array.isArray(value.actions) ? null : 'reply with a JSON object { "actions": [ ... ] }'),
  schema: objectOf({ actions: arrayOf(ANY_OBJECT) }),
}

const titleBackfill: OutputContract = {
  id: 'title-backfill',
  describe: 'titles',
  match: (purpose) => purpose === 'title_backfill',
  validate: (value) => (isObject(value) && Array.isArray(value.titles) ? null : 'the object must have a "titles" array'),
  schema: objectOf({ titles: arrayOf(objectOf({ i: { type: 'integer' }, title: text })) }),
}

const enrichment: OutputContract = {
  id: 'enrichment',
  describe: 'a document description',
  match: (purpose) => purpose === 'enrichment',
  validate: (value) => (isObject(value) && isText(value.summary) ? null : 'the object must have a string "summary"'),
  schema: objectOf(
    { summary: text, category: text, entities: arrayOf(text), dates: arrayOf(text), keywords: arrayOf(text), language: text },
    ['summary'],
  ),
}

export const CONTRACTS: readonly OutputContract[] = [
  tableRows,
  buildSuggestions,
  agentProfile,
  widgetRef,
  widgetItems,
  brainAnswer,
  chatEnvelope,
  workspaceActions,
  titleBackfill,
  enrichment,
]
export const contractFor = (purpose: string, system: string): OutputContract | null =>
  CONTRACTS.find((contract) => contract.match(purpose, system)) ?? null
