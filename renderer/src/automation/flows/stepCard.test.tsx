import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { StepCard, type StepCardProps } from './StepCard.tsx'

afterEach(cleanup)

test.each([
  ['http-request', 'URL'],
  ['send-email', 'To'],
  ['add-table-row', 'Table'],
])('what is typed after adding the step “%s” goes into “%s”', (type, field) => {
  const nothing = () => {}
  const acts = { onType: nothing, onChoose: nothing, onLeave: nothing, onMove: nothing, onRemove: nothing }
  const props: StepCardProps = {
    ...acts,
    action: { id: 'a', type },
    isNew: true,
    at: 0,
    count: 1,
    isOnlyFailure: false,
    isAtWork: false,
    tables: [],
  }
  render(<StepCard {...props} />)
  expect(document.activeElement?.getAttribute('aria-label')).toBe(field)
})
