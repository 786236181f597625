// Starter templates: ready-made tables, reports, flows and entries, made as the user would make them.
import type { TemplateItem, TemplateOutcome } from '../../../shared/automation/templates.ts'
import { newId } from '../../../shared/newId.ts'
import type { Cells, TableColumn } from '../../../shared/records/table.ts'
import { fileOfTable } from '../../db/tableFiles.ts'
import { createRows, createTable } from '../../db/tables.ts'
import { createKnowledge } from '../../knowledge/entries/index.ts'
import { createFlow, updateFlow } from '../flows/store.ts'
import { createReport, planReport } from '../reports/store.ts'

const column =
  (type: TableColumn['type']) =>
  (id: string, label: string): TableColumn => ({ id, type, label, config: {} })
const text = column('text-short')
const number = column('number')
const date = column('date')
const select = (id: string, label: string, ...labels: string[]): TableColumn => ({
  id,
  type: 'single-select',
  label,
  config: { options: labels.map((one) => ({ id: one.toLowerCase().replace(/\s+/g, '-'), label: one })) },
})

function addTable(title: string, columns: TableColumn[], rows: Cells[] = []): TemplateItem {
  const { id } = createTable({ taskId: null, title, schema: { columns } })
  if (rows.length)
    createRows(
      id,
      rows.map((cells) => ({ cells })),
    )
  fileOfTable(id)
  return { type: 'table', id, title }
}

function addKnowledge(title: string, body: string): TemplateItem {
  return { type: 'knowledge', id: createKnowledge({ title, body }).id, title }
}

function addStandup(): TemplateItem {
  const { id, title } = createFlow({ title: 'Daily standup' })
  updateFlow(id, {
    trigger: { kind: 'schedule', every: 'daily' },
    actions: [
      { id: `a-${newId()}`, type: 'ai-step', prompt: 'Write three short standup prompts to help me plan my day.' },
      { id: `a-${newId()}`, type: 'create-task', title: 'Daily standup: {{ai}}' },
    ],
  })
  return { type: 'flow', id, title }
}

/** Each member makes one item, in this order. */
const TEMPLATES: Readonly<Record<string, readonly ((before: readonly TemplateItem[]) => TemplateItem)[]>> = {
  'sprint-board': [
    () =>
      addTable(
        'Sprint board',
        [text('task', 'Task'), select('status', 'Status', 'Todo', 'Doing', 'Done'), text('owner', 'Owner')],
        [
          { task: 'Set up the project', status: 'done', owner: 'You' },
          { task: 'Draft the first feature', status: 'doing', owner: 'You' },
          { task: 'Plan the release', status: 'todo', owner: 'You' },
        ],
      ),
  ],
  'content-calendar': [
    () =>
      addTable('Content calendar', [
        text('title', 'Title'),
        select('channel', 'Channel', 'Blog', 'Email', 'Social'),
        date('publish', 'Publish date'),
        select('status', 'Status', 'Idea', 'Drafting', 'Scheduled', 'Published'),
      ]),
  ],
  'client-tracker': [
    () =>
      addTable('Clients', [
        text('client', 'Client'),
        select('stage', 'Stage', 'Lead', 'Qualified', 'Proposal', 'Won', 'Lost'),
        number('value', 'Value'),
        text('next', 'Next step'),
      ]),
  ],
  'weekly-report': [
    () => addTable('Work tracker', [text('item', 'Item'), select('status', 'Status', 'Open', 'Done')]),
    (before) => {
      const { id, title } = createReport({ title: 'Weekly status', sourceTableIds: before.map((item) => item.id), schedule: 'weekly' })
      planReport(id)
      return { type: 'report', id, title }
    },
  ],
  'daily-standup': [addStandup],
  'team-wiki': [
    () =>
      addKnowledge(
        'How we work',
        'Describe how your team works here: meetings, working hours, where things live, and who owns what. The AI grounds its answers in this.',
      ),
    () =>
      addKnowledge(
        'Glossary',
        'Define the terms, acronyms and product names your team uses, so new people and the AI share the same vocabulary.',
      ),
  ],
}

/** What was made before a failure stays, and is named. */
export function applyTemplate(key: string): TemplateOutcome {
  const makers = Object.hasOwn(TEMPLATES, key) ? TEMPLATES[key] : undefined
  if (!makers) return { ok: false, created: [], error: 'Unknown template.' }
  const created: TemplateItem[] = []
  try {
    for (const make of makers) created.push(make(created))
    return { ok: true, created }
  } catch (error) {
    console.error(`[templates] ${key}:`, error)
    return { ok: false, created, error: (error instanceof Error && error.message) || 'Could not apply the template.' }
  }
}
