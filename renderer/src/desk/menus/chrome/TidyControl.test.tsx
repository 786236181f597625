import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { Activity } from 'react'
import { afterEach, expect, test } from 'vitest'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { TidyControl } from './TidyControl.tsx'

afterEach(cleanup)

test('what opened under the pointer is closed again when one comes back to the desk', () => {
  useWidgetStore.setState({ deskId: 'desk', widgets: [{ id: 'note', kind: 'note' } as Widget] })
  const desk = (mode: 'visible' | 'hidden') => (
    <Activity mode={mode}>
      <TidyControl />
    </Activity>
  )
  const { rerender } = render(desk('visible'))
  fireEvent.pointerEnter(screen.getByTestId('desk-tidy').parentElement as Element)
  expect(screen.queryByRole('toolbar')).not.toBeNull()
  rerender(desk('hidden'))
  rerender(desk('visible'))
  expect(screen.queryByRole('toolbar')).toBeNull()
})
