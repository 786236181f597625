import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, test } from 'vitest'
import { normalizeDesignBody } from '../../../../shared/design/body.ts'
import { DEFAULT_BRAND_KIT } from '../../../../shared/records/document.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import DesignEditor from './DesignEditor.tsx'

afterEach(() => {
  cleanup()
  localStorage.clear()
})

test('every tab opens, also for a design without layers', () => {
  answerCalls({ brand: { get: () => ({ ...DEFAULT_BRAND_KIT, isSet: false }) } })
  render(<DesignEditor documentId="poster" title="Poster" body={normalizeDesignBody({ width: 794, height: 1123 })} onChange={() => {}} />)
  for (const name of ['Home', 'Arrange', 'Page', 'Brand']) {
    fireEvent.click(screen.getByRole('tab', { name }))
    screen.getByRole('tab', { name, selected: true })
  }
})
