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
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the editor
    <div onKeyDown={({ key }) => onKey(key)}>
      <MermaidImportDialog context={{ session, readOnly: false } as DiagramContext} onClose={onClose} />
    </div>,
  )
  await userEvent.type(screen.getByLabelText('Mermaid text'), 'v{Escape}')
  expect(onKey).not.toHaveBeenCalledWith('v')
  expect(onClose).toHaveBeenCalledOnce()
})
