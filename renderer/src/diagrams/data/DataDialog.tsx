// Ties a diagram to the rest of the workspace: shapes from the rows of a table, and live work widgets.
import { lazy, useEffect, useState } from 'react'
import { layoutDiagram } from '../../../../shared/diagrams/layout/layoutDiagram.ts'
import { newDiagramId } from '../../../../shared/diagrams/pages.ts'
import type { Table } from '../../../../shared/records/table.ts'
import { OfficeDialog } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { LateDialog } from '../../lib/kit/LateDialog.tsx'
import { Tabs } from '../../lib/kit/Tabs.tsx'
import { tableLabel } from '../../lib/services/tableLabel.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { insertGraph } from '../actions/shapes.ts'
import styles from '../dialogs/dialogs.module.css'
import { type InsertMode, InsertModePicker } from '../dialogs/InsertModePicker.tsx'
import type { DiagramContext } from '../editor/context.ts'
import type { DiagramSession } from '../editor/session.ts'
import { addWidget } from './addWidget.ts'
import { diagramFromTable, type TableDiagramKind } from './diagramFromTable.ts'
import { AppTilePicker, ToolTilePicker } from './TileTabs.tsx'
import { primaryColumn } from './tableText.ts'

const WidgetPicker = lazy(async () => ({ default: (await import('../../files/index.ts')).WorkWidgetPickerDialog }))

const KINDS: readonly { value: TableDiagramKind; label: string }[] = [
  { value: 'cards', label: 'Cards (one per row)' },
  { value: 'orgchart', label: 'Org chart' },
  { value: 'flow', label: 'Flow / process' },
  { value: 'mindmap', label: 'Mind map' },
]
const LINKS: Record<Exclude<TableDiagramKind, 'cards'>, string> = {
  orgchart: 'Reports to (manager)',
  flow: 'Next step(s)',
  mindmap: 'Group by',
}
const LAYOUTS = { orgchart: 'tree', mindmap: 'mindmap', cards: 'grid', flow: 'layered' } as const

interface TabProps {
  session: DiagramSession
  onDone: () => void
}

function TableDiagramBuilder({ session, onDone }: TabProps) {
  const [tables, setTables] = useState<readonly Table[] | null>(null)
  const [tableId, setTableId] = useState('')
  const [kind, setKind] = useState<TableDiagramKind>('cards')
  const [label, setLabel] = useState('')
  const [link, setLink] = useState('')
  const [colour, setColour] = useState('')
  const [fields, setFields] = useState<readonly string[]>([])
  const [mode, setMode] = useState<InsertMode>('add')
  const [error, setError] = useState('')
  const [warnings, setWarnings] = useState<readonly string[]>([])
  const [isBuilt, setBuilt] = useState(false)
  const [isBuilding, setIsBuilding] = useState(false)
  const table = useTableStore((state) => state.tables[tableId])
  useEffect(() => {
    api.tables.list().then(setTables, (fault: unknown) => {
      setTables([])
      setError(`Could not load tables: ${fault instanceof Error ? fault.message : String(fault)}`)
    })
  }, [])
  useEffect(() => {
    if (tableId) void useTableStore.getState().ensureTableLoaded(tableId)
  }, [tableId])
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another table has other columns
  useEffect(() => {
    setLabel((table && primaryColumn(table)?.id) ?? '')
    setLink('')
    setColour('')
    setFields([])
  }, [table?.id])

  const columns = (table?.schema.columns ?? []).map(({ id, label: name, type }) => ({ value: id, label: name || 'Untitled column', type }))
  const build = async () => {
    if (!table) return
    const onPage = session.notePage()
    setError('')
    setWarnings([])
    setBuilt(false)
    setIsBuilding(true)
    try {
      const rows = await useTableStore.getState().ensureRowsLoaded(table.id)
      const made = diagramFromTable(table, rows, {
        kind,
        ...(label && { labelColumnId: label }),
        ...(link && { linkColumnId: link }),
        ...(colour && { colorColumnId: colour }),
        fieldColumnIds: fields,
        idPrefix: `${newDiagramId('t')}-`,
      })
      if (!made.nodes.length) setWarnings(made.warnings.length ? made.warnings : ['That table has no rows.'])
      else if (onPage()) {
        const nodes = layoutDiagram(made.nodes, made.edges, { algorithm: LAYOUTS[kind], direction: kind === 'flow' ? 'LR' : 'TB' })
        insertGraph(session, { nodes, edges: made.edges }, mode)
        setWarnings(made.warnings)
        setBuilt(true)
        if (!made.warnings.length) onDone()
      }
    } catch (fault) {
      setError(fault instanceof Error ? fault.message : String(fault))
    } finally {
      setIsBuilding(false)
    }
  }
  const none = (words: string) => [{ value: '', label: words }, ...columns]
  const first = tables ? (tables.length ? 'Choose a table…' : 'No Ombrix tables yet') : 'Loading…'
  return (
    <>
      <p>
        Each row becomes a shape that stays linked to the table: edit the table and the diagram updates. Shapes can also be linked one by
        one in the inspector’s Data tab.
      </p>
      <div className={styles.fields}>
        <SelectField
          label="Table"
          value={tableId}
          onChange={setTableId}
          options={[{ value: '', label: first }, ...(tables ?? []).map((one) => ({ value: one.id, label: tableLabel(one) }))]}
        />
        <SelectField label="Diagram" value={kind} onChange={(next) => setKind(next as TableDiagramKind)} options={KINDS} />
        {table && (
          <>
            <SelectField label="Label" value={label} onChange={setLabel} options={columns} />
            {kind !== 'cards' && (
              <SelectField label={LINKS[kind]} value={link} onChange={setLink} options={none(kind === 'flow' ? 'Table order' : 'None')} />
            )}
            <SelectField
              label="Colour by"
              value={colour}
              onChange={setColour}
              options={none('None').filter(
                (column) => !('type' in column) || column.type === 'single-select' || column.type === 'multi-select',
              )}
            />
          </>
        )}
      </div>
      {table && columns.length > 1 && (
        <fieldset className={styles.checks}>
          <legend>Extra fields</legend>
          {columns
            .filter(({ value }) => value !== label)
            .map(({ value, label: name }) => (
              <Check
                key={value}
                label={name}
                checked={fields.includes(value)}
                onChange={() => setFields(fields.includes(value) ? fields.filter((id) => id !== value) : [...fields, value])}
              />
            ))}
        </fieldset>
      )}
      {table && <p>Rows that are added later get their shapes when you build the diagram again.</p>}
      {tables?.length === 0 && !error && (
        <p>Tables are made on desks. To use a spreadsheet, copy its cells and paste them on a desk: they become a table.</p>
      )}
      <InsertModePicker mode={mode} setMode={setMode} />
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      {warnings.length > 0 && (
        <div role="status">
          {isBuilt && <p>Built, with notes:</p>}
          <ul className={styles.warnings}>
            {warnings.map((warning) => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        </div>
      )}
      <div className={styles.actions}>
        <Button onClick={onDone}>Close</Button>
        <Button tone="primary" disabled={!table || isBuilding} onClick={() => void build()}>
          {isBuilding ? 'Building…' : 'Build diagram'}
        </Button>
      </div>
    </>
  )
}

function WidgetTab({ session, onDone }: TabProps) {
  const [isPicking, setIsPicking] = useState(false)
  return (
    <>
      <p>Embed a live work widget from any desk. The shape shows the work widget’s current content and updates as it changes.</p>
      <div className={styles.actions}>
        <Button icon="widgets" onClick={() => setIsPicking(true)}>
          Choose a work widget…
        </Button>
      </div>
      {isPicking && (
        <LateDialog>
          <WidgetPicker
            onClose={() => setIsPicking(false)}
            onPick={(widgetId) => {
              void addWidget(session, widgetId)
              onDone()
            }}
          />
        </LateDialog>
      )}
    </>
  )
}

type TabId = 'tables' | 'widgets' | 'apps' | 'tools'
const BODIES = { tables: TableDiagramBuilder, widgets: WidgetTab, apps: AppTilePicker, tools: ToolTilePicker }
const TABS = [
  { value: 'tables' as const, label: 'Tables', icon: 'table' },
  { value: 'widgets' as const, label: 'Work widgets', icon: 'widgets' },
  { value: 'apps' as const, label: 'Apps', icon: 'apps' },
  { value: 'tools' as const, label: 'Tools', icon: 'construction' },
]

export function DiagramDataDialog({ context, initialTab, onClose }: { context: DiagramContext; initialTab: TabId; onClose: () => void }) {
  const [tab, setTab] = useState<TabId>(initialTab)
  const Body = BODIES[tab]
  return (
    <OfficeDialog title="Data sources" width={560} onClose={onClose}>
      <div className={styles.form}>
        <Tabs label="Data sources" value={tab} options={TABS} onChange={setTab} />
        <Body session={context.session} onDone={onClose} />
      </div>
    </OfficeDialog>
  )
}
