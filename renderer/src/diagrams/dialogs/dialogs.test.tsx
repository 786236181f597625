import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import type { DiagramContext } from '../editor/context.ts'
import { DiagramSession } from '../editor/session.ts'
import { MermaidImportDialog } from './Dialogs.tsx'

afterEach(cleanup)

test('Escape closes the dialog from its text, whose other keys never reach the diagram', async () => {
  const session = new DiagramSession(normalizeBody({ nodes: [], edges: [] }), { readOnly: false, onChange: () => undefined })
  const [onClose, onKey] = [vi.fn(), vi.fn()]
  const open = () => {
    cleanup()
    render(
      // biome-ignore lint/a11y/noStaticElementInteractions: stands for the editor
      <div onKeyDown={({ key }) => onKey(key)}>
        <MermaidImportDialog context={{ session, readOnly: false } as DiagramContext} onClose={onClose} />
      </div>,
    )
    return screen.getByLabelText<HTMLTextAreaElement>('Mermaid text')
  }
  const sample = open().value
  await userEvent.type(open(), 'v{Escape}')
  expect(onKey).not.toHaveBeenCalledWith('v')
  expect(onClose).toHaveBeenCalledOnce()
  // What was written waits until it is imported.
  expect(open().value).toBe(`${sample}v`)
  await userEvent.click(screen.getByText('Import'))
  expect(open().value).toBe(sample)
})
