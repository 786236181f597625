import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { WorkHead } from './WorkHead.tsx'

afterEach(cleanup)

test.each([
  ['New form', true],
  ['New patient', false],
])('the name "%s" waits for another one: %s', (value, isWaiting) => {
  render(<WorkHead label="Form title" value={value} onChange={() => {}} onLeave={() => {}} />)
  expect(document.activeElement === screen.getByLabelText('Form title')).toBe(isWaiting)
})
