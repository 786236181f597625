import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import type { Table } from '../../../../shared/records/table.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import type { DiagramContext } from '../editor/context.ts'
import { DiagramSession, DiagramSessionProvider } from '../editor/session.ts'
import { selectionOf } from '../graph/graph.ts'
import { BindingPanel } from './DataPanel.tsx'

afterEach(cleanup)

test('the label of a shape that shows a table row is typed in one go', async () => {
  const table = { id: 't', title: 'Beds', schema: { columns: [{ id: 'c', label: 'Name', type: 'text' }] } } as unknown as Table
  answerCalls({ tables: { list: () => [table], get: () => table, rows: () => [] } } as object)
  useTableStore.setState({ tables: { t: table }, rows: { t: [] } })
  const node = { id: 'a', x: 0, y: 0, label: 'a', shape: 'process', color: '#2563eb', binding: { source: { kind: 'table', tableId: 't' } } }
  const session = new DiagramSession(normalizeBody({ nodes: [node], edges: [] }), { readOnly: false, onChange: () => undefined })
  session.select(selectionOf(['a']))
  await act(async () => {
    render(
      <DiagramSessionProvider value={session}>
        <BindingPanel context={{ session, readOnly: false } as DiagramContext} />
      </DiagramSessionProvider>,
    )
  })
  const field = screen.getByLabelText('Label')
  field.focus()
  fireEvent.change(field, { target: { value: '{' } })
  expect(document.activeElement).toBe(screen.getByLabelText('Label'))
  expect(session.page.nodes[0]?.binding?.labelTemplate).toBe('{')
})
